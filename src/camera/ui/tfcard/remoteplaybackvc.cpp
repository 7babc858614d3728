#include "camera/ui/tfcard/remoteplaybackvc.h"

#include "camera/ui/tfcard/sdcardfilelistvc.h"
#include "ui/kit/toast.h"

namespace camera {

using namespace std::chrono_literals;

RemotePlaybackVC::RemotePlaybackVC(SharedSession session, QString fileName)
    : session_(std::move(session)), fileName_(std::move(fileName))
{
}

void RemotePlaybackVC::viewDidLoad()
{
    auto& page = playbackView();
    page.setBackgroundColor(Qt::lightGray);
    page.closer().onTap(this, &RemotePlaybackVC::StopPlayback);
    page.player().onTap(this, [this] {
        wantsStill_ = false;
        startPlay();
    });
    const auto& video = myGLViewController_->view();
    video->setFrame(page.playWindow()->bounds());
    video->setGrowsWithParent(true);
    static_cast<ui::VideoView&>(*video).setContentMode(ui::ContentMode::Fit);
    page.playWindow()->addSubview(video);
    session_->follow(this);
    startPlay();
}

void RemotePlaybackVC::viewWillDisappear(bool animated)
{
    stopStream();
    FullScreenPage::viewWillDisappear(animated);
}

void RemotePlaybackVC::startPlay()
{
    auto& channels = session_->channels();
    playbackView().player().setHidden(true);
    channels.SetPlaybackDelegate(session_->cameraID(), this);
    isStreaming_ = channels.StartPlayback(session_->cameraID(), fileName_, 0);
    awaitsLink_ = !isStreaming_ && session_->isComing();
    hasPicture_ = isCut_ = false;
    openTimer();
    if (!isStreaming_ && !awaitsLink_)
        platform::post(this, [this] { giveUp(); });
}

void RemotePlaybackVC::cameraDidGoOnline()
{
    if (awaitsLink_)
        startPlay();
}

void RemotePlaybackVC::cameraIsOffline()
{
    isCut_ = isStreaming_;
    if (awaitsLink_ && session_->hasGivenUp())
        giveUp();
}

// The still is the first picture; the second shows that there is more to play.
void RemotePlaybackVC::YUVNotify(const ui::YuvPicture& picture, quint32, Did)
{
    if (std::exchange(hasPicture_, true) && wantsStill_) {
        stopStream();
        return showPlayButton();
    }
    openTimer();
    myGLViewController_->view()->setBackgroundColor(Qt::black);  // beside a picture of another shape
    myGLViewController_->WriteYUVFrame(picture);
}

void RemotePlaybackVC::openTimer()
{
    closeTimer();
    yuvTimer_ = platform::after(this, awaitsLink_ ? 30s : 4s, [this] { giveUp(); });
}

void RemotePlaybackVC::giveUp()
{
    if (isClosed_)
        return;
    const bool isSpoilt = !isCut_ && !hasPicture_ && session_->isOnline() && SDCardFile{fileName_}.isVideo();
    StopPlayback();
    if (isCut_)
        ui::makeToast("连接已断开，播放中止");
    else if (!hasPicture_)
        ui::makeToast(session_->isOnline() ? "无法播放该文件" : notConnected);
    if (isSpoilt)
        session_->reconnect();
}

void RemotePlaybackVC::stopStream()
{
    closeTimer();
    awaitsLink_ = false;
    if (!std::exchange(isStreaming_, false))
        return;
    session_->channels().StopPlayback(session_->cameraID());
    session_->channels().SetPlaybackDelegate(session_->cameraID(), nullptr);
}

void RemotePlaybackVC::StopPlayback()
{
    stopStream();
    if (!std::exchange(isClosed_, true))
        dismiss();
}

}  // namespace camera
