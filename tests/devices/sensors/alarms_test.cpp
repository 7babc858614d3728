#include "devices/sensors/gasalarmvc.h"
#include "devices/sensors/gatemagnetismvc.h"
#include "devices/sensors/kpliralertvc.h"
#include "devices/sensors/thinfraredvc.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "sensortest.h"
#include "support/timeofday.h"
#include "ui/kit/activity.h"
#include "ui/pages/jjnavigationcontroller.h"

using namespace devices;

namespace {

const QString door = "大门门磁", gas = "厨房燃气", motion = "走廊感应器";

using Door = SensorTest;
using Alarm = SensorTest;
struct Motion : SensorTest {
    void neverTellsItsDelay()
    {
        home.call("fault", {{"path", "/datapoint/get_last"},
                            {"device", motion},
                            {"point", 4},
                            {"status", 200},
                            {"body", R"({"error_code": 7, "error": "没有数据"})"}});
    }
};

}  // namespace

TEST_F(Door, OpensAsTheDoorDoes)
{
    openDevice(door);
    auto& view = pageView<GateMagnetismView>();
    picture("door shut");
    expectPush(door, 1, {{"alarm", true}}, "大门门磁打开");
    EXPECT_TRUE(sees([&] { return view.gm_door_right().frame().x() == 196; }));
    picture("door open");

    tap("最近消息");
    EXPECT_EQ(pageName(), "GMMessageVC");
    change(door, 1, {{"alarm", false}});
    EXPECT_TRUE(sees([&] { return !view.open(); }));  // while it is covered
    settle();
    picture("door messages");
    tapBack();
    EXPECT_EQ(view.gm_door_right().frame().x(), 41);

    setOnline(door, false);
    wait(60s);
    EXPECT_TRUE(reads("离线"));
    picture("door off line");
    setOnline(door, true);
    change(door, 1, {{"alarm", true}});
    EXPECT_TRUE(until([&] { return view.open() && !shows("离线"); }));
}

TEST_F(Door, IsNotShutOnTheWordOfAnOldReply)
{
    openDevice(door);
    EXPECT_FALSE(shows("未知"));
    tapBack();
    cut("/datapoint/get_last");
    stack().push(std::make_shared<GateMagnetismVC>(device(door)), false);
    EXPECT_TRUE(shows("未知"));
    tapBack();
    openDevice(door);
    EXPECT_TRUE(shows("未知"));
    picture("door unread");
    change(door, 1, {{"alarm", false}});
    EXPECT_TRUE(until([&] { return !shows("未知"); }));
}

TEST_F(Door, SwitchesOneRuleFromItsPageAndItsSettings)
{
    openDevice(door);
    auto& half = pageView<GateMagnetismView>().segment().noticeHalf();
    EXPECT_TRUE(shows("已开启"));
    tapRight();
    EXPECT_TRUE(noticeSwitch().isOn());
    EXPECT_TRUE(shows("版本号：未知"));
    picture("door settings");
    tap("历史记录");
    EXPECT_EQ(page<GMMessageVC>().dpArray(), QList{1});
    tapBack();
    tapBack();
    settle();

    home.call("fault", {{"path", "/rule_list"}, {"hold", true}});
    tap(half);
    EXPECT_TRUE(all<ui::ActivitySign>().isEmpty());
    wait(300ms);
    ASSERT_EQ(all<ui::ActivitySign>().size(), 1);
    EXPECT_TRUE(all<ui::ActivitySign>()[0]->isInside(pageView<GateMagnetismView>().segment().bell()));
    picture("busy door");
    mend("/rule_list");
    settle();
    EXPECT_TRUE(all<ui::ActivitySign>().isEmpty());
    EXPECT_TRUE(shows("已关闭"));
    expectNoPush(door, 1, {{"alarm", true}});
    expectNoPush(door, 1, {{"alarm", false}});
    refuse("/build_rule");
    tapAndSettle(half);
    EXPECT_TRUE(toasted("开启消息通知失败"));
    EXPECT_TRUE(shows("已关闭"));

    tapRight();
    EXPECT_FALSE(noticeSwitch().isOn());
    tapAndSettle(noticeSwitch());
    refuse("/rule_list");
    tapBack();
    EXPECT_TRUE(toasted("获取消息通知状态失败"));
    EXPECT_FALSE(shows("已关闭"));
    picture("door unknown");
    tapAndSettle(half);  // only reads
    EXPECT_TRUE(shows("已开启"));
    expectPush(door, 1, {{"alarm", true}}, "大门门磁打开");
}

TEST_F(Alarm, ShowsItsStateAndHistory)
{
    const QString smoke = "烟雾报警";
    startAtHome();
    timesAsked("");
    openDevice(smoke);
    EXPECT_EQ(timesAsked("/datapoint/list_data"), 1);
    auto& view = pageView<KPLIRView>();
    EXPECT_TRUE(view.security().isSecurity());
    EXPECT_FALSE(view.historyBoard().msghistory().isEmpty());
    picture("alarm safe");

    const auto before = view.historyBoard().msghistory().size();
    change(smoke, 3, {{"Alarm", true}});
    EXPECT_TRUE(sees([&] { return view.historyBoard().msghistory().size() == before + 1; }));
    change(smoke, 3, {{"Tamp", true}});  // not its key
    change(smoke, 1, {{"LowValtage", true}});
    EXPECT_TRUE(reads("低电量"));
    EXPECT_FALSE(view.security().isSecurity());
    EXPECT_FALSE(shows("被拆动"));
    change(smoke, 4, {{"Tamp", true}});
    EXPECT_TRUE(reads("被拆动"));
    picture("alarm ringing");
    change(smoke, 1, {{"LowValtage", false}});
    change(smoke, 3, {{"Alarm", false}});
    EXPECT_TRUE(sees([&] { return view.security().isSecurity() && !shows("低电量"); }));

    tapBack();
    openDevice("燃气报警");
    EXPECT_EQ(pageView<KPLIRView>().security().caption().text(), "离线");
    picture("alarm off line");
    setOnline("燃气报警", true);
    change("燃气报警", 3, {{"Alarm", true}});
    EXPECT_TRUE(until([&] { return pageView<KPLIRView>().security().caption().text() == "报警"; }));
}

TEST_F(Alarm, IsNotSafeOnTheWordOfAnOldReply)
{
    const auto word = [&] { return all<AlarmSign>().at(0)->caption().text(); };
    for (const auto& name : {QString("烟雾报警"), gas, motion}) {
        openDevice(name);
        EXPECT_EQ(word(), "安全");
        tapBack();
        cut("/datapoint/get_last");
        openDevice(name);
        EXPECT_EQ(word(), "未知");
        picture("alarm unknown " + name);
        cut("/datapoint/get_last", false);
        wait(5s);
        EXPECT_TRUE(sees([&] { return word() == "安全"; }));
        tapBack();
    }
}

TEST_F(Alarm, RingsUntilItIsHeardToHaveEnded)
{
    struct Sensor {
        QString name;
        int dpId;
        QJsonObject alarm, end;
    };
    const auto word = [&] { return all<AlarmSign>().at(0)->caption().text(); };
    for (const auto& [name, dpId, alarm, end] : {Sensor{"烟雾报警", 3, {{"Alarm", true}}, {{"Alarm", false}}},
                                                 {gas, 4, {{"alarm", false}}, {{"alarm", true}}},
                                                 {motion, 5, {{"iralarm", false}}, {{"iralarm", true}}}}) {
        SCOPED_TRACE(name.toStdString());
        openDevice(name);
        EXPECT_EQ(word(), "安全");
        change(name, dpId, alarm);
        EXPECT_TRUE(sees([&] { return word() == "报警"; }));

        cut("/datapoint/get_last");
        platform::notify(platform::phonenotice::didEnterBackground);
        platform::notify(platform::phonenotice::willEnterForeground);
        for (int second = 0; second < 6; ++second) {
            settle();
            wait(1s);
        }
        EXPECT_EQ(word(), "报警");
        EXPECT_TRUE(shows("状态未知"));
        picture("alarm ringing, perhaps " + name);
        cut("/datapoint/get_last", false);

        setOnline(name, false);
        wait(60s);
        EXPECT_TRUE(reads("离线"));
        EXPECT_EQ(word(), "报警");
        picture("alarm ringing, off line " + name);
        setOnline(name, true);
        change(name, dpId, end);
        EXPECT_TRUE(sees([&] { return word() == "安全"; }));
        tapBack();
    }
}

TEST_F(Alarm, ListsTwelveHoursOrSaysThatItCannot)
{
    const QString infrared = "红外报警";
    setTime(home, "2016-05-03T07:58");
    startAtHome();
    change(infrared, 3, {{"Alarm", false}});
    passTime(home, 2min);
    change(infrared, 3, {{"Alarm", true}});
    passTime(home, 12h - 1min);
    refuse("/datapoint/list_data", -1);  // the broker may be back only now, and then it is read again
    openDevice(infrared);
    picture("alarm history failed");
    toasts();
    home.call("fault",
              {{"path", "/datapoint/list_data"}, {"hold", true}, {"status", 200}, {"body", refusal}});
    screen.tapText("加载失败，重试");
    platform::notify(platform::phonenotice::willEnterForeground);  // the page reads again by itself, too
    wait(100ms);
    refuse("/datapoint/list_data", -1);
    EXPECT_TRUE(toasted("不行"));
    mend("/datapoint/list_data");
    tap("加载失败，重试");
    EXPECT_TRUE(reads("08:00:00") && shows("最近12小时"));
    EXPECT_FALSE(shows("07:58:00") || shows("安全") || shows("加载失败"));
}

TEST_F(Alarm, PushesWhatItsKindWarnsOf)
{
    startAtHome();
    setOnline("燃气报警", true);
    for (const auto& [name, push] : {std::pair<QString, QString>("红外报警", "红外警报"),
                                     {"烟雾报警", "烟雾警报"},
                                     {"燃气报警", "燃气警报"}}) {
        openDevice(name);
        EXPECT_TRUE(shows("内容推送已关闭"));
        tapRight();
        tapAndSettle(noticeSwitch());
        EXPECT_TRUE(noticeSwitch().isOn());
        picture("alarm settings");
        expectPush(name, 3, {{"Alarm", true}}, name + push);
        expectPush(name, 1, {{"LowValtage", true}}, name + "电量警报");
        expectPush(name, 4, {{"Tamp", true}}, name + "防拆警报");
        expectNoPush(name, 3, {{"Alarm", false}});
        tapAndSettle(noticeSwitch());
        expectNoPush(name, 3, {{"Alarm", true}});
        tapBack();
        tapBack();
    }
}

// Another phone has logged in during the night, and this one slept through the beginning of the alarm.
TEST_F(Alarm, IsShownToWhoHasLostHisLogin)
{
    using namespace platform::phonenotice;
    openDevice(gas);
    home.setGate("mqtt", {.hold = true});
    for (const auto* step : {willResignActive, didEnterBackground})
        platform::notify(step);
    home.call("endLogin");
    change(gas, 4, {{"alarm", false}});
    home.dropConnections("mqtt");
    home.setGate("mqtt");
    for (const auto* step : {willEnterForeground, didBecomeActive})
        platform::notify(step);
    settle();
    ASSERT_EQ(pageName(), "GasAlarmVC");
    EXPECT_TRUE(sees([] { return !pageView<GasAlarmView>().alarmIcon->isSecurity(); }));
}

TEST_F(Alarm, ShutsTheGasValveAndPushesALeak)
{
    setTime(home, "2016-05-03T07:58");
    openDevice(gas);
    auto& view = pageView<GasAlarmView>();
    EXPECT_TRUE(view.openButton->isSelected() && view.alarmIcon->isSecurity());
    EXPECT_TRUE(shows("内容推送已关闭"));
    picture("gas safe");
    tapRight();
    tapAndSettle(noticeSwitch());
    home.call("fault", {{"path", "/rule_list"}, {"hold", true}});
    tapBack();
    EXPECT_FALSE(shows("内容推送已关闭"));
    mend("/rule_list");
    expectNoPush(gas, 4, {{"alarm", true}});
    passTime(home, 1min);
    expectPush(gas, 4, {{"alarm", false}}, "厨房燃气报警");
    EXPECT_TRUE(reads("07:59:00"));
    EXPECT_TRUE(sees([&] { return !view.alarmIcon->isSecurity(); }));

    tap("关阀");
    EXPECT_TRUE(becomes(gas, 1, {{"valve", false}}));
    EXPECT_TRUE(sees([&] { return view.closeButton->isSelected() && !view.openButton->isSelected(); }));
    picture("gas alarm");
    change(gas, 4, {{"alarm", true}});
    EXPECT_TRUE(sees([&] { return view.alarmIcon->isSecurity(); }));
    refuseCommands(hub, 403);
    home.call("commands", {{"hub", hub}});
    // The second half of a slow double tap may have been for the home page's tile.
    for (const int x : {-5, 5}) {  // beside the button, and on it
        screen.tap(placeOf(*view.openButton, QPointF(x, 37)));
        wait(420ms);
    }
    tap("开阀");
    EXPECT_TRUE(toasted("请求失败"));
    EXPECT_EQ(home.call("commands", {{"hub", hub}}).toArray().size(), 1);
    EXPECT_TRUE(view.closeButton->isSelected());
    home.call("spoilCommands", {{"hub", hub}});
    tap("开阀");
    EXPECT_TRUE(becomes(gas, 1, {{"valve", true}}));
}

TEST_F(Alarm, KeepsTheNewerOfTwoHistories)
{
    setTime(home, "2016-05-03T07:58");
    openDevice(gas);
    const auto& history = *pageView<GasAlarmView>().messageView;
    timesAsked("");
    home.call("fault", {{"path", "/datapoint/list_data"}, {"hold", true}, {"times", 1}});
    change(gas, 4, {{"alarm", true}});
    EXPECT_TRUE(sees([&] { return timesAsked("/datapoint/list_data") > 0; }));
    change(gas, 4, {{"alarm", false}});
    EXPECT_TRUE(sees([&] { return history.msghistory().size() == 2; }));
    home.call("fault", {{"path", "/datapoint/list_data"}});
    settle();
    EXPECT_EQ(history.msghistory().size(), 2);
}

TEST_F(Motion, IsSetUp)
{
    openDevice(motion);
    auto& view = pageView<THInfraredView>();
    const auto knobComesTo = [&](double x) {
        return sees([&] { return view.sliderImageView->frame().x() == x; });
    };
    EXPECT_TRUE(view.powerBtn->isSelected() && view.dayBtn->isSelected() && knobComesTo(139));
    picture("motion safe");

    tap(*view.dayBtn);  // it is day already
    tap(*view.nightBtn);
    EXPECT_TRUE(becomes(motion, 1, {{"workmode", true}}));
    EXPECT_EQ(home.call("commands", {{"hub", hub}}).toArray().size(), 1);
    tap("电源开关");
    EXPECT_TRUE(becomes(motion, 2, {{"power", false}}));
    EXPECT_TRUE(sees([&] { return !view.powerBtn->isSelected() && !view.dayBtn->isSelected(); }));

    for (size_t i = 0;
         const auto& [value, x] : {std::pair(0, 25), {7, 83}, {15, 139}, {23, 195}, {31, 251}}) {
        tap(*view.levels.choices[i++].button);
        EXPECT_TRUE(becomes(motion, 3, {{"sensitivity", value}}));
        EXPECT_TRUE(knobComesTo(x));
    }
    for (const auto& [value, x] : {std::pair(6, 25), {30, 195}, {14, 83}}) {
        change(motion, 3, {{"sensitivity", value}});
        EXPECT_TRUE(knobComesTo(x));
    }
    change(motion, 3, {{"sensitivity", 40}});
    change(motion, 5, {{"iralarm", false}});
    EXPECT_TRUE(sees([&] { return !view.stateIcon->isSecurity(); }));
    EXPECT_TRUE(knobComesTo(83));

    EXPECT_TRUE(shows("00:05"));
    tap("延时计时器");
    const auto nextHour = placeOf(*view.picker, {80, 85});
    screen.tap(nextHour);
    EXPECT_TRUE(becomes(motion, 4, {{"delaytime", 3900}}));
    EXPECT_TRUE(shows("01:05") && !view.picker->isHidden());
    picture("motion alarm");
    refuseCommands(hub, 403);
    screen.tap(nextHour);
    EXPECT_TRUE(toasted("请求失败") && reads("01:05"));
    screen.tap(QPointF(160, 120));
    EXPECT_TRUE(view.picker->isHidden());
}

TEST_F(Motion, RaisesNoMarkWhenItNeverToldItsDelay)
{
    neverTellsItsDelay();
    openDevice(motion);
    wait(5s);
    EXPECT_FALSE(shows("状态未知"));
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(Motion, ReadsItsDelayAgainWithTheRest)
{
    cut("/datapoint/get_last");
    openDevice(motion);
    wait(4s);
    EXPECT_TRUE(shows("状态未知") && shows("00:00"));
    tap("延时计时器");
    cut("/datapoint/get_last", false);
    EXPECT_TRUE(reads("00:05"));
    screen.tap(placeOf(*pageView<THInfraredView>().picker, {80, 85}));  // the next hour
    EXPECT_TRUE(becomes(motion, 4, {{"delaytime", 3900}}));
}

TEST_F(Motion, KeepsItsWheelsAheadOfLateReports)
{
    struct Case {
        bool hasToldItsDelay;
        QStringList chosen;  // by two turns of the hours
        int seconds;
    };
    for (const auto& turns : {Case{true, {"01:05", "02:05"}, 7500}, Case{false, {"01:00", "02:00"}, 7200}}) {
        if (!turns.hasToldItsDelay)
            neverTellsItsDelay();
        auto& page = openDevice<THInfraredVC>(motion);
        tap("延时计时器");
        home.setGate("mqtt", {.hold = true});
        for (const auto& chosen : turns.chosen) {
            screen.tap(placeOf(*pageView<THInfraredView>().picker, {80, 85}));  // the next hour
            EXPECT_TRUE(reads(chosen));
        }
        EXPECT_TRUE(until([&] { return valueOf(motion, 4)["delaytime"] == turns.seconds; }));
        wait(500ms);
        page.didReceiveNotifyMessageAtPointPath("hub/" + page.device()->epId() + "/4", 0,
                                                QString(R"({"delaytime": %1})").arg(turns.seconds - 3600),
                                                {});  // that of the first
        wait(1s);
        EXPECT_TRUE(shows(turns.chosen[1]));
        home.setGate("mqtt");
        EXPECT_TRUE(becomes(motion, 4, {{"delaytime", turns.seconds}}));  // the next page mustn't hear that
        tapBack();
    }
}

TEST_F(Motion, TakesTheLitModeAfterAnotherThatIsUnderWay)
{
    openDevice(motion);
    home.call("commands", {{"hub", hub}});
    home.call("spoilCommands", {{"hub", hub}, {"lose", 1}});
    screen.tap(*pageView<THInfraredView>().nightBtn);
    screen.tap(*pageView<THInfraredView>().dayBtn);
    wait(500ms);
    int heard = 0;
    EXPECT_TRUE(
        until([&] { return (heard += home.call("commands", {{"hub", hub}}).toArray().size()) == 2; }));
}

TEST_F(Motion, TakesTheLitModeWhileNobodyKnowsWhetherItHolds)
{
    openDevice(motion);
    for (const char* line : {"https", "mqtt"})
        home.setGate(line, simulator::Faults{.refuse = true});
    change(motion, 1, {{"workmode", true}});
    EXPECT_TRUE(reads("状态未知"));
    tap(*pageView<THInfraredView>().dayBtn);
    EXPECT_TRUE(becomes(motion, 1, {{"workmode", false}}));
}
