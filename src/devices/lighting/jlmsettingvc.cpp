#include "devices/lighting/jlmsettingvc.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "home/route.h"
#include "screens/hubvisit.h"
#include "ui/kit/toast.h"
#include "ui/widgets/alerts.h"

namespace devices {

using namespace std::chrono_literals;
using cloud::Answer;
using cloud::ZuvoDataSDK;
using cloud::ZuvoError;
using ui::ZuvoLoadingView;

namespace {

constexpr int reversePoint = 2, resetPoint = 4, syncPoint = 9, unboundPoint = 11;

}  // namespace

// The page

void JLMSettingVC::viewDidLoad()
{
    KRDevSettingVC::viewDidLoad();
    settingView().tabelView().setRowHeight(44);  // all five are seen above the button
    watch_.followPhone();
    QJsonArray dataPoints;
    for (const auto* setting : switches_)
        dataPoints.append(setting->dpId);
    watch_.setDataPoints(dataPoints);
    watch_.checkValues();
}

void JLMSettingVC::viewWillAppear(bool animated)
{
    KRDevSettingVC::viewWillAppear(animated);
    ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(this);
    if (watch_.isClosed())
        watch_.setIsClosed(false);
    for (const auto* setting : switches_) {
        if (!watch_.isJustSent(setting->dpId))  // else it is known, and is read only later
            buttonDisable(setting->key);
    }
}

void JLMSettingVC::viewWillDisappear(bool animated)
{
    KRDevSettingVC::viewWillDisappear(animated);
    ZuvoDataSDK::sharedDataSDK().unsetNotifyDelegate(this);
    watch_.setIsClosed(true);
    if (isUnbinding_)
        endUnbinding();
}

ui::Menu JLMSettingVC::rows()
{
    const auto askToReset = [this] { ask(QStringLiteral("确定要恢复出厂设置吗？"), [this] { reset(); }); };
    return {{"", {switchRow("手拉感应", handAuto_)}, "用手拉动窗帘，就会自动向拉动方向平移"},
            {"",
             {commandRow("位置同步", syncPoint, "localreverse", "窗帘位置已同步")},
             "窗帘实际位置与显示位置同步"},
            {"", {commandRow("窗帘换向", reversePoint, "reverse", "已改变窗帘运动方向")}, "改变窗帘运行方向"},
            {"", {switchRow("缓启缓停", slowStart_)}, "窗帘缓慢启动，缓慢停止"},
            {{.title = "恢复出厂设置", .action = askToReset}}};
}

// The switch rests until the motor tells the setting, each time the page is opened and after each tap.
SCRowData JLMSettingVC::switchRow(const QString& title, Setting& setting)
{
    const auto toggled = [this, &setting](bool wanted) {
        buttonDisable(setting.key, 5s);
        const QJsonObject command{{setting.key, wanted}};
        const auto done = [=, this, &setting, sent = watch_.announceCommand(setting.dpId)](bool ok) {
            if (ok && watch_.takeCommand(setting.dpId, command, sent))
                setting.on = wanted;
            reloadTableView();
        };
        publish(setting.dpId, command, done);
    };
    const bool isUnknown = !setting.on && isEnabled(setting.key);
    return {.title = title,
            .detail = isUnknown ? QStringLiteral("状态未知") : QString(),
            .on = setting.on.value_or(false),
            .toggled = toggled,
            .enabled = isEnabled(setting.key)};
}

// One at a time: a second tap would turn the motor back.
SCRowData JLMSettingVC::commandRow(const QString& title, int dpId, const QString& key, const QString& told)
{
    const auto done = [=, this](bool ok) {
        if (ok)
            ui::makeToast(*view(), told);
    };
    const auto command = [=, this] {
        if (!commanding_.isUnderWay())
            publish(dpId, {{key, true}}, commanding_.begin(*view()).until(done));
    };
    return {.title = title, .action = command};
}

void JLMSettingVC::reset()
{
    const auto waiting = std::make_shared<ui::ZuvoBgAlertView>();
    waiting->subTitleMessage().setText(QStringLiteral("正在恢复出厂设置，请稍候"));
    waiting->showInView(*ui::Window::key());
    publish(resetPoint, {{"reset", true}}, [waiting](bool ok) {
        waiting->closeView();
        if (ok)
            ZuvoLoadingView::showInView(*ui::Window::key(), ZuvoLoadingView::WasReset, 2);
    });
}

// The motor

// Always by HTTP, to the hub when that is heard. A failure is told to the user.
void JLMSettingVC::publish(int dpId, const QJsonObject& command, std::function<void(bool)> done)
{
    home::routeByHttp(*device(), dpId, {.data = command},
                      guard([done = std::move(done)](const Answer& answer) {
                          done(answer.ok);
                          if (!answer.ok)
                              ZuvoError::httpFailureWithInfo(answer.json);
                      }));
}

void JLMSettingVC::didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                                      const QString& command, const QString& message)
{
    // What the motor sends in place of a value only means that the value is to be read. DeviceWatch expects a
    // number for that.
    const bool isValue = platform::parseJson(command).isObject();
    watch_.didReceiveNotifyMessageAtPointPath(pointPath, type, isValue ? command : "0", message);
}

void JLMSettingVC::watchChanged()
{
    settingView().fakeNavigationBar().setNote(watch_.markText());
}

void JLMSettingVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    for (auto* setting : switches_) {
        if (setting->dpId == dpId) {
            setting->on = platform::boolOf(command[setting->key]);
            buttonEnable(setting->key);
        }
    }
    if (dpId != unboundPoint || !isUnbinding_)
        return;
    waitingForMotor_.end();
    // True only repeats the command; with false the motor says that it has done it.
    if (command.contains("unbound") && !platform::boolOf(command["unbound"])) {
        endUnbinding();
        realDelete();
    }
}

// Deleting

void JLMSettingVC::delDevice()
{
    if (!checkHubIsAtHome())
        return;
    watch_.checkOnLine();  // what is known of the motor may be a minute old
    // One that is off line can't be told. It may be broken, or unbound already.
    ask(QStringLiteral("删除设备"),
        [this] { watch_.mark() == DeviceWatch::Mark::OffLine ? realDelete() : unbind(); });
}

void JLMSettingVC::unbind()
{
    isUnbinding_ = true;
    platform::cancel(unbindingLimit_);
    watch_.announceCommand(unboundPoint);  // from now on a stored reply isn't taken for the motor's report
    publish(unboundPoint, {{"unbound", true}}, [this](bool ok) {
        if (!isUnbinding_)  // the motor was quicker, or the page has been left
            return;
        if (!ok)
            return endUnbinding();
        waitingForMotor_ = ui::Waiting(*view());
        unbindingLimit_ = platform::after(this, 15s, [this] {
            endUnbinding();
            ui::makeToast(QStringLiteral("操作超时"));
        });
    });
}

void JLMSettingVC::endUnbinding()
{
    isUnbinding_ = false;
    platform::cancel(unbindingLimit_);
    waitingForMotor_.end();
}

void JLMSettingVC::realDelete()
{
    deleteAndLeave({.asks = {event_status_2}, .hubName = device()->alias()});
}

}  // namespace devices
