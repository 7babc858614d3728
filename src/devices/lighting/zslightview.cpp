#include "devices/lighting/zslightview.h"

#include "ui/kit/forms.h"

namespace devices {

ZSLightView::ZSLightView(const QRectF& frame) : KRDeviceView(frame)
{
    const QRectF bulb(118, 80, 84, 151);
    addPicture({.frame = bulb, .name = "灯泡.png"});
    rays_ = addPicture({.frame = bulb, .name = "灯泡光线.png"});
    addPicture({.frame = {10, 261, 300, 198}, .name = "调光灯面板.png"});
    switch_ =
        addButton({.frame = {118, 289, 84, 84}, .picture = "light_close.png", .selected = "light_open.png"});
    slider_ = add<ui::Slider>(QRectF(30, 413, 260, 20));
    slider_->setMaximumValue(100);
    slider_->setTouchMargins({10, 12, 10, 12});
    addPicture({.frame = {30, 383, 260, 22}, .name = "调光灯滑条指示.png"});
}

}  // namespace devices
