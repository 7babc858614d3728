#pragma once

#include "devices/base/krdeviceview.h"
#include "ui/kit/slider.h"

namespace devices {

// A bulb whose rays show its brightness, above a panel with its switch and its slider.
class ZSLightView : public KRDeviceView {
public:
    explicit ZSLightView(const QRectF& frame = {});

    ui::ImageView& lightingImageView() { return *rays_; }
    ui::Button& lightCtrlButton() { return *switch_; }
    ui::Slider& lightChangeSlider() { return *slider_; }

private:
    std::shared_ptr<ui::ImageView> rays_;
    std::shared_ptr<ui::Button> switch_;
    std::shared_ptr<ui::Slider> slider_;
};

}  // namespace devices
