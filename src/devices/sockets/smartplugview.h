#pragma once

#include "devices/base/krdeviceview.h"

namespace devices {

// A plug with its lamp, the power that it draws, and a slide to switch it.
class SmartPlugView : public KRDeviceView {
public:
    explicit SmartPlugView(const QRectF& frame = {});

    ui::Label& power() { return *power_; }
    ui::Button& switchBtn() { return *switchBtn_; }
    bool powerOn() const { return switchBtn_->isSelected(); }
    void setPowerOn(bool on);
    bool isOffLine() const { return !offLine_->isHidden(); }
    void setIsOffLine(bool isOffLine);  // it is pale then, and forgets what it showed

    // Anywhere at the height of the slide is as good as the knob.
    void touchesBegan(ui::Touch& touch) override;

private:
    std::shared_ptr<ui::ImageView> outBg_, innerBg_, light_, switchBg_, switchTitle_;
    std::shared_ptr<ui::Label> power_, offLine_;
    std::shared_ptr<ui::Button> switchBtn_;
};

using KPLSmartPlugView = SmartPlugView;
using KPLSocketView = SmartPlugView;

}  // namespace devices
