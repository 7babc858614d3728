#include "cloud/user/usersdk.h"
#include "devices/base/krdevsettingvc.h"
#include "home/notices.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "support/answers.h"
#include "support/application.h"
#include "ui/kit/switch.h"
#include "ui/widgets/prompts.h"

using namespace devices;

namespace {

const QString notAtHome = "请将手机网络切换到与主机同一网络环境中";

// A family's page with every kind of row.
struct DoorSettings : KRDevSettingVC {
    explicit DoorSettings(Device door)
        : KRDevSettingVC(std::move(door), {{.dpId = 1, .cmd = {{"alarm", true}}, .message = "%1打开"}})
    {
    }
    ui::Menu rows() override
    {
        return {{modifyRow(), noticeRow()},
                {"", {slow("甲"), slow("乙")}, "两个开关各自等待"},
                {messageRow(), timerRow(), historyRow(), upgradeRow()}};
    }
    SCRowData slow(const QString& name)
    {
        return {
            .title = name, .toggled = [=, this](bool) { buttonDisable(name); }, .enabled = isEnabled(name)};
    }
    void history() override { ++opened; }
    using KRDevSettingVC::buttonEnable;
    using KRDevSettingVC::realDelete;

    int opened = 0;
};

struct DeviceSettings : ApplicationTest {
    void open(const QString& name)
    {
        openDevice(name);
        tapRight();
        settle();
    }
    DoorSettings& openDoor()
    {
        openPage(std::make_shared<DoorSettings>(device("大门门磁")));
        wait(500ms);
        return page<DoorSettings>();
    }
    ui::Switch& switchOf(int section, int row)
    {
        screen.window().layoutIfNeeded();
        const auto cell = pageView<KRDevSettingView>().tabelView().cellForRow({section, row});
        return dynamic_cast<ui::Switch&>(*cell->accessoryView());
    }
    ui::Switch& notices() { return switchOf(0, 1); }
    void tapNotices()
    {
        screen.tap(notices());
        settle();
        wait(500ms);
    }
    static QStringList hiddenRules()
    {
        QStringList descs;
        const auto token = model::ZDUserDefault::sharedDefault().userToken();
        const auto rules = foundBy<QList<cloud::Rule_With_Mode>>(
            [&](auto done) { cloud::ZuvoUserSDK::sharedUserSDK().rule_list(token, done); });
        for (const auto& rule : rules.value())
            descs += rule.desc;
        return descs.filter("anonymity_linkage:");
    }

    int deleted = 0;
    platform::Registration deletion =
        platform::observe(home::deviceDeleted, [this](const auto&) { ++deleted; });
};

}  // namespace

TEST_F(DeviceSettings, LeadsToRenamingOnlyAtHomeAndOnLine)
{
    open("客厅开关");
    auto* settings = &page();
    EXPECT_EQ(texts(), QStringList({"修改设备信息", "客厅开关设置", "删除设备"}));
    picture("device settings");
    tap("修改设备信息");
    EXPECT_EQ(pageName(), "EPEditVC");
    device("客厅开关")->setAlias("大灯");
    tapBack();
    EXPECT_TRUE(shows("大灯设置"));

    device("大灯")->online = false;
    tap("修改设备信息");
    EXPECT_TRUE(toasted("设备离线，无法操作！"));
    device("大灯")->online = true;
    goAway();
    for (const char* row : {"修改设备信息", "删除设备"}) {
        tap(row);
        EXPECT_TRUE(toasted(notAtHome));
    }
    EXPECT_FALSE(shows("确定"));
    tapBack();
    tapRight();
    EXPECT_EQ(&page(), settings);

    openPage("KRDevSettingVC", device("空气净化器"));
    EXPECT_FALSE(shows("删除设备"));
}

TEST_F(DeviceSettings, DeletesTheDeviceOnlyWhenItsHubHas)
{
    open("客厅开关");
    tap("删除设备");
    picture("device settings question");
    tap("取消");

    home.call("refuseRequests", {{"hub", hub}, {"request", "remove"}});
    tap("删除设备");
    tap("确定");
    EXPECT_TRUE(toasted("删除失败！"));
    wait(500ms);
    EXPECT_EQ(pageName(), "KRDevSettingVC");
    EXPECT_EQ(deleted, 0);
    home.call("refuseRequests", {{"hub", hub}, {"request", "remove"}, {"status", 0}});

    home.call("setHubPassword", {{"hub", hub}, {"password", "theirs"}});  // by another phone
    tap("删除设备");
    tap("确定");
    ASSERT_TRUE(sees([&] { return !all<ui::ZuvoDialog>().isEmpty(); }));
    wait(500ms);
    fill(all<ui::ZuvoDialog>()[0]->textField(), "theirs");
    tap("确定");
    EXPECT_TRUE(sees([] { return pageName() == "KRMainVC"; }));
    EXPECT_EQ(deleted, 1);
    EXPECT_TRUE(sees([&] { return shows("厨房开关") && !shows("客厅开关"); }));
}

TEST_F(DeviceSettings, MovesNoPageWhenTheDeletionEndsLate)
{
    openDoor().realDelete();
    openPage("KRModifyPwdVC");
    ASSERT_TRUE(sees([&] { return deleted == 1; }));
    wait(1s);
    EXPECT_EQ(pageName(), "KRModifyPwdVC");
}

TEST_F(DeviceSettings, SwitchesNotices)
{
    auto& page = openDoor();
    ASSERT_TRUE(notices().isOn());
    EXPECT_TRUE(page.device()->noticeOn);
    picture("device settings with all rows");

    home.call("fault", {{"path", "del_rule_list"}, {"status", 500}, {"times", 1}});
    tapNotices();
    EXPECT_EQ(toasts().size(), 1);
    EXPECT_TRUE(notices().isOn() && notices().isEnabled());
    tapNotices();
    EXPECT_FALSE(notices().isOn() || page.device()->noticeOn);
    EXPECT_EQ(hiddenRules(), QStringList());

    home.call("fault", {{"path", "rule_list"}, {"hold", true}});
    tap(notices());
    EXPECT_FALSE(notices().isOn() || notices().isEnabled());
    tap(notices());
    home.call("fault", {{"path", "rule_list"}});
    EXPECT_TRUE(sees([&] { return notices().isOn() && notices().isEnabled(); }));
    EXPECT_EQ(hiddenRules(), QStringList({"anonymity_linkage:00124b000000000b:1"}));
}

TEST_F(DeviceSettings, TakesAFailedLookNotForOff)
{
    startAtHome();
    home.call("fault", {{"path", "rule_list"}, {"status", 200}, {"body", R"({"error_code":1})"}});
    openPage("KRDevSettingVC", device("大门门磁"));
    EXPECT_EQ(toasts(), QStringList()) << "this page has no switch";
    openDoor();
    EXPECT_EQ(toasts().size(), 1);
    EXPECT_TRUE(shows("状态未知"));
    picture("device settings notice unknown");
    home.call("fault", {{"path", "rule_list"}});
    tapNotices();
    EXPECT_TRUE(notices().isOn() && !shows("状态未知"));
    EXPECT_EQ(hiddenRules().size(), 1);
}

TEST_F(DeviceSettings, LetsEachSwitchRestForItself)
{
    auto& page = openDoor();
    tap(switchOf(1, 0));
    wait(5s);
    tap(switchOf(1, 1));
    EXPECT_FALSE(switchOf(1, 0).isEnabled() || switchOf(1, 1).isEnabled() || switchOf(1, 1).isOn());
    page.buttonEnable("乙");
    EXPECT_FALSE(switchOf(1, 0).isEnabled());
    EXPECT_TRUE(switchOf(1, 1).isEnabled());
    wait(5s);
    EXPECT_TRUE(switchOf(1, 0).isEnabled());
    screen.drag({160, 350}, {160, 100});  // a low window has no room for all rows
    wait(2s);
    tap("历史记录");
    EXPECT_EQ(page.opened, 1);
}
