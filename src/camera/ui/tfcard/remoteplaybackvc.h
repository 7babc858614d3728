#pragma once

#include "camera/media/renderer.h"
#include "camera/ui/camerasession.h"
#include "camera/ui/sideways.h"

namespace camera {

using RemotePlaybackView = PlayView;

// Plays a file of the camera's card. It opens on the file's first picture, plays it from the start at a tap,
// and closes when no picture has come for four seconds, as at the end. A video that brings none at all has
// the link made anew: after a spoilt frame no file of the card comes over the old one.
class RemotePlaybackVC : public FullScreenPage, public ChannelListener, public SessionFollower {
public:
    RemotePlaybackVC(SharedSession session, QString fileName);

    void loadView() override { setView(std::make_shared<RemotePlaybackView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;

    void cameraDidGoOnline() override;
    void cameraIsOffline() override;
    void YUVNotify(const ui::YuvPicture& picture, quint32 timestamp, Did did) override;

private:
    RemotePlaybackView& playbackView() { return static_cast<RemotePlaybackView&>(*view()); }
    void startPlay();
    void StopPlayback();
    void giveUp();
    void stopStream();
    void showPlayButton() { playbackView().player().setHidden(false); }
    void openTimer();
    void closeTimer() { platform::cancel(yuvTimer_); }
    void didEnterBackground() override { closeTimer(); }
    void willEnterForeground() override { openTimer(); }

    SharedSession session_;
    QString fileName_;
    std::shared_ptr<MyGLViewController> myGLViewController_ = std::make_shared<MyGLViewController>();
    platform::TimerId yuvTimer_ = 0;
    bool wantsStill_ = true;   // until the user has asked for more
    bool hasPicture_ = false;  // since the last start
    bool isStreaming_ = false;
    bool awaitsLink_ = false;  // which is being made
    bool isCut_ = false;       // the link dropped before the file's end
    bool isClosed_ = false;
};

}  // namespace camera
