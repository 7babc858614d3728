// What a camera's settings do once in a while: upgrade it, format its card, clear its media.
#include "camera/storage/folder.h"
#include "camera/storage/tables.h"
#include "camera/ui/apart.h"
#include "camera/ui/cmrecord.h"
#include "camera/ui/settings/krcamsettingvc.h"
#include "model/fileoperate.h"
#include "model/userdefault.h"
#include "platform/files.h"
#include "platform/log.h"
#include "platform/notifications.h"
#include "ui/kit/toast.h"
#include "ui/widgets/alerts.h"
#include "ui/widgets/loadingview.h"

#include <QDir>

namespace camera {

using namespace std::chrono_literals;
using ui::makeToast;

namespace {

std::vector<std::weak_ptr<KRCAMSettingVC>>& upgrades()
{
    static std::vector<std::weak_ptr<KRCAMSettingVC>> pages;
    return pages;
}

}  // namespace

// Firmware

std::shared_ptr<KRCAMSettingVC> KRCAMSettingVC::upgrading(const home::EPDevice& device, SharedSession session)
{
    std::erase_if(upgrades(), [](const auto& page) { return page.expired() || !page.lock()->isUpgrading(); });
    for (const auto& one : upgrades()) {
        const auto page = one.lock();
        if (!home::isSameId(page->device()->epId(), device.epId()))
            continue;
        if (std::exchange(page->session_, session) != session)
            session->follow(page.get());
        return page;
    }
    return nullptr;
}

void KRCAMSettingVC::cameraDidTellVersion(const QString& sysver)
{
    LOG("sysv:" + sysver);
    version_ = sysver;
    if (isUpgrading() && !latestVersion_->isNewerThan(sysver))  // the new one runs, whatever was reported
        takeUpgradeState("complete");
    hasNewer_ = hasNewer_ && latestVersion_ && latestVersion_->isNewerThan(sysver);
    reloadTableView();
}

void KRCAMSettingVC::firmwareWasChecked(const std::optional<Firmware>& newest, bool isNewer)
{
    if (isUpgrading())  // what is being installed stays known, and isn't offered again
        return;
    latestVersion_ = newest;
    hasNewer_ = isNewer;
    reloadTableView();
}

void KRCAMSettingVC::upgrade()
{
    if (isUpgrading())
        return;
    if (!latestVersion_) {
        session_->checkFirmware();
        return makeToast(*view(), "未能获取最新固件版本，请稍后再试");
    }
    if (!hasNewer_)
        return makeToast(*view(), "已经是最新版本！");
    const auto alert = std::make_shared<ui::ZuvoAlertView>();
    alert->titleMessage().setText(QStringLiteral("升级到最新固件版本%1?").arg(latestVersion_->name));
    alert->subTitleMessage().setText(QStringLiteral("(当前版本%1)").arg(version_));
    alert->setIsModal(true);
    alert->showInView(*ui::Window::key(), {}, whileAlive([this] { startUpgrade(); }));
}

void KRCAMSettingVC::startUpgrade()
{
    constexpr int firmwareFile = 0;
    if (!hasNewer_)
        return;
    if (!channels().AutoDownloadFile(cameraID(), latestVersion_->downloadServer, latestVersion_->downloadFile,
                                     firmwareFile))
        return makeToast(*view(), session_->isOnline() ? "固件更新失败" : notConnected);
    makeToast(*view(), "正在升级中，大约需要5分钟,升级期间不要断电哦");
    upgraded_ = Upgrade::Asked;
    lockWhenUpgrading();
    hasNewer_ = false;
    reloadTableView();
}

// The lock keeps this page alive, so that the user hears of the end on any page. Who logs in later doesn't
// hear of it. If no end is reported, the camera itself is asked after nine minutes.
void KRCAMSettingVC::lockWhenUpgrading()
{
    const auto self = std::static_pointer_cast<KRCAMSettingVC>(shared_from_this());
    upgrades().push_back(self);
    const auto& token = model::ZDUserDefault::sharedDefault().userToken;
    loginEnd_ = token.observe([this, &token] {
        if (!token().isEmpty() || !isUpgrading())
            return;
        upgraded_ = Upgrade::None;
        unlockWhenUpgradeFinish();
    });
    lastQuestion_ = platform::after(
        this, 9min, [this] { session_->isOpen() ? session_->checkFirmware() : session_->open(); });
    upgradeLock_ = platform::after(this, 10min, [this, self] {
        makeToast("固件更新超时");
        latestVersion_.reset();  // nobody knows now whether the camera is up to date
        session_->checkFirmware();
    });
}

void KRCAMSettingVC::unlockWhenUpgradeFinish()
{
    platform::post([self = shared_from_this()] {});  // the lock may be all that keeps the page
    platform::cancel(upgradeLock_);
    platform::cancel(lastQuestion_);
}

void KRCAMSettingVC::takeUpgradeState(const QString& state)
{
    if (state == "running" && upgraded_ == Upgrade::Asked) {
        upgraded_ = Upgrade::Running;
        makeToast(*view(), "固件正在更新");
    }
    const bool isComplete = state == "complete";
    if (!isComplete && state != "failed")
        return;
    if (isShown())
        ui::hideToast();
    unlockWhenUpgradeFinish();
    if (std::exchange(upgraded_, Upgrade::None) != Upgrade::None)
        makeToast(isComplete ? "固件更新完成" : "固件更新失败");
    hasNewer_ = latestVersion_ && latestVersion_->isNewerThan(version_);
    if (isComplete)
        updateUIAfterUpgrade();
}

void KRCAMSettingVC::updateUIAfterUpgrade()
{
    if (std::exchange(hasNewer_, false))
        version_ = latestVersion_->name;
    platform::notify(cameraVersionNew);
}

// The card

void KRCAMSettingVC::formatTFCard()
{
    if (!isFormatting() && !isUpgrading())
        ask("格式化后数据会丢失哦", [this] { startFormat(); });
}

void KRCAMSettingVC::startFormat()
{
    const auto say = [this](const QString& text) { makeToast(*view(), text, ui::ToastPlace::Center, 2s); };
    if (!card_.isKnown())
        return sayCardIsNotReady();
    if (card_.tfCardStatus == CardStatus::Missing)
        return say("tf卡未插入");
    if (!channels().GetCGI(cameraID(), formatCardReply))
        return say(notConnected);
    say("正在格式化");
    lockWhenFormatting();
}

void KRCAMSettingVC::lockWhenFormatting()
{
    formatLock_ = platform::after(this, 30s, [this] { unlockWhenFinishFormat(); });
}

// The media on the phone

// The media from the cloud, and those taken on this phone, which may lie under either id of the camera.
QStringList KRCAMSettingVC::mediaFolders() const
{
    QStringList folders{cameraFolder(device()->epId().toUpper()), cameraFolder(cameraID())};
    // Those from the cloud lie under the access id that the hub had then.
    for (const auto& accessId :
         QDir(platform::documentsFolder()).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        for (const char* kind : {"photo", "video"})
            folders += platform::insideDocuments(plainPath({accessId, device()->epId(), kind}));
    folders.removeAll(QString());
    folders.removeDuplicates();
    return folders;
}

QString KRCAMSettingVC::sizeText(double megabytes)
{
    return megabytes < 1024 ? QString::asprintf("%.2fM", megabytes)
                            : QString::asprintf("%.2fG", megabytes / 1024);
}

void KRCAMSettingVC::localMediaSize()
{
    const auto measure = [folders = mediaFolders()] {
        double megabytes = 0;
        for (const auto& folder : folders)
            megabytes += model::KRFileOperate::folderSizeAtPath(folder);
        return megabytes;
    };
    workApart(measure, guard(measuring_.next(), [this](double megabytes) {
                  totalCacheSize_ = sizeText(megabytes);
                  reloadTableView();
              }));
}

void KRCAMSettingVC::clearMediaCache()
{
    if (totalCacheSize_.isEmpty())
        return;
    const auto alert = std::make_shared<ui::ZuvoAlertView>();
    alert->titleMessage().setText(QStringLiteral("清理本地缓存（%1）?").arg(totalCacheSize_));
    alert->subTitleMessage().setText("手机里该摄像头的录像和照片也会删除");  // they are nowhere else
    alert->sureButton().setTitle("立即清理");
    alert->showInView(*ui::Window::key(), {}, whileAlive([this] { startClearing(); }));
}

// The files go only when no row names them any more.
void KRCAMSettingVC::startClearing()
{
    const ui::Waiting waiting(
        *view(),
        {.seconds = 60, .timeOut = "这个删除操作太耗时了，歇会吧", .type = ui::ZuvoLoadingView::Cleaning});
    WsdkDb lists;
    const bool isForgotten = CMRecord::removeWithEp(device()->epId()) &&
                             lists.removeWithCameraId(device()->epId()) &&
                             lists.removeWithCameraId(cameraID());
    const auto clear = [isForgotten, folders = mediaFolders()] {
        return isForgotten &&
               std::ranges::count(folders, false, model::KRFileOperate::deleteFolderAtPath) == 0;
    };
    workApart(clear, waiting.until(guard([this](bool isCleared) {
        localMediaSize();
        if (clearCacheblock)
            clearCacheblock();
        if (!isCleared)
            makeToast("清理失败");
    })));
}

}  // namespace camera
