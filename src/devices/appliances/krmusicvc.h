#pragma once

#include "devices/base/krdevicevc.h"
#include "ui/kit/slider.h"

namespace devices {

class KRMusicView : public KRDeviceView {
public:
    explicit KRMusicView(const QRectF& frame);

    void showVolumeIcon(double volume);

    std::shared_ptr<ui::Button> playBtn;  // selected while the player pauses
    std::shared_ptr<ui::Button> preViousBtn, nextBtn;
    std::shared_ptr<ui::ImageView> volumeIcon;
    std::shared_ptr<ui::Slider> volumeSlider;
};

// A music player: play and pause, the tracks before and after, and the volume.
class KRMusicVC : public KRDevicePage<KRMusicView> {
public:
    using KRDevicePage::KRDevicePage;

    void viewDidLoad() override;

private:
    void playMusic(ui::Button& button);
    void prevClick() { skip("prev"); }
    void nextClick() { skip("next"); }
    void skip(const char* word);
    void volumeChanged(ui::Slider& slider);
    void updateDpCmd(const QJsonObject& command, int dpId) override;
};

}  // namespace devices
