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
    slider.on(ui::Event::UpOutside, this, [this] { showAgain(brightnessPoint); });  // nothing is sent
    slider.on(ui::Event::Cancel, this, &ZSLightVC::showRays);
    showRays();
}

void ZSLightVC::lightCtrlButtonClick(ui::Button& button)
{
    send(switchPoint, {{"sw", !button.wasSelected()}});
}

// Under the finger the bulb shows what is to come, also while it is off.
void ZSLightVC::lightChangeSliderChange()
{
    deviceView().lightingImageView().setAlpha(deviceView().lightChangeSlider().value() / 100);
}

// Dimming switches the light on.
void ZSLightVC::lightChangeSliderClick(ui::Slider& slider)
{
    const QJsonObject command{{"light", int(slider.value())}};
    send(
        brightnessPoint, command,
        [=, this] {
            showAsDone(brightnessPoint, command);  // reports weren't shown meanwhile
            showAsDone(switchPoint, {{"sw", true}});
        },
        [this] {
            showRays();
            showAgain(brightnessPoint);
        });
}

void ZSLightVC::showIsOn(bool on)
{
    deviceView().lightCtrlButton().setSelected(on);
    showRays();
}

void ZSLightVC::showRays()
{
    auto& page = deviceView();
    const bool shines = page.lightCtrlButton().isSelected();
    page.lightingImageView().setAlpha(shines ? page.lightChangeSlider().value() / 100 : 0);
}

void ZSLightVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    if (dpId == switchPoint) {
        showIsOn(platform::boolOf(command["sw"]));
    } else if (dpId == brightnessPoint && !isSending(brightnessPoint)) {  // else the slider is ahead of it
        deviceView().lightChangeSlider().setValue(double(platform::integerOf(command["light"])));
        showRays();
    }
}

}  // namespace devices
