#pragma once

#include "adding/steps/configprocessmgr.h"
#include "ui/kit/forms.h"
#include "ui/widgets/fakenavigationbar.h"

namespace adding {

// The view of a step, with what most of them show. A touch on it takes the keyboard away.
class StepView : public ui::KRFakeNavigationView {
public:
    explicit StepView(const QRectF& frame);

    void addHeading(const QString& text, double top = 70, double high = 70, double size = 24);
    // Small grey lines, from the top of their frame on.
    std::shared_ptr<ui::Label> addTip(const QRectF& frame, const QString& text,
                                      Qt::Alignment align = Qt::AlignHCenter);
    // White, with a border and a clear button; its return key needs a text.
    std::shared_ptr<ui::TextField> addRoundedField(ui::FieldForm form);
    // Side by side along the lower edge, below a rule.
    std::vector<std::shared_ptr<ui::Button>> addBottomButtons(std::vector<ui::ButtonForm> buttons,
                                                              double high = 44);
    ui::Button& addBottomButton(const QString& title, double high = 44);

    void touchesBegan(ui::Touch&) override { endEditing(); }
};

// A page of a flow. It is made with its flow and shown again, as it is, whenever the flow returns to it.
class ConfigStep : public ui::Controller {
public:
    std::shared_ptr<ConfigProcessMgr> configMgr() const { return flow_.lock(); }  // from its first showing
    // What the step before has handed on; an empty value when that was nothing.
    template <class Value>
    Value param() const
    {
        const auto* value = std::any_cast<Value>(&param_);
        return value ? *value : Value();
    }
    void setParam(const std::any& param) { param_ = param; }

    std::any alias;  // whatever else a step wants kept with it

    void loadView() override;     // a StepView; a step may set one of its own
    void viewDidLoad() override;  // the title, and the way back
    void viewWillAppear(bool animated) override;

protected:
    StepView& stepView() { return dynamic_cast<StepView&>(*view()); }
    void setNavTitle(const QString& title) { stepView().fakeNavigationBar().titleLabel().setText(title); }
    QString devName() const;
    virtual void leftButtonClick() { stepPrevious(); }

    // The moves of the flow. They do nothing unless this step is on top: a late answer or a second tap moves
    // no page.
    void stepNext(const std::any& param = {}) { move(&ConfigProcessMgr::stepNext, param); }
    void stepPrevious() { move(&ConfigProcessMgr::stepPrevious); }
    void subStepNext(const std::any& param = {}) { move(&ConfigProcessMgr::subStepNext, param); }
    void subStepPrevious() { move(&ConfigProcessMgr::subStepPrevious); }
    void stepToItem(Role role) { move(&ConfigProcessMgr::stepToItem, role, std::any()); }
    void retry() { move(&ConfigProcessMgr::retry); }
    void fail() { move(&ConfigProcessMgr::fail); }
    void exit() { move(&ConfigProcessMgr::exit); }

private:
    friend class ConfigProcessMgr;

    template <class Move, class... Arguments>
    void move(Move how, const Arguments&... arguments)
    {
        if (const auto flow = configMgr(); flow && isOnTop())
            std::invoke(how, *flow, arguments...);
    }

    std::weak_ptr<ConfigProcessMgr> flow_;
    std::any param_;
};

}  // namespace adding
