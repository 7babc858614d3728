// No page of the application uses this: states are picked in the generic editor, see commandchoice.h.
#pragma once

#include "linkage/ui/pointchoices.h"
#include "ui/kit/button.h"

// Panels on which the state is picked that a condition tests, one for each of a few kinds of device.
namespace linkage {

enum class StatePanel { Door, GasAlarm, Infrared, Socket, Switch, Zerovo };

// Covers a page, with the panel at its lower edge. Closing it, by its icon or by a touch beside the panel,
// only tells the owner, who takes it away.
class SLDoorSensorConditionView : public ui::View {
public:
    explicit SLDoorSensorConditionView(const QRectF& frame, StatePanel kind = StatePanel::Door);

    // Before the first close. The switch asks then how many gangs it has, and shows none until it knows.
    void setAppId(const QString& appId, const QString& epId);
    void setCondition(const Actions& earlier);

    // On the panels with two states: after a tap on the left and on the right button.
    std::function<void(ui::Button& button)> openBlock, closeBlock;
    // The sender is the icon, or none.
    std::function<void(ui::Button* sender, const Actions& result)> closeIconBlock;

    ui::Label& titleLabel() { return *title_; }
    ui::Button& closeIconButton() { return *close_; }
    ui::Button& stateButton(int index) { return *buttons_[index]; }  // from the left
    ui::Button& openButton() { return stateButton(0); }
    ui::Button& closeButton() { return stateButton(1); }

    void layoutSubviews() override;
    void touchesBegan(ui::Touch& touch) override;
    void touchesMoved(ui::Touch&) override {}
    void touchesEnded(ui::Touch&) override {}
    void touchesCancelled(ui::Touch&) override {}

private:
    void showButtons(int count);
    void dpList();
    void openButtonClick(ui::Button& button);
    void closeButtonClick(ui::Button& button);
    void lightClick(ui::Button& button) { button.setSelected(!button.isSelected()); }
    void select(int index, bool selected);
    void closeIconButtonClick(ui::Button* sender);

    StatePanel kind_;
    QString appId_, epId_;
    std::shared_ptr<ui::View> contentView_;
    std::shared_ptr<ui::Label> title_;
    std::shared_ptr<ui::Button> close_;
    QList<std::shared_ptr<ui::Button>> buttons_;
    int shown_ = 0;  // of the buttons
    platform::Newest asking_;
};

template <StatePanel kind>
class StatePanelOf : public SLDoorSensorConditionView {
public:
    explicit StatePanelOf(const QRectF& frame) : SLDoorSensorConditionView(frame, kind) {}
};
using SLGasAlarmConditionView = StatePanelOf<StatePanel::GasAlarm>;
using SLThIrSensorCondtionView = StatePanelOf<StatePanel::Infrared>;
using SLSocketConditionView = StatePanelOf<StatePanel::Socket>;
using SLSwitchConditionView = StatePanelOf<StatePanel::Switch>;
using SLZerovoConditionView = StatePanelOf<StatePanel::Zerovo>;
// Without an end point, for an owner who only listens to the taps.
using SLDoorSensorView = SLDoorSensorConditionView;

}  // namespace linkage
