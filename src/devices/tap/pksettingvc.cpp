#include "devices/tap/pksettingvc.h"

#include "cloud/user/account.h"
#include "devices/tap/pktappublic.h"
#include "platform/gather.h"
#include "ui/kit/toast.h"

namespace devices::tap {

using namespace std::chrono_literals;
using cloud::Answer;
using linkage::StoredLinkage;
using model::ZDUserDefault;

namespace {

const QString push = QStringLiteral("push"), powerLow = QStringLiteral("powerLow");

QString detailOf(bool isUnknown)
{
    return isUnknown ? QStringLiteral("状态未知") : QString();
}

bool hasActions(const StoredLinkage& stored)
{
    return !stored.actions().isEmpty();
}

}  // namespace

PKSettingVC::PKSettingVC(Device sensor)
    : KRDevSettingVC(std::move(sensor)),
      powerLow_(device(),
                {.dpId = batteryPoint,
                 .cmd = {{"power", PKTapPublic::boolJsonFor("true")}},
                 .message = QStringLiteral("低电量警报")},
                ZDUserDefault::sharedDefault().pellikLowPowerForUser, [this] { showLowPower(); })
{
}

void PKSettingVC::viewDidLoad()
{
    KRDevSettingVC::viewDidLoad();
    platform::after(this, 100ms, [this] {
        searchLowPowerStatus();
        searchPushStatus();
    });
}

ui::Menu PKSettingVC::rows()
{
    return {{QString(),
             {{.title = QStringLiteral("按钮敲击消息推送"),
               .detail = detailOf(!pushOn_ && !pushWork_),
               .on = pushOn_.value_or(false),
               .toggled = [this](bool on) { pushSwitch(on); },
               .enabled = isEnabled(push)}},
             QStringLiteral("针对敲击动作推送给您的消息记录")},
            {modifyRow(),
             {.title = QStringLiteral("消息记录"), .action = [this] { message(); }},
             {.title = QStringLiteral("低电量报警"),
              .detail = detailOf(powerLow_.isUnknown()),
              .on = powerLow_.isOn(),
              .toggled = [this](bool) { powerLow_.toggle(); },
              .enabled = isEnabled(powerLow)}}};
}

void PKSettingVC::showLowPower()
{
    powerLow_.isBusy() ? buttonDisable(powerLow) : buttonEnable(powerLow);
    if (powerLow_.isUnknown())
        rereading().readSoon(5s);
}

void PKSettingVC::message()
{
    const auto page = std::make_shared<PKMessageVC>(device(), PKMessageVC::Page);
    page->setDpArray({tapPoint, batteryPoint});
    pushPage(page);
}

// The pushes: they are the alerts of the linkages that switch devices.

void PKSettingVC::readLinkages(cloud::Found<Linkages> done)
{
    setPushBusy(true);
    PKTapPublic::readTapLinkages(*device(), std::move(done));
}

void PKSettingVC::setPushBusy(bool busy)
{
    pushWork_ = busy ? rereading().write() : nullptr;
    busy ? buttonDisable(push) : buttonEnable(push);
}

void PKSettingVC::searchPushStatus()
{
    const auto take = [this](const std::optional<Linkages>& linkages, const Answer& answer) {
        pushOn_.reset();
        if (linkages)
            pushOn_ = std::ranges::any_of(*linkages, &StoredLinkage::hasAlert);
        setPushBusy(false);
        if (!linkages) {
            cloud::say(QStringLiteral("获取消息通知状态失败"), answer);
            rereading().readSoon(5s);
        }
    };
    readLinkages(guard(take));
}

void PKSettingVC::readAgain(std::function<void(bool isCurrent)> done)
{
    const auto answered = platform::gather(2, std::move(done));
    powerLow_.readAgain(answered);
    const auto take = [=, this](const std::optional<Linkages>& linkages, const Answer&) {
        const auto before = std::exchange(pushOn_, std::nullopt);
        if (linkages)
            pushOn_ = std::ranges::any_of(*linkages, &StoredLinkage::hasAlert);
        if (pushOn_ != before)
            reloadTableView();
        answered(linkages.has_value());
    };
    PKTapPublic::readTapLinkages(*device(), guard(rereading().current(), take));
}

void PKSettingVC::pushSwitch(bool on)
{
    if (pushWork_)
        return buttonDisable(push);
    if (!pushOn_)
        return searchPushStatus();
    const auto take = [=, this](const std::optional<Linkages>& linkages, const Answer& answer) {
        if (!linkages) {
            cloud::say(QStringLiteral("操作失败了"), answer);
        } else if (on && std::ranges::none_of(*linkages, hasActions)) {
            ui::makeToast(QStringLiteral("创建联动后才能操作通知哦"));
        } else {
            return changeAlerts(*linkages, on);
        }
        setPushBusy(false);
    };
    readLinkages(guard(take));
}

// Taps that do nothing aren't pushed: the chooser saves them without a push, too.
void PKSettingVC::changeAlerts(const Linkages& linkages, bool on)
{
    const auto ended = [=, this](bool allOk) {
        if (!allOk) {
            ui::makeToast(QStringLiteral("操作失败了"));
            return searchPushStatus();
        }
        pushOn_ = on;
        ZDUserDefault::sharedDefault().pellikPushForUser.set(on, PKTapPublic::phoneNum(), device()->epId());
        setPushBusy(false);
    };
    const auto answered = platform::gather(int(linkages.size()), guard(ended));
    for (const auto& stored : linkages) {
        const auto described = linkage::Description::parse(stored.rule.desc);
        auto draft = linkage::draftOf(stored);
        draft.rule.trigger_mode = "LT";
        draft.mode.alerts.clear();
        if (on && described && hasActions(stored))
            draft.mode.alerts += tapAlert(*device(), described->taps);
        linkage::save(std::move(draft), [=](const linkage::Saved& saved) { answered(saved.ok); });
    }
}

}  // namespace devices::tap
