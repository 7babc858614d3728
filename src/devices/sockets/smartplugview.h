#pragma once

#include "devices/base/krdeviceview.h"

namespace devices {

// A plug with its lamp, the power that it draws, and a slide to switch it.
class SmartPlugView : public KRDeviceView {
public:
    explicit SmartPlugView(const QRectF& frame = {});

    ui::Label& power() { return *power_; }
    ui::Button& switchBtn() { return *switchBtn_; }
    bool powerOn() const { return powerOn_; }
    void setPowerOn(bool on);

    void touchesBegan(
        ui::Touch& touch) override;  // anywhere at the height of the slide is as good as the knob

private:
    std::shared_ptr<ui::ImageView> outBg_, innerBg_, light_, switchBg_, switchTitle_;
    std::shared_ptr<ui::Label> power_;
    std::shared_ptr<ui::Button> switchBtn_;
    bool powerOn_ = false;
};

using KPLSmartPlugView = SmartPlugView;
using KPLSocketView = SmartPlugView;

}  // namespace devices
