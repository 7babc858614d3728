#include "devices/sockets/smartplugview.h"

#include "ui/kit/forms.h"
#include "ui/widgets/geometry.h"

namespace devices {
namespace {

ui::Image part(const QString& name)
{
    return ui::Image::named(QStringLiteral("S【设备控制】$智能插座-%1.png").arg(name));
}

}  // namespace

SmartPlugView::SmartPlugView(const QRectF& frame) : KRDeviceView(frame)
{
    outBg_ = addPicture({.frame = {36, 80, 248, 340}, .name = part("外框.9")});
    outBg_->setUserInteractionEnabled(true);
    auto& plug = *outBg_;
    innerBg_ = plug.addPicture({.frame = {26, 26, 196, 288}});
    plug.addPicture({.frame = {94, 118, 60, 24}, .name = part("2孔")});
    plug.addPicture({.frame = {94, 160, 55, 60}, .name = part("3孔")});
    light_ = plug.addPicture({.frame = {56, 60, 32, 32}});
    power_ = plug.addLabel({.frame = {143, 64, 70, 20}, .text = "功率0w", .shrinks = true});
    switchBg_ = plug.addPicture({.frame = {70, 240, 102, 20}});
    switchBtn_ = plug.addButton({.frame = {0, 0, 36, 37}, .background = part("滑动按钮")});
    switchTitle_ = plug.addPicture({.frame = {0, 0, 101, 12}});
    switchTitle_->setCenter(switchBg_->center() + QPointF(0, 32));
    offLine_ = addLabel({.frame = {0, ui::bottom(plug) + 8, width(), 30},
                         .text = "设备离线",
                         .size = 17,
                         .align = Qt::AlignCenter,
                         .hidden = true});
    setPowerOn(false);
}

void SmartPlugView::setIsOffLine(bool isOffLine)
{
    offLine_->setHidden(!isOffLine);
    outBg_->setAlpha(isOffLine ? ui::look::disabledOpacity : 1);
    if (isOffLine) {
        setPowerOn(false);
        power_->setText("--w");
    }
}

void SmartPlugView::setPowerOn(bool on)
{
    switchBtn_->setSelected(on);
    const QString state = on ? "开" : "关";
    innerBg_->setImage(part("内框" + state + ".9"));
    light_->setImage(part(state));
    switchBg_->setImage(part("滑动" + state + ".9"));
    switchTitle_->setImage(part("onoff" + state));
    switchBtn_->setCenter({on ? 80.0 : 160.0, switchBg_->center().y()});
}

void SmartPlugView::touchesBegan(ui::Touch& touch)
{
    KRDeviceView::touchesBegan(touch);
    const QPointF at = touch.location(*outBg_);
    if (at.x() >= 0 && at.x() < outBg_->width() && at.y() > ui::top(*switchBg_) &&
        at.y() < ui::bottom(*switchTitle_)) {
        switchBtn_->touchesBegan(touch);  // so that it knows how the user has seen it
        switchBtn_->send(ui::Event::UpInside);
        switchBtn_->touchesCancelled(touch);
    }
}

}  // namespace devices
