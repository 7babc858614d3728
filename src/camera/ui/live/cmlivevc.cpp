#include "camera/ui/live/cmlivevc.h"

#include "camera/media/audio.h"
#include "model/userdefault.h"
#include "ui/kit/toast.h"
#include "ui/kit/window.h"
#include "ui/pages/prepareguid.h"

namespace camera {

using namespace std::chrono_literals;
using screens::ZuvoReachability;

namespace {

const QString noPicture = QStringLiteral("没有收到画面，正在重新加载…");

}  // namespace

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
    page.regulator_sound->onTap(this, [this](ui::Control& it) { sender_audio_start(!it.wasSelected()); });
    page.sender_audio->recognise<ui::LongPressGesture>(
        whileAlive([this](ui::Gesture& press) { audioButtonLongPressHandle(press); }), 300ms);
    page.sender_audio->onTap(this, [this] { makeToast("请按住说话"); });
    page.sender_video->onTap(this, &CMLiveVC::sender_video);
    page.sender_snapshot->onTap(this, &CMLiveVC::sender_snapshot);
    page.setNotice("正在加载画面…");
    wireControl();
    InitAudioSession();
    getCameraParamsAfter(2s);
    ui::PrepareGuid::showCameraMirrorGuid();
}

void CMLiveVC::viewDidAppear(bool animated)
{
    FullScreenPage::viewDidAppear(animated);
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
    ui::makeToast(text, ui::ToastPlace::Bottom, 2s);
}

void CMLiveVC::showWhatRuns()
{
    auto& page = liveView();
    const bool talks = channels().isTalkOn(cameraID());
    const bool records = recorder_ || platform::isWaiting(delayRecord_);
    page.regulator_sound->setSelected(channels().isAudioOn(cameraID()));
    page.sender_audio->setSelected(talks);
    page.audioTipView->setHidden(!talks);
    page.sender_video->setSelected(records);
    page.videoTipView->setHidden(!recorder_ || talks);
    page.resorution->setUserInteractionEnabled(!records);
}

// The picture

void CMLiveVC::startLivestream()
{
    const auto& preferences = model::ZDUserDefault::sharedDefault();
    showResolution(preferences.cameraResorutionForUser(phoneNum(), cameraID()).value_or(Standard));
    stopAudio();
    if (!session_->isOnline() || !requestStream())
        return cameraIsOffline();
    liveView().setNotice(silences_ == 0 ? "正在加载画面…" : noPicture);
    awaitPicture();
}

bool CMLiveVC::requestStream()
{
    constexpr int liveStream = 10;
    channels().StopLiveStream(cameraID());
    return channels().StartLiveStream(cameraID(), liveStream, streamOf(resolution_), this);
}

// The link may stand while no picture comes any more. Then the stream is asked for again, and if that brings
// nothing the link is made anew, ever less often.
void CMLiveVC::awaitPicture()
{
    constexpr platform::Ms longest = 60s;
    const platform::Ms patience = isLive_ || silences_ > 0 ? 5s : 15s;  // the first picture may need longer
    platform::cancel(silence_);
    silence_ =
        platform::after(this, std::min(patience * (1 << std::clamp(silences_ - 1, 0, 4)), longest), [this] {
            isLive_ = false;
            liveView().setNotice(noPicture);
            if (++silences_ > 1 || !requestStream())
                return session_->reconnect();
            awaitPicture();
        });
}

void CMLiveVC::pictureCame()
{
    silences_ = 0;
    awaitPicture();
}

void CMLiveVC::stopVideo()
{
    channels().StopTalk(cameraID());
    stopAudio();
    channels().StopLiveStream(cameraID());
    platform::cancel(silence_);
    isLive_ = false;
}

void CMLiveVC::cameraDidGoOnline()
{
    if (!hasAppeared())
        return;
    startLivestream();
    hasTurned_ = false;
    getCameraParamsAfter(2s);  // the first answer may have been lost with the link
    if (audioOn_)
        audioAgain_ = platform::after(this, 2s, [this] { sender_audio_start(true); });
}

void CMLiveVC::cameraIsOffline()
{
    platform::cancel(silence_);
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
    if (!myGLViewController_ || picture.width != lastPicture_.width || picture.height != lastPicture_.height)
        createGLView({picture.width, picture.height});
    myGLViewController_->WriteYUVFrame(lastPicture_ = picture);
    if (!std::exchange(isLive_, true))
        liveView().setNotice({});
    pictureCame();
}

void CMLiveVC::ImageNotify(const QImage&, quint32, Did)
{
    isLive_ = false;
    liveView().setNotice("暂不支持该摄像头的画面格式");
    pictureCame();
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

void CMLiveVC::audioButtonLongPressHandle(ui::Gesture& press)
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
