#pragma once

#include "devices/base/krdevicevc.h"
#include "devices/lighting/zslightview.h"

namespace devices {

// A light that is switched and dimmed.
class ZSLightVC : public KRDevicePage<ZSLightView> {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;

protected:
    void updateDpCmd(const QJsonObject& command, int dpId) override;

private:
    void lightCtrlButtonClick(ui::Button& button);
    void lightChangeSliderChange();
    void lightChangeSliderClick(ui::Slider& slider);
    void showIsOn(bool on);
    void showRays();
};

}  // namespace devices
