#include "devices/sensors/hotshakerview.h"
#include "devices/sockets/socketview.h"
#include "home/datacache.h"
#include "linkage/noticeswitch.h"
#include "model/userdefault.h"
#include "morning.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/timeofday.h"
#include "ui/kit/switch.h"
#include "ui/kit/tablecell.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace {

// By another phone.
void switchNoticesOff(const std::shared_ptr<const home::EPDevice>& device)
{
    linkage::NoticeSwitch notices(device, {});
    bool isOff = false;
    notices.turn(false, [&](bool ok) { isOff = ok; });
    EXPECT_TRUE(testing_support::until([&] { return isOff; }));
}

}  // namespace

TEST_P(Morning, ListsHubsAsTheyAreNow)
{
    openPage("MyZuvoVC");
    tap("二楼主机");
    screen.drag({160, 400}, {160, 350}, 2s);
    sleep({.change = [this] { home.call("setOnline", {{"accessId", otherHubAccessId}, {"online", false}}); },
           .isSeen = [this] { return shows("离线"); },
           .reading = "/gw/search_gw"});
}

TEST_P(Morning, ListsTheFirmwareAsItIsNow)
{
    goAway();
    openPage("KRDeviceUpdateVC");
    sleep(
        {.change = [this] { home.call("leaveEndPoint", {{"hub", hub}, {"id", device("厨房开关")->epId()}}); },
         .isSeen = [this] { return !shows("厨房开关") && !shows("加载失败"); },
         .reading = "/device/list_ep"});
}

TEST_P(Morning, ListsTheAlarmsOfTheNight)
{
    openDevice("烟雾报警");
    sleep(
        {.change =
             [this] { change("烟雾报警", 3, {{"Alarm", true}}), change("烟雾报警", 3, {{"Alarm", false}}); },
         .isSeen = [this, before = texts().count("报警")] { return texts().count("报警") > before; },
         .reading = "/datapoint/list_data"});
}

TEST_P(Morning, ListsTheMessagesOfTheNight)
{
    openDevice("大门门磁");
    tap("最近消息");
    settle();
    const auto count = [this] { return all<ui::TableViewCell>().size(); };
    sleep({.change = [this] { change("大门门磁", 1, {{"alarm", true}}); },
           .isSeen = [count, before = count()] { return count() > before; },
           .reading = "/datapoint/list_data"});
}

TEST_P(Morning, BillsTheNewDay)
{
    setTime(home, "2016-05-03T00:00");
    home.call("plugIn", {{"device", "空调插座"}, {"watts", 1150}});
    passTime(home, 20h);
    openDevice("空调插座");
    tap(pageView<devices::MeteringSocketView>().shareBtn());
    EXPECT_TRUE(reads("23.00kWh"));
    sleep({.change = [this] { passTime(home, 7h); },
           .isSeen = [this] { return shows("3.45kWh"); },
           .reading = "/datapoint/list_data"});
}

TEST_P(Morning, ShowsWhetherADoorPushes)
{
    openDevice("大门门磁");
    sleep({.change = [this] { switchNoticesOff(device("大门门磁")); },
           .isSeen = [this] { return shows("已关闭"); },
           .reading = "/rule_list"});
}

TEST_P(Morning, ShowsWhetherAShakerIsArmed)
{
    openDevice("多联感应器");
    tap(all<devices::HotShakerView>().at(0)->switcher());
    settle();
    sleep({.change = [this] { switchNoticesOff(device("多联感应器")); },
           .isSeen = [this] { return shows("休眠中"); },
           .reading = "/rule_list"});
}

TEST_P(Morning, ShowsInTheSettingsWhatIsPushed)
{
    model::ZDUserDefault::sharedDefault().guidStr.set(true, "pellik_show");
    for (const auto& [name, title] : {std::pair<QString, QString>("大门门磁", "内容推送"),
                                      {"厨房燃气", "内容推送"},
                                      {"敲敲", "低电量报警"}}) {
        SCOPED_TRACE(name.toStdString());
        openDevice(name);
        tapRight();
        wait(1s);
        settle();
        const auto knob = [this, title = title]() -> const ui::Switch& {
            const auto* row = screen.find(title)->superview();
            while (!dynamic_cast<const ui::TableViewCell*>(row))
                row = row->superview();
            const auto knobs = all<ui::Switch>();
            return **std::ranges::find_if(knobs, [=](const auto* knob) { return knob->isInside(*row); });
        };
        if (!knob().isOn())
            tap(knob());
        settle();
        sleep({.change = [&, name = name] { switchNoticesOff(device(name)); },
               .isSeen = [=, this] { return !knob().isOn() && !shows("状态未知"); },
               .reading = "/rule_list"});
    }
}

// Neither do pages that ask by themselves, such as a socket's for its readings.
TEST_F(ApplicationTest, ASleepingPhoneAsksForNothing)
{
    startAway();
    for (const auto& device : home::Devices(home::KRDataCache::sharedInstance().endpoint_all())) {
        SCOPED_TRACE(device->alias().toStdString());
        openDevice(device->alias());
        platform::notify(platform::phonenotice::didEnterBackground);
        settle();
        home.call("requests");
        wait(1min);
        settle();
        EXPECT_TRUE(home.call("requests").toArray().isEmpty());
        platform::notify(platform::phonenotice::willEnterForeground);
        stack().popToMain(false);
    }
}

// Who reads quietly says nothing of other failures.
TEST_F(ApplicationTest, ALoginThatHasEndedOvernightIsToldOnce)
{
    for (const QString name :
         {"KRMainVC", "MyZuvoVC", "KRModeListVC", "SLLinkageListVC", "MyOrderListVC", "空调插座"}) {
        SCOPED_TRACE(name.toStdString());
        startAtHome();
        if (name == "空调插座")
            openDevice(name);
        else if (name != pageName())
            openPage(name);
        platform::notify(platform::phonenotice::didEnterBackground);
        home.call("endLogin");
        toasts();
        platform::notify(platform::phonenotice::willEnterForeground);
        EXPECT_TRUE(sees([] { return pageName() == "KRLoginVC"; }));
        settle();
        const auto told = toasts();
        EXPECT_TRUE(told.size() == 1 && told[0].startsWith("账号在别处登录")) << told.join('|').toStdString();
        restart();
    }
}
