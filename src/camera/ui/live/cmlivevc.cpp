#include "camera/ui/live/cmlivevc.h"

#include "camera/media/audio.h"
#include "model/userdefault.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/pages/prepareguid.h"

namespace camera {

using namespace std::chrono_literals;
using screens::ZuvoReachability;

CMLiveVC::CMLiveVC(SharedSession session, std::shared_ptr<LocalMedia> media)
    : session_(std::move(session)), media_(std::move(media))
{
    session_->follow(this);
}

// The page

void CMLiveVC::loadView()
{
    setView(std::make_shared<CMLiveView>(wholeScreen()));
}

void CMLiveVC::viewDidLoad()
{
    auto& page = liveView();
    page.sender_close->onTap(this, [this] { popPage(); });
    page.regulator_sound->onTap(this, [this] { sender_audio_start(!channels().isAudioOn(cameraID())); });
    page.sender_audio->recognise<ui::LongPressGesture>(
        whileAlive([this](ui::Gesture& press) { andioButtonLongPressHandle(press); }), 300ms);
    page.sender_video->onTap(this, &CMLiveVC::sender_video);
    page.sender_snapshot->onTap(this, &CMLiveVC::sender_snapshot);
    page.setNotice("正在加载画面…");
    wireControl();
    InitAudioSession();
    getCameraParamsAfter(2s);
    ui::PrepareGuid::showCameraMirrorGuid();
}

void CMLiveVC::viewDidAppear(bool)
{
    startLivestream();
    ZuvoReachability::shareReachability().setDelegate(this);
    if (const int network = ZuvoReachability::ZuvoreachabilityForInternetConnection(); network != 1)
        network == 0 ? NotReachable() : ReachableViaWWAN();
}

void CMLiveVC::viewWillDisappear(bool animated)
{
    platform::cancelAll(this);
    stopAll();
    ZuvoReachability::shareReachability().setDelegate(nullptr);
    stopRecording();
    FullScreenPage::viewWillDisappear(animated);
}

void CMLiveVC::stopAll()
{
    stopRotate();
    stopVideo();
    audioOn_ = false;
}

QString CMLiveVC::phoneNum()
{
    return model::ZDUserDefault::sharedDefault().userName();
}

void CMLiveVC::makeToast(const QString& text)
{
    if (isShown())
        ui::makeToast(*view(), text, ui::ToastPlace::Left, 2s, ui::ToastTurn::Sideways);
    else
        ui::makeToast(text);  // the phone is upright again
}

void CMLiveVC::showWhatRuns()
{
    auto& page = liveView();
    const bool talks = channels().isTalkOn(cameraID());
    const bool records = m_pCustomRecorder_ || platform::isWaiting(delayRecord_);
    page.regulator_sound->setSelected(channels().isAudioOn(cameraID()));
    page.sender_audio->setSelected(talks);
    page.audioTipView->setHidden(!talks);
    page.sender_video->setSelected(records);
    page.videoTipView->setHidden(!m_pCustomRecorder_ || talks);
    page.resorution->setUserInteractionEnabled(!records);
}

// The picture

void CMLiveVC::startLivestream()
{
    const auto& preferences = model::ZDUserDefault::sharedDefault();
    showResorution(preferences.cameraResorutionForUser(phoneNum(), cameraID()).value_or(Standard));
    constexpr int liveStream = 10;
    stopAudio();
    channels().StopLiveStream(cameraID());
    if (session_->isOnline() &&
        channels().StartLiveStream(cameraID(), liveStream, streamOf(resorution_), this))
        liveView().setNotice("正在加载画面…");
    else
        cameraIsOffline();
}

void CMLiveVC::stopVideo()
{
    channels().StopTalk(cameraID());
    stopAudio();
    channels().StopLiveStream(cameraID());
    isLive_ = false;
}

void CMLiveVC::cameraDidGoOnline()
{
    if (!hasAppeared())
        return;
    startLivestream();
    getCameraParamsAfter(2s);  // the first answer may have been lost with the link
    if (audioOn_)
        audioAgain_ = platform::after(this, 2s, [this] { sender_audio_start(true); });
}

void CMLiveVC::cameraIsOffline()
{
    if (!isShown())
        return;
    isLive_ = false;
    platform::cancel(audioAgain_);
    liveView().setNotice(session_->hasGivenUp() ? "连接已断开，无法连接摄像头" : "连接已断开，正在重新连接…");
    if (session_->hasGivenUp())  // a recording outlasts only a gap that may close
        stopRecording();
    showWhatRuns();
}

void CMLiveVC::YUVNotify(const ui::YuvPicture& picture, quint32, Did)
{
    if (!myGLViewController_ || picture.width != m_pYUVData_.width || picture.height != m_pYUVData_.height)
        createGLView({picture.width, picture.height});
    myGLViewController_->WriteYUVFrame(m_pYUVData_ = picture);
    if (!std::exchange(isLive_, true))
        liveView().setNotice({});
}

void CMLiveVC::createGLView(QSize pixels)
{
    if (!myGLViewController_)
        myGLViewController_ = std::make_shared<MyGLViewController>();
    liveView().showVideo(myGLViewController_->view(), pixels);
}

// Listening and talking, which exclude each other

bool CMLiveVC::startAudio()
{
    channels().StopTalk(cameraID());
    return channels().StartAudio(cameraID());
}

void CMLiveVC::sender_audio_start(bool on)
{
    platform::cancel(audioAgain_);
    audioOn_ = on && startAudio();
    if (!on)
        stopAudio();
    else if (!audioOn_)
        makeToast("无法开启声音");
    showWhatRuns();
}

void CMLiveVC::andioButtonLongPressHandle(ui::Gesture& press)
{
    using State = ui::Gesture::State;
    if (press.state() == State::Began && hasAppeared())
        startTalk();
    else if (press.state() == State::Ended || press.state() == State::Cancelled)
        stopTalk();
}

void CMLiveVC::startTalk()
{
    platform::cancel(audioAgain_);
    stopAudio();
    if (!channels().StartTalk(cameraID())) {
        if (audioOn_ && session_->isOnline())
            sender_audio_start(true);
        makeToast("无法开启对讲");
    }
    showWhatRuns();
}

// Who has talked wants to hear the answer.
void CMLiveVC::stopTalk()
{
    if (channels().isTalkOn(cameraID()))
        sender_audio_start(true);
}

}  // namespace camera
