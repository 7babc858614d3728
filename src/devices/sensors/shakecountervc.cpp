#include "devices/sensors/shakecountervc.h"

#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

ShakeCounterView::ShakeCounterView(const QRectF& frame) : View(frame)
{
    addPicture({.frame = {0, 64, width(), height() - 64},
                .name = "shock_count_bg.png",
                .mode = ContentMode::Stretch})
        ->setGrowsWithParent(true);
    addPicture({.frame = {80, 135, 160, 160}, .name = "shock_count_ring.png"});
    addPicture({.frame = {0, 360, width(), height() - 360}, .name = "shock_count_start_btn.png"});
    count_ = addLabel({.frame = {110, 200, 100, 30},
                       .text = "0",
                       .size = 30,
                       .color = look::white,
                       .align = Qt::AlignCenter,
                       .shrinks = true});
}

void ShakeCounterVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar(device()->alias());
}

void ShakeCounterVC::shakerDidReport(const QJsonObject& report)
{
    if (platform::boolOf(report["shake"]))
        static_cast<ShakeCounterView&>(*view()).countlabel().setText(QString::number(++shakeCount_));
}

}  // namespace devices
