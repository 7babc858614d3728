#pragma once

#include "camera/media/recorder.h"
#include "camera/media/renderer.h"
#include "camera/storage/pathmanagement.h"
#include "camera/ui/camerasession.h"
#include "camera/ui/live/cmliveview.h"
#include "camera/ui/sideways.h"
#include "screens/zuvoreachability.h"
#include "ui/kit/gesture.h"

namespace camera {

// The lists of what was taken on this phone.
struct LocalMedia {
    PicPathManagement m_pPicPathMgt;
    RecPathManagement m_pRecPathMgt;
};

// A camera, live: picture, sound and talk (cmlivevc.cpp), its motors, quality and mirror (control.cpp), and
// recordings and snapshots on the phone (capture.cpp). The buttons show what really runs.
class CMLiveVC : public FullScreenPage,
                 public ChannelListener,
                 public SessionFollower,
                 public CMPresetPopViewDelegate,
                 public ui::STMenuButtonDelegate,
                 public screens::ReachabilityDeleagte {
public:
    CMLiveVC(SharedSession session, std::shared_ptr<LocalMedia> media);

    CMLiveView& liveView() { return static_cast<CMLiveView&>(*view()); }
    bool isLive() const { return isLive_; }  // pictures are coming
    platform::Task didSave;                  // a snapshot or a thumbnail, perhaps after the page was left

    static QString nameStem(const QString& cameraId);  // with which the names of its files begin
    QString presetPath() const;                        // nothing for an id that isn't plain

    void loadView() override;
    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

    void cameraDidGoOnline() override;
    void cameraIsOffline() override;
    void YUVNotify(const ui::YuvPicture& picture, quint32 timestamp, Did did) override;
    void ImageNotify(const QImage& picture, quint32 timestamp, Did did) override;  // can't be shown
    void H264Data(const QByteArray& frame, int type, quint32 timestamp, Did did) override;
    void ParamNotify(int code, const Params& params) override;
    void NotReachable() override { makeToast("当前无网络连接哦"); }
    void ReachableViaWWAN() override { makeToast("当前处于2G/3G/4G网络哦"); }

    int numberOfItems() override { return 3; }
    double heightForItemAtIndex(int) override { return 35; }
    QString titleForItemAtIndex(int index) override;
    void didSelectSubItemIndex(ui::STMenuButton&, int index) override { chooseResolution(index); }
    void menuDidOpen() override { liveView().presetPopView->setHidden(true); }
    void didSelectAtIndex(CMPresetPopView& popView, int slot) override;
    ui::Image iconForPopViewAtIndex(int slot) override { return getImageForPreset(slot); }

private:
    enum Quality { Smooth, Standard, High };

    CP2PChannelManagement& channels() { return session_->channels(); }
    const QString& cameraID() const { return session_->cameraID(); }
    void makeToast(const QString& text);
    void showWhatRuns();
    void didEnterBackground() override;

    static QString phoneNum();
    void startLivestream();
    bool requestStream();
    void awaitPicture();
    void pictureCame();
    void createGLView(QSize pixels);
    void stopVideo();
    void stopAll();
    bool startAudio();
    void stopAudio() { channels().StopAudio(cameraID()); }
    void sender_audio_start(bool on);
    void audioButtonLongPressHandle(ui::Gesture& press);
    void startTalk();
    void stopTalk();

    void wireControl();
    void addGestures();
    void removeGestures();
    void rotate(ui::Button& button, Cruise cruise, const QString& started, const QString& ended);
    void stopRotate() { session_->stopCruises(); }
    bool presetValue(int slot);
    void runPreset(int slot);
    ui::Image getImageForPreset(int slot) const;
    QString presetFile(int slot) const;
    void storeIconForPreset(int slot);
    static int streamOf(int quality);
    void showResolution(int index);
    void setResolution(int index);
    void chooseResolution(int index);  // and remembers it
    void turn(int flipBit);
    void turnUntold();
    void getCameraParams() { channels().GetCGI(cameraID(), cameraParamsReply); }
    void getCameraParamsAfter(platform::Ms delay);
    void syncFlip();

    void sender_video();
    void startRecording();
    void stopRecording();
    void sender_snapshot();
    struct FileName {
        QString name, day;
    };
    FileName freeFileName(const QString& extension);
    FileName GetRecordFileName() { return freeFileName("rec"); }
    QString GetRecordPath(const QString& name) const;

    SharedSession session_;
    std::shared_ptr<LocalMedia> media_;
    std::shared_ptr<MyGLViewController> myGLViewController_;
    ui::YuvPicture lastPicture_;
    bool isLive_ = false;
    platform::TimerId silence_ = 0;
    int silences_ = 0;                          // how often in a row no picture came in time
    std::optional<RecordFile::Format> format_;  // none before the first frame
    bool audioOn_ = false;                      // as the user wants it, also while the link is down
    platform::TimerId audioAgain_ = 0;

    std::vector<std::shared_ptr<ui::Gesture>> swipes_;
    int resolution_ = Standard;
    std::optional<int> flip_;  // the camera's mirrors, as it told them or was told them last
    int waitingTurns_ = 0;     // mirrors that were tapped while the camera's aren't known
    bool hasTurned_ = false;   // a mirror was changed on this link; answers may still tell the state before

    std::unique_ptr<CCustomAVRecorder> recorder_;
    FileName storeFile_;  // of the recording
    platform::TimerId delayRecord_ = 0;
    QSet<QString> namesGiven_;  // a snapshot's file comes a moment later
};

}  // namespace camera
