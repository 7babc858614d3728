#include "devices/lighting/zslightvc.h"

namespace devices {
namespace {

constexpr int switchPoint = 1, brightnessPoint = 2;

}  // namespace

void ZSLightVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    setDataPoints({switchPoint, brightnessPoint});
    auto& slider = deviceView().lightChangeSlider();
    deviceView().lightCtrlButton().onTap(this, &ZSLightVC::lightCtrlButtonClick);
    slider.on(ui::Event::ValueChanged, this, &ZSLightVC::lightChangeSliderChange);
    slider.on(ui::Event::UpInside, this, &ZSLightVC::lightChangeSliderClick);
    lightChangeSliderChange();
}

void ZSLightVC::lightCtrlButtonClick(ui::Button& button)
{
    send(switchPoint, {{"sw", !button.isSelected()}});
}

void ZSLightVC::lightChangeSliderChange()
{
    deviceView().lightingImageView().setAlpha(deviceView().lightChangeSlider().value() / 100);
}

// Dimming switches the light on.
void ZSLightVC::lightChangeSliderClick(ui::Slider& slider)
{
    send(brightnessPoint, {{"light", int(slider.value())}},
         [this] { deviceView().lightCtrlButton().setSelected(true); });
}

void ZSLightVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    if (dpId == switchPoint) {
        deviceView().lightCtrlButton().setSelected(platform::boolOf(command["sw"]));
    } else if (dpId == brightnessPoint) {
        deviceView().lightChangeSlider().setValue(double(platform::integerOf(command["light"])));
        lightChangeSliderChange();
    }
}

}  // namespace devices
