#include "devices/appliances/krmusicvc.h"

#include "ui/kit/forms.h"

namespace devices {

using namespace ui;

namespace {

constexpr int playPoint = 1, volumePoint = 2;
constexpr double unknownVolume = 10;

Image picture(const QString& name)
{
    return Image::named("音乐播放界面新版-" + name + ".png");
}

}  // namespace

KRMusicView::KRMusicView(const QRectF& frame) : KRDeviceView(frame)
{
    const auto background =
        addPicture({.frame = bounds(), .name = picture("背景"), .mode = ContentMode::Stretch});
    background->setGrowsWithParent(true);
    sendToBack(*background);
    addPicture({.frame = {30, 84, 260, height() - 284}, .name = "music_record"})->setGrowsWithParent(true);

    const auto keys = addView({.frame = {0, height() - 180, width(), 180}});
    keys->setStaysAtBottom(true);
    const auto key = [&](const QRectF& frame, const QString& normal, const QString& selected) {
        return keys->addButton({.frame = frame, .picture = picture(normal), .selected = picture(selected)});
    };
    playBtn = key({120, 0, 80, 80}, "暂停", "播放");
    preViousBtn = key({30, 10, 60, 60}, "上一首", "上一首2");
    nextBtn = key({230, 10, 60, 60}, "下一首", "下一首2");
    volumeIcon = keys->addPicture({.frame = {50, 110, 20, 17}, .name = picture("声音半以上")});
    volumeSlider = keys->add<Slider>(QRectF(80, 110, 210, 20));
    volumeSlider->setMaximumValue(30);
    volumeSlider->setValue(unknownVolume);
    volumeSlider->setMinimumTrackImage(picture("进度条2").stretchable());
    volumeSlider->setMaximumTrackImage(picture("进度条底").stretchable());
    volumeSlider->setThumbImage(picture("进度条控制"));
    volumeSlider->setTouchMargins({10, 12, 10, 12});
}

void KRMusicView::showVolumeIcon(double volume)
{
    volumeIcon->setImage(picture(volume == 0 ? "声音0" : volume <= 15 ? "声音半以下" : "声音半以上"));
}

void KRMusicVC::viewDidLoad()
{
    KRDeviceVC::viewDidLoad();
    setDataPoints({playPoint, volumePoint});
    auto& page = deviceView();
    page.playBtn->onTap(this, &KRMusicVC::playMusic);
    page.preViousBtn->onTap(this, &KRMusicVC::prevClick);
    page.nextBtn->onTap(this, &KRMusicVC::nextClick);
    page.volumeSlider->onTap(this, &KRMusicVC::volumeChanged);
    page.volumeSlider->on(Event::UpOutside, this, [this] { showAgain(volumePoint); });  // nothing is sent
}

void KRMusicVC::playMusic(Button& button)
{
    send(playPoint, {{"cmd", button.wasSelected() ? "start" : "pause"}});
}

void KRMusicVC::skip(const char* word)
{
    sendOnly(playPoint, {{"cmd", word}});  // only the player's own report marks the button
}

void KRMusicVC::volumeChanged(Slider& slider)
{
    deviceView().showVolumeIcon(slider.value());
    send(volumePoint, {{"seek", int(slider.value())}}, {}, [this] { showAgain(volumePoint); });
}

void KRMusicVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    auto& page = deviceView();
    const auto word = dpId == playPoint ? command["cmd"].toString() : QString();
    if (word == "start" || word == "pause")
        page.playBtn->setSelected(word == "pause");
    else if (word == "prev" || word == "next")
        (word == "prev" ? page.preViousBtn : page.nextBtn)->setSelected(true);
    if (dpId == volumePoint && !isSending(volumePoint)) {  // else the slider is ahead of it
        const auto volume = command.isEmpty() ? unknownVolume : double(platform::integerOf(command["seek"]));
        page.volumeSlider->setValue(volume);
        page.showVolumeIcon(volume);
    }
}

}  // namespace devices
