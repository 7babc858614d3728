#include "adding/steps/configstep.h"

namespace adding {

StepView::StepView(const QRectF& frame) : KRFakeNavigationView(frame)
{
    setBackgroundColor(ui::look::formGround);
}

void StepView::addHeading(const QString& text, double top, double high, double size)
{
    addLabel({.frame = {0, top, width(), high},
              .text = text,
              .size = size,
              .color = Qt::black,
              .align = Qt::AlignCenter});
}

std::shared_ptr<ui::Label> StepView::addTip(const QRectF& frame, const QString& text, Qt::Alignment align)
{
    return addLabel({.frame = frame,
                     .text = text,
                     .size = 12,
                     .color = ui::look::tipText,
                     .align = align | Qt::AlignTop,
                     .lines = 0,
                     .spacing = 8});
}

std::shared_ptr<ui::TextField> StepView::addRoundedField(ui::FieldForm form)
{
    form.clears = true;
    form.fill = ui::look::white;
    form.radius = 5;
    form.border = ui::look::pale;
    const auto field = addField(form);
    field->setReturnKeyNeedsText(true);
    return field;
}

std::vector<std::shared_ptr<ui::Button>> StepView::addBottomButtons(std::vector<ui::ButtonForm> buttons,
                                                                    double high)
{
    const auto row = addView({.frame = {0, height() - high, width(), high}});
    row->setStaysAtBottom(true);
    const double wide = width() / double(buttons.size());
    std::vector<std::shared_ptr<ui::Button>> added;
    for (auto& form : buttons) {
        const double left = wide * double(added.size());
        form.frame = {left, 0, wide, high};
        form.color = form.color.isValid() ? form.color : Qt::black;
        form.fill = form.fill.isValid() ? form.fill : ui::look::formGround;
        added.push_back(row->addButton(form));
        if (left > 0)
            row->addLine({left, 0, 0.5, high}, ui::look::rule);
    }
    row->addLine({0, 0, width(), 0.5}, ui::look::rule);
    return added;
}

ui::Button& StepView::addBottomButton(const QString& title, double high)
{
    return *addBottomButtons({{.title = title}}, high).front();
}

void ConfigStep::loadView()
{
    setView(std::make_shared<StepView>(wholeScreen()));
}

void ConfigStep::viewDidLoad()
{
    setNavTitle(devName() + "添加");
    stepView().fakeNavigationBar().leftButton().onTap(this, &ConfigStep::leftButtonClick);
}

void ConfigStep::viewWillAppear(bool)
{
    stepView().fakeNavigationBar().setIsLightContent(true);
}

QString ConfigStep::devName() const
{
    const auto flow = configMgr();
    return flow ? flow->devName() : QString();
}

}  // namespace adding
