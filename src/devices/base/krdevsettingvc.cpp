#include "devices/base/krdevsettingvc.h"

#include "home/commonhandle.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "linkage/upkeep.h"
#include "model/devicetypes.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "screens/hubvisit.h"
#include "screens/question.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/loadingview.h"

namespace devices {

using namespace std::chrono_literals;
using linkage::NoticeSwitch;

KRDevSettingView::KRDevSettingView(const QRectF& frame, std::shared_ptr<ui::MenuTable> table)
    : KRFakeNavigationView(frame), table_(std::move(table))
{
    setBackgroundColor(ui::look::formGround);
    table_->setBackgroundColor(backgroundColor());
    insertSubview(table_, 0);
    delButton_ = addButton({.title = QStringLiteral("删除设备"),
                            .size = 16,
                            .background = "S$【设备控制】门磁-删除设备.png",
                            .pressedBackground = "S$【设备控制】门磁-删除设备-按下.png"});
}

void KRDevSettingView::layoutSubviews()
{
    KRFakeNavigationView::layoutSubviews();
    table_->setFrame(0, barHeight, width(), height() - barHeight - 80);
    delButton_->setFrame((width() - 280.8) / 2, height() - 70, 280.8, 43.2);
}

KRDevSettingVC::KRDevSettingVC(Device device, QList<linkage::NoticeRule> notices)
    : device_(device ? std::move(device) : std::make_shared<home::KRDeviceInfo>())
{
    if (notices.isEmpty())
        return;
    notices_.emplace(device_, std::move(notices));
    notices_->changed = [this] {
        if (notices_->state() == NoticeSwitch::On || notices_->state() == NoticeSwitch::Off)
            device_->noticeOn = notices_->isOn();
        else if (notices_->state() == NoticeSwitch::Unknown)
            rereading_.readSoon(5s);
        reloadTableView();
    };
}

// The page

void KRDevSettingVC::loadView()
{
    // A family's rows may need what its viewDidLoad() prepares.
    const auto menu = [this] { return isLoaded_ ? rows() : ui::Menu(); };
    setView(std::make_shared<KRDevSettingView>(wholeScreen(),
                                               std::make_shared<ui::MenuTable>(QRectF(), this, menu)));
}

void KRDevSettingVC::viewDidLoad()
{
    settingView().fakeNavigationBar().leftButton().onTap(this, &KRDevSettingVC::popViewController);
    settingView().delButton().onTap(this, &KRDevSettingVC::delDevice);
    settingView().delButton().setHidden(device_->epType.toInt() == model::airCleanerType);
    checkNoticeStatus();
}

void KRDevSettingVC::viewWillAppear(bool)
{
    auto& bar = settingView().fakeNavigationBar();
    bar.titleLabel().setText(QStringLiteral("%1设置").arg(device_->alias()));
    if (auto* window = ui::Window::key())
        window->setStatusBar(bar.statusBar());
    isLoaded_ = true;
    reloadTableView();
}

void KRDevSettingVC::reloadTableView()
{
    if (isLoaded_)
        settingView().tabelView().refresh();
}

void KRDevSettingVC::popViewController()
{
    popPage();
}

// The rows

SCRowData KRDevSettingVC::modifyRow()
{
    return {.title = QStringLiteral("修改设备信息"), .action = [this] { modify(); }};
}

SCRowData KRDevSettingVC::upgradeRow(const QString& version, bool hasNewer)
{
    return {.title = QStringLiteral("固件更新"),
            .detail = version.isEmpty() ? QStringLiteral("版本号：未知") : version,
            .badge = hasNewer,
            .kind = SCRowData::Kind::Plain,
            .action = [this] { upgrade(); }};
}

SCRowData KRDevSettingVC::noticeRow()
{
    const bool isUnknown = notices_ && notices_->state() == NoticeSwitch::Unknown;
    return {.title = QStringLiteral("内容推送"),
            .detail = isUnknown ? QStringLiteral("状态未知") : QString(),
            .on = noticeOn(),
            .toggled = [this](bool) { notices_->toggle(); },
            .enabled = notices_ && notices_->state() != NoticeSwitch::Busy};
}

SCRowData KRDevSettingVC::messageRow()
{
    return {.title = QStringLiteral("消息通知"), .badge = 12, .action = [this] { message(); }};
}

SCRowData KRDevSettingVC::timerRow()
{
    return {.title = QStringLiteral("定时开关"), .action = [this] { timerOnOff(); }};
}

SCRowData KRDevSettingVC::historyRow()
{
    return {.title = QStringLiteral("历史记录"), .action = [this] { history(); }};
}

void KRDevSettingVC::buttonDisable(const QString& name, platform::Ms limit)
{
    platform::cancel(resting_.value(name));
    resting_[name] = platform::after(this, limit, [=, this] { buttonEnable(name); });
    reloadTableView();
}

void KRDevSettingVC::buttonEnable(const QString& name)
{
    platform::cancel(resting_.take(name));
    reloadTableView();
}

// A page without a switch for notices only keeps the device's record of them up to date: nothing is deleted
// or said.
void KRDevSettingVC::checkNoticeStatus()
{
    if (notices_)
        return notices_->read();
    const auto take = [device = device_](const linkage::RuleModeManager::HiddenRules& found) {
        if (!found.failed())
            device->noticeOn = found.inForce && !found.inForce->isEmpty();
    };
    linkage::RuleModeManager::anonymityRulesWithEpId(device_->epId(), take, false);
}

void KRDevSettingVC::readAgain(std::function<void(bool isCurrent)> done)
{
    notices_ ? notices_->readAgain(std::move(done)) : done(true);
}

// Renaming and deleting

bool KRDevSettingVC::checkHubIsAtHome()
{
    const bool isHeard = std::ranges::any_of(home::KRCommonHandle::broadcastInfo(), [this](const auto& hub) {
        return home::isSameId(hub->gwId, device_->gwId);
    });
    if (!isHeard)
        ui::makeToast(QStringLiteral("请将手机网络切换到与主机同一网络环境中"));
    return isHeard;
}

void KRDevSettingVC::modify()
{
    if (!device_->online)
        return ui::makeToast(QStringLiteral("设备离线，无法操作！"));
    if (checkHubIsAtHome())
        pushPage(ui::makePage(QStringLiteral("EPEditVC"), device_));
}

void KRDevSettingVC::ask(const QString& question, platform::Task sure)
{
    screens::askWhether(question, whileAlive(std::move(sure)));
}

void KRDevSettingVC::delDevice()
{
    if (checkHubIsAtHome())
        screens::askWhether(QStringLiteral("确定要删除该设备吗？"), whileAlive([this] { realDelete(); }),
                            {device_});
}

// A Wi-Fi device is its own hub, so it is deleted as a hub. As a mere end point it would stay in the account,
// and nobody could add it again.
void KRDevSettingVC::realDelete()
{
    const auto hub = home::ZuvoModel::zuvoWithDevice(*device_);
    if (const auto known = home::KRDataCache::sharedInstance().zuvoWithDevice(*device_)) {
        hub->ability = known->ability;
        hub->online = known->online;
    }
    if (!hub->gwEnabled())
        return deleteAndLeave({});
    // The hub may have gone while the user was asked. If it isn't heard, its ability may be unknown, and it
    // would pass for a Wi-Fi device.
    if (!checkHubIsAtHome())
        return;
    const ui::Waiting waiting(*view(), {.seconds = 30, .timeOut = QStringLiteral("操作超时")});
    const auto listed = [=, this](const cloud::Answer&) {
        const auto isThis = [this](const auto& one) { return home::isSameId(one->epId(), device_->epId()); };
        if (!std::ranges::all_of(hub->devices, isThis)) {
            waiting.end();
            return deleteAndLeave({});
        }
        const auto deleted = waiting.until(guard([=, this](bool ok) { hubDeleted(hub, ok); }));
        hub->hasCurrentDevices ? linkage::deleteHub(*hub, deleted) : deleted(false);
    };
    hub->searchDevices(guard(listed));
}

void KRDevSettingVC::hubDeleted(const std::shared_ptr<home::ZuvoModel>& hub, bool ok)
{
    if (!ok)
        return ui::makeToast(QStringLiteral("删除失败"));
    platform::notify(home::hubDeleted, hub->online ? std::any(hub) : std::any());
    model::ZDUserDefault::sharedDefault().setGwPwd({}, hub->gwId);  // back to the password of a new hub
    home::KRDataCache::sharedInstance().gateWay_list([](const auto&, const cloud::Answer&) {});
    if (isOnTop())
        ui::JJNavigationController::sharedInstance().popToMain();
}

void KRDevSettingVC::deleteAndLeave(const screens::HubVisit& how)
{
    screens::deleteEndPoint(*this, device_, how, [](const screens::HubOutcome& outcome) {
        if (outcome.ok && !outcome.isLate)
            ui::JJNavigationController::sharedInstance().popToMain();
    });
}

}  // namespace devices
