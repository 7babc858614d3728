#pragma once

#include "camera/ui/camerasession.h"
#include "camera/ui/cardstatus.h"
#include "camera/ui/events/cmeventlistview.h"
#include "devices/base/krdevicevc.h"
#include "screens/autolive.h"
#include "ui/kit/refresh.h"
#include "ui/widgets/rereading.h"

namespace camera {

struct LocalMedia;

// A camera's main page. It holds the session with the camera for as long as it is on the stack, leads to the
// live view and the settings, and has the cloud take clips and pictures (cmeventlistvc.cpp). Its list shows
// those of the cloud and of the phone, the newest first (recordlist.cpp).
class CMEventListVC : public devices::KRDevicePage<CMEventListView>,
                      public screens::AutoLive,
                      public SessionFollower,
                      public ui::TableDataSource,
                      public ui::TableDelegate {
public:
    explicit CMEventListVC(devices::Device device);
    ~CMEventListVC() override { session_->close(); }

    void setIsAutoLive(bool live) override { isAutoLive_ = live; }
    bool online() const { return session_->isOnline(); }
    const CMRecords& dataSource() const { return dataSource_; }

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;

    void cameraDidGoOnline() override;
    void cameraIsOffline() override;
    void cameraDidTellVersion(const QString&) override { hasToldVersion_ = true; }
    void didSubscribeNotify() override;
    void firmwareWasChecked(const std::optional<Firmware>& newest, bool isNewer) override;

    int numberOfRowsInSection(ui::TableView&, int) override { return 1 + int(dataSource_.size()); }
    double heightForRow(ui::TableView& table, const ui::IndexPath& path) override;
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didScroll(ui::ScrollView& table) override;
    void didEndDragging(ui::ScrollView&, bool) override { hideTimeTipSoon(); }
    void didEndDecelerating(ui::ScrollView&) override { hideTimeTipView(); }

private:
    bool deviceShouldChectStatus() override { return false; }
    void connectCamera();
    void takeLogin(const cloud::Answer& answer);
    std::shared_ptr<ui::Controller> makeSettingVC() override;
    void getTFCardInfo();
    void updateDpCmd(const QJsonObject& value, int dpId) override;
    void cameraVersion();
    void liveTab();
    void videoTab();
    void videoCountDown();
    void pictureTab();
    void say(const QString& text);
    void sayCardIsNotReady();

    void refreshLocalData();
    void refreshRemoteData();
    void refreshQuietly();
    void readRemote(std::function<void(const QStringList& failed)> done);
    void loadEnable() { loading_ = false; }
    void takeRemote(int dpId, const CMRecords& records);
    void readFetched();
    CMRecords newestFirst() const;
    void showRecords();
    void hideTimeTipSoon();
    void hideTimeTipView() { deviceView().timeTipView->setHidden(true); }
    void playWithPath(const CMRecord& record);
    void downloadWithIndexPath(const ui::IndexPath& path);
    void didDownload(const CMRecord& record);

    SharedSession session_ = std::make_shared<CameraSession>();
    std::shared_ptr<LocalMedia> media_;
    platform::Registration versionNew_;
    CardStatus card_;
    platform::Newest readingCard_;
    int countDown_ = 0;
    platform::TimerId timer_ = 0;
    bool hasToldVersion_ = false;  // in the check that is under way
    bool isAutoLive_ = false;
    bool localRefreshNeeded_ = false;

    CMRecords dataSource_, localList_, remoteList_;
    CMRecords fetchedList_;            // from the cloud, which may list them no more
    bool knowsLocal_ = true;           // the phone's records could be read the last time
    std::optional<bool> knowsRemote_;  // the cloud's last answers were current; nothing before the first
    std::shared_ptr<ui::RefreshHeader> refreshHeader_;
    RecordDownloads downloads_{*this};
    ui::Rereading reading_{*this, [this] { refreshQuietly(); }};
    ui::Rereading readingLogin_{*this, [this] { connectCamera(); }};
    bool loading_ = false;  // a refresh has just begun; a second one is ignored
    platform::TimerId timeTip_ = 0;
};

}  // namespace camera
