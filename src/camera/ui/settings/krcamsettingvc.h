#pragma once

#include "camera/ui/camerasession.h"
#include "camera/ui/cardstatus.h"
#include "devices/base/krdevsettingvc.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/rereading.h"

namespace camera {

// A camera's settings: its rows and its card (krcamsettingvc.cpp), Wi-Fi and motion alarm (wifi.cpp),
// firmware, formatting, the media on the phone and its deletion (maintenance.cpp). The main page keeps it, so
// a format is followed there, too. An upgrade keeps it until its end, wherever the user goes meanwhile.
class KRCAMSettingVC : public devices::KRDevSettingVC,
                       public ChannelListener,
                       public SessionFollower,
                       public cloud::KRNotifyCallbackDelegate {
public:
    KRCAMSettingVC(devices::Device device, SharedSession session);

    // The page that follows an upgrade of this camera, if any; it goes on with the given session.
    static std::shared_ptr<KRCAMSettingVC> upgrading(const home::EPDevice& device, SharedSession session);

    platform::Task clearCacheblock;  // after the media on the phone have been cleared
    static QString sizeText(double megabytes);

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    void cameraDidGoOnline() override;
    void cameraIsOffline() override;
    void cameraDidTellVersion(const QString& sysver) override;
    void firmwareWasChecked(const std::optional<Firmware>& newest, bool isNewer) override;
    void WifiScanResult(Did did, const ScanResult& network, bool bEnd) override;
    void WifiParams(Did did, const WifiSettings& wifi) override;
    void WifiWasRefused(Did did) override;
    void AlarmProtocolResult(const AlarmParams& alarm) override;
    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override;
    void didSubscribeNotify() override;

private:
    static inline const QString motionAlarm = QStringLiteral("motionAlarm");  // the name of its switch

    CP2PChannelManagement& channels() { return session_->channels(); }
    const QString& cameraID() const { return session_->cameraID(); }
    // Each locks some rows, which keep their look.
    bool isFormatting() const { return platform::isWaiting(formatLock_); }
    bool isUpgrading() const { return platform::isWaiting(upgradeLock_); }
    void lockWhenFormatting();
    void unlockWhenFinishFormat() { platform::cancel(formatLock_); }
    void lockWhenUpgrading();
    void unlockWhenUpgradeFinish();

    ui::Menu rows() override;
    void popToSDCardFilelist();
    void sayCardIsNotReady();
    void timeInfo();
    void getTFCardInfo();
    void updateDp(int dpId, bool tellsFailure = true);
    void updateDpCmd(const QJsonObject& value, int dpId);
    void takeCard(const QJsonObject& value);

    void wifiConfig();
    void scanFor(const QString& ssid, const QString& password);
    void endHandOver(const QString& text);
    void getMotionAlarmStatus();
    void setMotionDetect(bool isArmed);
    void motionSense();

    void upgrade() override;
    void startUpgrade();
    void takeUpgradeState(const QString& state);
    void updateUIAfterUpgrade();
    void formatTFCard();
    void startFormat();
    QStringList mediaFolders() const;
    void localMediaSize();
    void clearMediaCache();
    void startClearing();

    SharedSession session_;
    CardStatus card_;
    ui::Rereading readingCard_{*this, [this] { getTFCardInfo(); }};
    platform::TimerId formatLock_ = 0;

    enum class HandOver { None, Scanning, Sent };
    HandOver handOver_ = HandOver::None;
    ui::Waiting waitingForCamera_;
    tag_STRU_WIFI_PARAMS wifiParams_;
    bool motionDetect_ = false, isMotionKnown_ = false;

    enum class Upgrade { None, Asked, Running };  // the state of an upgrade that was started here
    Upgrade upgraded_ = Upgrade::None;
    platform::TimerId upgradeLock_ = 0, lastQuestion_ = 0;
    platform::Registration loginEnd_;
    QString version_;
    std::optional<Firmware> latestVersion_;
    bool hasNewer_ = false;

    QString totalCacheSize_;
    platform::Newest measuring_;
};

}  // namespace camera
