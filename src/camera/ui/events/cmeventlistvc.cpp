#include "camera/ui/events/cmeventlistvc.h"

#include "camera/ui/live/cmlivevc.h"
#include "camera/ui/settings/krcamsettingvc.h"
#include "cloud/data/error.h"
#include "home/datacache.h"
#include "platform/log.h"
#include "platform/notifications.h"
#include "ui/kit/toast.h"
#include "ui/pages/prepareguid.h"

namespace camera {

using namespace std::chrono_literals;

// A notification names the camera by its ids only.
CMEventListVC::CMEventListVC(devices::Device named)
    : KRDevicePage(std::move(named)), media_(std::make_shared<LocalMedia>())
{
    const auto known = home::KRDataCache::sharedInstance().getDeviceWithEpId(device()->epId());
    device()->setAlias(known ? known->alias() : QString());
    if (known) {
        device()->gwId = known->gwId;
        device()->online = known->online;
    }
}

// The page

void CMEventListVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    setDataPoints({});  // else each return from the background would fetch the last clip and picture
    if (!isAutoLive_)
        ui::PrepareGuid::showCameraGuid();
    auto& page = deviceView();
    page.setBackgroundColor(ui::look::formGround);
    page.rightBtn().setUserInteractionEnabled(false);
    page.noData(true);
    page.noDataView->setHidden(true);  // until it is known that there are none
    page.tableView->setDataSource(this);
    page.tableView->setDelegate(this);
    page.videoBtn->onTap(this, &CMEventListVC::videoTab);
    page.liveBtn->onTap(this, &CMEventListVC::liveTab);
    page.pictureBtn->onTap(this, &CMEventListVC::pictureTab);
    page.refreshBtn->onTap(this, &CMEventListVC::refreshRemoteData);
    refreshHeader_ = page.tableView->add<ui::RefreshHeader>(whileAlive([this] { refreshRemoteData(); }));

    session_->follow(this);
    if (KRCAMSettingVC::upgrading(*device(), session_))
        settingVC();  // from now on this page keeps the settings page that follows the upgrade
    versionNew_ = platform::observe(cameraVersionNew, [this](const auto&) { cameraVersion(); });
    session_->readCredentials(*device(), guard(readingLogin_.next(), [this](const cloud::Answer& answer) {
        takeLogin(answer);
        if (answer.object())
            return;
        cloud::ZuvoError::httpFailureWithInfo(answer.json);
        readingLogin_.readSoon();
    }));
    platform::after(this, 100ms, [this] { refreshRemoteData(); });
    platform::after(this, 4s, [this] { cameraVersion(); });
}

void CMEventListVC::viewDidAppear(bool animated)
{
    KRDevicePage::viewDidAppear(animated);
    getTFCardInfo();
    if (std::exchange(localRefreshNeeded_, false))
        refreshLocalData();
}

void CMEventListVC::viewDidDisappear(bool animated)
{
    KRDevicePage::viewDidDisappear(animated);
    if (navigationController())
        return;
    platform::cancelAll(this);
    session_->close();
}

// The page may have been opened when there was no network, or when the cloud had no time.
void CMEventListVC::connectCamera()
{
    if (session_->isOpen() && !session_->isTurnedDown())
        return readingLogin_.ended(true);
    session_->readCredentials(
        *device(), guard(readingLogin_.next(), [this](const cloud::Answer& answer) { takeLogin(answer); }));
}

void CMEventListVC::takeLogin(const cloud::Answer& answer)
{
    if (!navigationController())
        return;
    readingLogin_.ended(answer.isAccepted());
    // The settings need only its id: the cloud's pushes are stopped there, also when it is unplugged.
    deviceView().rightBtn().setUserInteractionEnabled(!session_->cameraID().isEmpty());
    refreshLocalData();
    getTFCardInfo();
    if (screens::ZuvoReachability::ZuvoreachabilityForInternetConnection() != 0 && !session_->isOpen())
        session_->open();
}

std::shared_ptr<ui::Controller> CMEventListVC::makeSettingVC()
{
    auto settings = KRCAMSettingVC::upgrading(*device(), session_);
    if (!settings)
        settings = std::make_shared<KRCAMSettingVC>(device(), session_);
    settings->clearCacheblock = whileAlive([this] {
        refreshLocalData();
        refreshRemoteData();
    });
    return settings;
}

// The camera

void CMEventListVC::cameraDidGoOnline()
{
    deviceView().setOnline(true);
    cameraVersion();
    getTFCardInfo();  // the phone may have slept
    if (std::exchange(isAutoLive_, false))
        liveTab();
}

void CMEventListVC::cameraVersion()
{
    hasToldVersion_ = false;
    session_->checkFirmware();
}

void CMEventListVC::cameraIsOffline()
{
    deviceView().setOnline(false);
    if (!session_->isTurnedDown())
        return;
    platform::after(this, 15s, [this] {  // it may have got a new password
        readingLogin_.readSoon();
        connectCamera();  // also while the live view is shown
    });
}

// While the camera is silent the mark stays as it is.
void CMEventListVC::firmwareWasChecked(const std::optional<Firmware>&, bool isNewer)
{
    if (std::exchange(hasToldVersion_, false))
        deviceView().rightBtn().setImage(ui::Image::named(isNewer ? "更多按钮_red.png" : "更多按钮.png"));
}

void CMEventListVC::getTFCardInfo()
{
    if (isAsleep())  // it is read when the link is back
        return;
    CardStatus::read(*device(), guard(readingCard_.next(),
                                      [this](const cloud::Answer& answer) { card_.takeAnswer(answer); }));
}

void CMEventListVC::updateDpCmd(const QJsonObject& value, int dpId)
{
    if (dpId == signPoint)
        connectCamera();
    if (dpId != cardPoint)
        return;
    readingCard_.drop();
    card_.take(value);
}

// After a gap in which nothing was told.
void CMEventListVC::didSubscribeNotify()
{
    KRDevicePage::didSubscribeNotify();
    getTFCardInfo();
}

// The three buttons

void CMEventListVC::liveTab()
{
    if (!isOnTop())
        return;
    if (!online())
        return say(session_->isComing() ? "正在连接摄像头" : notConnected);
    localRefreshNeeded_ = true;
    const auto videoVC = std::make_shared<CMLiveVC>(session_, media_);
    videoVC->didSave = whileAlive([this] {
        if (isShown())
            refreshLocalData();
        else
            localRefreshNeeded_ = true;
    });
    pushPage(videoVC);
}

void CMEventListVC::videoTab()
{
    if (card_.tfCardStatus != CardStatus::Ready)
        return sayCardIsNotReady();
    deviceView().setCountDown(countDown_ = 30);
    timer_ = platform::every(this, 1s, [this] { videoCountDown(); });
    say("正在录制");
    const auto failed = [this] {  // nothing is being recorded, and the user may try again
        countDown_ = 1;
        videoCountDown();
    };
    send(videoCommandPoint, {{"video_control", ""}}, [] { LOG("The camera records a clip"); }, failed);
}

void CMEventListVC::videoCountDown()
{
    deviceView().setCountDown(--countDown_);
    if (countDown_ == 0)
        platform::cancel(timer_);
}

void CMEventListVC::pictureTab()
{
    if (!card_.isUsable())
        return sayCardIsNotReady();
    say("正在拍照");
    send(pictureCommandPoint, {{"picture_control", ""}}, [] { LOG("The camera takes a picture"); });
}

void CMEventListVC::sayCardIsNotReady()
{
    say(card_.whyNot());
    getTFCardInfo();  // it may have changed unheard
}

void CMEventListVC::say(const QString& text)
{
    ui::makeToast(*view(), text, ui::ToastPlace::Center, 2s);
}

}  // namespace camera
