#include "adding/steps/configfailurevc.h"

#include "model/phone.h"
#include "platform/settings.h"
#include "ui/kit/scrollview.h"

namespace adding {

using namespace ui;

void ConfigFailureVC::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    ConfigFailureView& page = stepView();
    page.addHeading("连接失败");
    const auto scrollView = page.add<ScrollView>(QRectF(0, 140, 320, page.height() - 140 - 44));
    scrollView->setGrowsWithParent(true);
    double top = 10;
    for (const auto& hint : look_.hints) {
        addText(*scrollView, {20, top, 280, hint.textHeight}, hint.text);
        top += hint.textHeight + 5;
        scrollView->addPicture({.frame = {20, top, 280, hint.pictureHeight}, .name = hint.picture});
        top += hint.pictureHeight + 15;
    }
    scrollView->setContentSize({320, look_.service.isEmpty() ? top : addService(*scrollView, top) + 20});
    auto& retryBtn = page.addBottomButton(look_.button);
    retryBtn.onTap(this, &ConfigFailureVC::leftButtonClick);
}

void ConfigFailureVC::addText(ScrollView& hints, const QRectF& frame, const QString& text) const
{
    hints.addLabel(
        {.frame = frame, .text = text, .size = 12, .color = look_.color, .lines = 0, .spacing = 8});
}

double ConfigFailureVC::addService(ScrollView& hints, double top)
{
    const auto number = platform::settingText("service.telephone");
    const double high = textSize(look_.service, font(12)).width() > 280 ? 50 : 25;
    addText(hints, {20, top, 280, high}, look_.service);
    const auto telButton = hints.addButton(
        {.frame = {20, top + high, 150, 30}, .title = number + "。", .size = 12, .color = rgb(0x4DB8EC)});
    telButton->setContentAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    telButton->onTap(this, [number] { model::call(number); });
    return telButton->frame().bottom();
}

}  // namespace adding
