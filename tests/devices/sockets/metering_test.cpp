#include "devices/base/krdevsettingvc.h"
#include "devices/sockets/socketsharevc.h"
#include "devices/sockets/socketvc.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/application.h"
#include "support/timeofday.h"

using namespace devices;

namespace {

const QString kpl = "空调插座", pc = "热水器插座";

struct Metering : ApplicationTest {
    static MeteringSocketView& socket() { return pageView<MeteringSocketView>(); }
    static const auto& price() { return model::ZDUserDefault::sharedDefault().elecPrice; }
    void plugIn(const QString& name, double watts)
    {
        home.call("plugIn", {{"device", name}, {"watts", watts}});
    }
    static bool isPictured(const char* name)
    {
        return socket().socketPicture().image() == ui::Image::named(name);
    }
    bool pictured(const char* name)
    {
        return sees([=] { return isPictured(name); });
    }
    bool readsExactly(const QString& text)
    {
        return sees([&] { return texts().contains(text); });
    }
    // Lets the page ask, which it does every five seconds.
    void measure()
    {
        wait(5s);
        settle();
    }
    int measurings() { return int(home.call("commands", {{"hub", otherHub}}).toArray().size()); }
};

}  // namespace

TEST_F(Metering, TheKplSocketIsAskedForItsReadingsWhileItIsSeen)
{
    const auto isLoaded = [] { return isPictured("K【凯普乐插座】图示在线负载"); };
    plugIn(kpl, 858);
    home.call("fault", {{"path", "/device/get_status"}, {"delay", 200}});  // longer than the socket needs
    openDevice(kpl);
    EXPECT_TRUE(until(isLoaded)) << "at once";
    home.call("fault", {{"path", "/device/get_status"}});
    for (const auto* text :
         {"历史电能\n682.", "当前电流\n3900.00mA", "当前电压\n220.00V", "实时功率\n858.00W"})
        EXPECT_TRUE(shows(text)) << text;
    plugIn(kpl, 110);
    measure();
    EXPECT_TRUE(reads("当前电流\n500.00mA"));
    EXPECT_TRUE(isLoaded());
    picture("socket kpl loaded");

    change(kpl, 1, {{"Relay_Switch", false}});
    EXPECT_TRUE(until([&] { return shows("实时功率\n0.00W"); })) << "at once, also by hand";
    change(kpl, 1, {{"Relay_Switch", true}});
    EXPECT_TRUE(until([&] { return isLoaded() && shows("实时功率\n110.00W"); }));
    change(kpl, 1, {{"Relay_Switch", true}});
    EXPECT_TRUE(becomes(kpl, 1, {{"Relay_Switch", true}}));
    EXPECT_TRUE(isLoaded()) << "it is told again that it is on";
    tap(socket().switchBtn());
    EXPECT_TRUE(becomes(kpl, 1, {{"Relay_Switch", false}}));
    EXPECT_TRUE(pictured("K【凯普乐插座】图示在线关闭"));
    EXPECT_TRUE(until([&] { return shows("实时功率\n0.00W"); })) << "at once";
    picture("socket kpl off");
    plugIn(kpl, 0);
    tap(socket().switchBtn());
    measure();
    EXPECT_TRUE(pictured("K【凯普乐插座】图示在线未负载"));
    picture("socket kpl idle");

    tapRight();
    settle();
    measurings();
    change(kpl, 1, {{"Relay_Switch", false}});
    EXPECT_TRUE(becomes(kpl, 1, {{"Relay_Switch", false}}));
    measure();
    EXPECT_EQ(measurings(), 0);
    tapBack();
    measure();
    EXPECT_EQ(measurings(), 2) << "at once, and after five seconds";

    home.call("spoilCommands", {{"hub", otherHub}, {"refuse", 403}});
    platform::notify(platform::phonenotice::didEnterBackground);
    measure();
    EXPECT_EQ(measurings(), 0);
    platform::notify(platform::phonenotice::willEnterForeground);
    measure();
    EXPECT_EQ(measurings(), 1);
    EXPECT_EQ(toasts(), QStringList());

    // A failure is told once for each time that the page comes into view.
    for (int visit = 0; visit < 2; ++visit) {
        tapRight();
        tapBack();
        measure();
        EXPECT_EQ(measurings(), 2);
        EXPECT_EQ(toasts().size(), 1);
    }

    tapBack();
    setOnline(kpl, false);
    openDevice(kpl);
    measure();
    EXPECT_EQ(toasts(), QStringList()) << "the picture says that it is off line";
}

TEST_F(Metering, ThePcSocketReportsByItselfAndWarnsOfLeakage)
{
    plugIn(pc, 100.1);
    openDevice(pc);
    EXPECT_TRUE(pictured("墙面插座5"));
    picture("socket pc off");
    EXPECT_TRUE(shows("实时功率\n--W"));
    home.call("spoilCommands", {{"hub", otherHub}, {"refuse", 403}});
    tap(socket().switchBtn());
    EXPECT_TRUE(toasted("操作失败"));
    EXPECT_FALSE(socket().switchBtn().isSelected());

    home.call("spoilCommands", {{"hub", otherHub}});
    tap(socket().switchBtn());
    for (const auto* text : {"当前电压\n220.0V", "当前电流\n455.00mA", "实时功率\n100.10W"})
        EXPECT_TRUE(reads(text)) << text;
    settle();
    EXPECT_TRUE(pictured("墙面插座3"));
    picture("socket pc loaded");

    change(pc, 5, {{"leakage", 500}});
    EXPECT_TRUE(reads("漏电电流：5.00"));
    EXPECT_TRUE(pictured("墙面插座4"));
    picture("socket pc leaking");
    change(pc, 5, {{"leakage", 499}});
    EXPECT_TRUE(pictured("墙面插座3"));
    EXPECT_FALSE(shows("漏电"));

    // Switched off, it warns only with the next reading of another kind.
    tap(socket().switchBtn());
    EXPECT_TRUE(reads("当前电流\n0.00mA"));
    change(pc, 5, {{"leakage", 600}});
    change(pc, 1, {{"voltage", 2210}});
    EXPECT_TRUE(reads("221.0V"));
    EXPECT_FALSE(shows("漏电"));
    change(pc, 2, {{"current", 0}});
    EXPECT_TRUE(reads("漏电电流：6.00"));
    tapBack();
    openDevice(pc);
    EXPECT_TRUE(shows("漏电电流：6.00")) << "in whatever order its values have come";
    change(pc, 5, {{"leakage", 700}});
    EXPECT_TRUE(reads("漏电电流：7.00"));
    EXPECT_TRUE(pictured("墙面插座4")) << "it goes on leaking";

    setOnline(pc, false);
    wait(60s);
    EXPECT_TRUE(reads("离线"));
    EXPECT_TRUE(shows("当前电压\n--V") && !shows("OFF"));
    EXPECT_TRUE(shows("漏电电流：7.00")) << "nobody has told its end";
    picture("socket pc off line, leaking");
    setOnline(pc, true);
    change(pc, 5, {{"leakage", 0}});
    EXPECT_TRUE(until([&] { return shows("OFF"); })) << "long before the next minute";
    EXPECT_TRUE(reads("221.0V"));
    EXPECT_FALSE(shows("漏电"));

    setOnline(pc, false);
    wait(60s);
    EXPECT_TRUE(until([&] { return pictured("墙面插座1"); }));
    EXPECT_FALSE(shows("离线") || shows("漏电")) << "the picture says it";
    picture("socket pc off line");
    tapBack();
    openDevice(pc);
    EXPECT_FALSE(shows("漏电"));
}

TEST_F(Metering, ALateAnswerDoesNotUndoALaterReport)
{
    openDevice(pc);
    home.call("spoilCommands", {{"hub", otherHub}, {"hold", true}});
    tap(socket().switchBtn());
    EXPECT_TRUE(sees([] { return socket().switchBtn().isSelected(); }));
    change(pc, 3, {{"switch", false}});
    EXPECT_TRUE(sees([] { return !socket().switchBtn().isSelected(); }));
    home.call("fault", {{"path", "/datapoint/get_last"}, {"status", 500}});
    timesAsked("get_last");
    home.call("spoilCommands", {{"hub", otherHub}});
    EXPECT_TRUE(until([&] { return timesAsked("get_last") > 0; })) << "it was answered";
    settle();
    EXPECT_FALSE(socket().switchBtn().isSelected());
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(Metering, CountsFromItsOwnLastReset)
{
    home.call("addHubs", {{"hubs", 1}, {"endPointsEach", 15}});
    const QString another = "设备15";  // of the same brand: that hub's devices are one of each type
    platform::preferences().set("pcResetElectric", 8730);  // an older version's, for all of the brand
    platform::preferences().set("resetElectric", 60000);   // and for the other one
    openDevice(pc);
    EXPECT_TRUE(readsExactly("1.00kWh"));
    platform::preferences().reload();  // as after a sudden end
    change(pc, 4, {{"electricity", 8974}});
    EXPECT_TRUE(readsExactly("24.40kWh"));
    tap(socket().restBtn());
    EXPECT_TRUE(readsExactly("0.00kWh"));
    platform::preferences().reload();
    change(pc, 4, {{"electricity", 8980}});
    restart();
    ASSERT_EQ(device(another)->epType, device(pc)->epType);
    openDevice(another);
    EXPECT_TRUE(readsExactly("0.00kWh"));  // the first reading is the baseline
    change(another, 4, {{"electricity", 8750}});
    EXPECT_TRUE(readsExactly("1.00kWh"));
    tap(socket().restBtn());
    openDevice(pc);
    EXPECT_TRUE(readsExactly("0.60kWh"));
    change(pc, 4, {{"electricity", 1234}});
    EXPECT_TRUE(reads("历史电能\n123.40kWh"));
    EXPECT_TRUE(readsExactly("0.00kWh"));
    openDevice(kpl);
    EXPECT_TRUE(readsExactly("82.50kWh"));

    // The version before this one kept those of both brands together.
    const auto together = QJsonObject{{device(pc)->epId(), 1000}, {device(kpl)->epId(), 60000}};
    platform::preferences().set("resetElectric", QString::fromUtf8(platform::writeJson(together)));
    platform::preferences().set("pcResetElectric", 1200);  // from still earlier
    openDevice(pc);
    EXPECT_TRUE(readsExactly("23.40kWh"));
    tap(socket().restBtn());
    openDevice(kpl);
    EXPECT_TRUE(readsExactly("82.50kWh"));
    openDevice(pc);
    EXPECT_TRUE(readsExactly("0.00kWh"));

    // A reset holds also if no reading had come yet.
    setOnline(pc, false);
    openDevice(pc);
    tap(socket().restBtn());
    setOnline(pc, true);
    change(pc, 4, {{"electricity", 1240}});
    EXPECT_TRUE(reads("历史电能\n124.00kWh"));
    EXPECT_TRUE(readsExactly("0.00kWh"));
}

TEST_F(Metering, OnePriceServesBothBrandsAndIsStoredAsTyped)
{
    openDevice(kpl);
    tapRight();
    EXPECT_TRUE(shows("0.538元/度") && !shows("删除设备"));
    EXPECT_EQ(price()(), "0.538");
    for (const auto& [typed, button, stored] :
         {std::tuple{"", "确定", "0.538"}, {"9", "取消", "0.538"}, {"0,6", "确定", "0,6"}}) {
        tap("设定所在地电价");
        screen.type(typed);
        picture("socket price");
        tap(button);
        EXPECT_EQ(price()(), stored);
    }
    EXPECT_TRUE(shows("0,6元/度"));
    platform::preferences().reload();  // as after a sudden end
    tapBack();
    tapBack();
    openDevice(pc);
    tapRight();
    EXPECT_TRUE(shows("0,6元/度") && shows("删除设备"));
    picture("socket settings");
}

TEST_F(Metering, TheBillTellsWhatWasUsedInEachPeriod)
{
    setTime(home, "2016-05-03T00:00");
    plugIn(kpl, 1150);
    passTime(home, 3h);
    openDevice(kpl);
    tap(socket().shareBtn());
    EXPECT_TRUE(reads("3.45kWh") && shows("1.86元") && shows("当日节省费用"));
    EXPECT_TRUE(shows("--吨") && shows("--kg") && shows("--%")) << "nothing works out what was saved";
    picture("socket bill");

    double before = 3.45;
    for (const auto& [button, title] : {std::pair{"周", "本周累计电量"}, {"月", "本月累计电量"}}) {
        tap(button);
        settle();
        const auto all = texts();
        const double kWh = all.value(all.indexOf(title) + 1).remove("kWh").toDouble();
        EXPECT_GT(kWh, before + 5);  // each is a day longer
        before = kWh;
    }
    screen.drag({160, 500}, {160, 200});
    wait(2s);
    picture("socket bill month");

    // The month's answer comes when the day is chosen again.
    home.call("fault", {{"path", "/list_data"}, {"hold", true}});
    timesAsked("/list_data");
    tap("月");
    tap("日");
    EXPECT_TRUE(shows("3.45kWh") && shows("当日节约费用"));
    home.call("fault", {{"path", "/list_data"}});
    settle();
    EXPECT_TRUE(shows("3.45kWh"));
    EXPECT_EQ(timesAsked("/list_data"), 3);

    price().set("0,6");
    tap("日");
    EXPECT_TRUE(reads("0.00元"));
    change(kpl, 2, {{"hps", 5}});  // the counter went back
    tap("日");
    EXPECT_TRUE(sees([&] { return texts().count("--kWh") == 2; }));
}

TEST_F(Metering, TheBillKeepsItsFiguresWhenNothingCanBeRead)
{
    setTime(home, "2016-05-03T00:00");
    plugIn(pc, 1000);
    change(pc, 3, {{"switch", true}});
    passTime(home, 2h);
    openDevice(pc);
    tap(socket().shareBtn());
    EXPECT_TRUE(reads("2.00kWh") && shows("1.08元"));
    const std::pair<const char*, bool> replies[] = {{R"({"data_list": []})", false},
                                                    {"{}", false},
                                                    {R"({"data_list": [{"data": "{"}]})", true},
                                                    {R"({"error_code": 1})", true}};
    for (const auto& [body, isFailure] : replies) {
        home.call("fault", {{"path", "/list_data"}, {"status", 200}, {"body", body}});
        tap("日");
        settle();
        EXPECT_TRUE(shows("2.00kWh")) << body;
        EXPECT_EQ(toasts().contains("获取用电统计失败"), isFailure) << body;
        EXPECT_EQ(shows("加载失败，点击重试"), isFailure) << body;
    }
    wait(3s);
    picture("socket bill unread");
}

TEST_F(Metering, TheBillOfADayEndsAtMidnight)
{
    setTime(home, "2016-05-03T00:00");
    plugIn(kpl, 1150);
    passTime(home, 20h);
    openDevice(kpl);
    tap(socket().shareBtn());
    EXPECT_TRUE(reads("23.00kWh"));
    passTime(home, 4h + 30min);
    EXPECT_TRUE(reads("0.00kWh"));
    passTime(home, 2h + 30min);
    wait(30s);
    settle();
    EXPECT_TRUE(shows("0.00kWh")) << "the hour's record may come a moment late";
    passTime(home, 1min);
    wait(30s);
    EXPECT_TRUE(reads("3.45kWh"));

    setReachability(platform::Reachability::None);
    passTime(home, 24h);
    EXPECT_TRUE(sees([&] { return texts().count("--kWh") == 2; })) << "nothing can be read";
    home.setGate("https", {.refuse = true});
    tap("日");
    settle();
    EXPECT_EQ(texts().count("--kWh"), 2) << "what was read at this hour of another day isn't today's";
    home.setGate("https");
    picture("socket bill unknown");
    setReachability(platform::Reachability::WiFi);
    EXPECT_TRUE(reads("3.45kWh"));
}

TEST_F(Metering, TheBillOfADayMayComeWhenThePhoneHasSleptSince)
{
    setTime(home, "2016-05-03T00:10");
    plugIn(kpl, 1150);
    openDevice(kpl);
    for (const auto awake : {0s, 1s}) {  // by then the page has noticed the new day
        passTime(home, 20h);
        home.call("fault", {{"path", "/list_data"}, {"hold", true}});
        timesAsked("/list_data");
        tap(socket().shareBtn());
        EXPECT_TRUE(sees([&] { return timesAsked("/list_data") == 1; }));
        platform::notify(platform::phonenotice::didEnterBackground);
        passTime(home, 4h);
        wait(awake);
        home.call("fault", {{"path", "/list_data"}});
        settle();
        EXPECT_EQ(texts().count("--kWh"), 2) << awake.count();
        platform::notify(platform::phonenotice::willEnterForeground);
        settle();
        EXPECT_TRUE(reads("0.00kWh")) << awake.count();
        tapBack();
    }
}

TEST(SocketBill, PeriodsBeginAtMidnight)
{
    using enum SocketShareVC::Period;
    const std::tuple<SocketShareVC::Period, QString, int> cases[] = {
        {Day, "03T23:59:59", 3},  {Week, "08T10:00:00", 2},  {Week, "02T08:05:00", 2},
        {Week, "04T20:00:00", 2}, {Month, "01T09:41:07", 1}, {Month, "15T09:41:07", 1}};
    for (const auto& [period, now, day] : cases) {
        const auto moment = QDateTime::fromString("2016-05-" + now, Qt::ISODate);
        EXPECT_EQ(SocketShareVC::startOf(period, moment), QDate(2016, 5, day).startOfDay());
    }
}
