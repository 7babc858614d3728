#include "account/sharesheets.h"
#include "devices/air/aircleanerdialog.h"
#include "devices/air/aircleanersharevc.h"
#include "devices/air/aircleanertimevc.h"
#include "devices/air/aircleanervc.h"
#include "linkage/rulemodemanager.h"
#include "model/userdefault.h"
#include "platform/phone.h"
#include "platform/preferences.h"
#include "platform/settings.h"
#include "support/application.h"
#include "support/timeofday.h"
#include "ui/kit/activity.h"
#include "ui/kit/plot.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/cells.h"

#include <QScopeGuard>

using namespace devices::air;
using namespace linkage;

namespace {

const QString name = "空气净化器";
using Row = ui::AirCleanerTimeTableViewCell;

struct Cleaner : ApplicationTest {
    Cleaner() { setTime(home, "2016-05-03T07:58"); }  // a Tuesday

    static AirCleanerView& panel() { return pageView<AirCleanerView>(); }
    static QList<int> enabled()
    {
        QList<int> points;
        for (const auto point : {Power, Mode, FanSpeed, Anion, UvLamp}) {
            if (panel().button(point).isEnabled())
                points += point;
        }
        return points;
    }
    static bool hasPicture(CleanerPoint point, const QString& number)
    {
        return panel().button(point).imageView().image() == cleanerPicture("按钮" + number);
    }
    bool gets(CleanerPoint point, const QString& number)
    {
        return sees([&] { return hasPicture(point, number); });
    }
    bool gauges(CleanerGauge& gauge, const QString& figure)
    {
        return sees([&] { return gauge.numberLabel().text() == figure; });
    }
    void touch(const QString& text)
    {
        tap(text);
        settle();
        wait(500ms);
    }
    void reopen()
    {
        tapBack();
        openDevice(name);
    }
    void answer(const QString& path, const QString& body, int times = 1)
    {
        home.call("fault", {{"path", path}, {"status", 200}, {"body", body}, {"times", times}});
    }
    void refuse(const QString& path, int times = 1)
    {
        answer(path, R"({"error_code": 1, "error": "服务器忙"})", times);
    }

    QList<StoredLinkage> stored(const Match& match)
    {
        settle();
        std::optional<QList<StoredLinkage>> found;
        findLinkages(match, [&](const auto& linkages, const auto&) { found = linkages; });
        EXPECT_TRUE(until([&] { return found.has_value(); }));
        return found.value_or(QList<StoredLinkage>());
    }
    QStringList pushes()
    {
        QStringList messages;
        for (const QJsonValue alert : home.call("alerts").toArray())
            messages += alert["message"].toString();
        return messages;
    }
};

}  // namespace

TEST(CleanerState, PutsCountdownAndFilterLifeIntoWords)
{
    CleanerState state;
    const std::tuple<int, int, QString> countdowns[] = {{1, 30, "1小时30分钟"},
                                                        {1, 0, "60分钟"},
                                                        {2, 0, "2小时"},
                                                        {0, 45, "45分钟"},
                                                        {0, 0, ""},
                                                        {-1, 5, ""},
                                                        {2, -1, ""}};
    for (const auto& [hour, min, text] : countdowns) {
        state.take({{"hour", hour}, {"min", min}}, Countdown);
        EXPECT_EQ(state.timeOff, text);
    }
    // Going off ends a count-down; one that is told later is for the next time.
    state.take({{"power", true}}, Power);
    state.take({{"hour", 1}, {"min", 30}}, Countdown);
    state.take({{"power", false}}, Power);
    EXPECT_EQ(state.timeOff, "");
    state.take({{"hour", 0}, {"min", 45}}, Countdown);
    state.take({{"power", true}}, Power);
    EXPECT_EQ(state.timeOff, "45分钟");
    for (const auto& [age, life] : {std::pair{0, 100},
                                    {1420, 29},
                                    {1780, 11},
                                    {1790, 10},
                                    {1900, 5},
                                    {1980, 1},
                                    {1981, 0},
                                    {2500, 0}}) {
        state.take({{"age", age}}, FilterAge);
        EXPECT_EQ(state.agePer, life) << age;
    }
}

TEST_F(Cleaner, IsRunFromItsPanel)
{
    openDevice(name);
    for (const auto* text : {"48", "68", "滤网寿命"})
        EXPECT_TRUE(shows(text)) << text;
    EXPECT_TRUE(hasPicture(Mode, "13") && hasPicture(FanSpeed, "17") && hasPicture(UvLamp, "04") &&
                hasPicture(Anion, "22"));
    change(name, Countdown, {{"hour", 1}, {"min", 30}});
    EXPECT_TRUE(reads("设备在1小时30分钟后关闭"));
    picture("cleaner on");

    tap("模式");
    picture("cleaner modes");
    tap("睡眠");
    EXPECT_TRUE(becomes(name, Mode, {{"mode", "sleep"}}) && gets(Mode, "15"));

    tap(panel().button(FanSpeed));
    picture("cleaner speeds");
    for (const double y : {screen.window().height() - 276 + 20, 100.0}) {  // the title, then above the list
        EXPECT_TRUE(shows("5档"));
        screen.tap(QPointF(160, y));
        wait(1s);
    }
    EXPECT_TRUE(all<ZuvoAirCleanerDialog>().isEmpty());
    EXPECT_EQ(valueOf(name, FanSpeed)["fanspeed"], 2);
    tap("风速");
    tap("5档");
    EXPECT_TRUE(becomes(name, FanSpeed, {{"fanspeed", 5}}) && gets(FanSpeed, "20"));

    tap("紫外灯");
    tap("负离子");
    EXPECT_TRUE(becomes(name, UvLamp, {{"UV", true}}) && gets(UvLamp, "21"));
    EXPECT_TRUE(becomes(name, Anion, {{"anion", false}}) && gets(Anion, "05"));

    tap("电源");
    EXPECT_TRUE(becomes(name, Power, {{"power", false}}) && gets(Power, "01"));
    EXPECT_EQ(enabled(), QList<int>{Power});
    EXPECT_TRUE(hasPicture(Mode, "07") && hasPicture(FanSpeed, "035") && hasPicture(UvLamp, "04"));
    EXPECT_FALSE(shows("48") || shows("后关闭"));
    picture("cleaner off");

    // What it tells while it is off is there once it is on.
    change(name, Anion, {{"anion", true}});
    change(name, Mode, {{"other", 1}, {"mode", "turbo"}});
    change(name, Pm25, {{"PM25", 231}});
    EXPECT_TRUE(reads("231") && gets(Anion, "22") && gets(Mode, "02"));
    EXPECT_EQ(platform::preferences().text("pmStr"), "231");
}

TEST_F(Cleaner, HasNoFigureForWhatItNeverTold)
{
    for (const auto point : {Pm25, FilterAge})
        home.call(
            "fault",
            {{"path", "/get_last"}, {"device", name}, {"point", point}, {"status", 200}, {"body", "{}"}});
    openDevice(name);
    EXPECT_TRUE(gets(Power, "12"));
    EXPECT_FALSE(texts().contains("0"));
}

TEST_F(Cleaner, ItsButtonsFollowItsState)
{
    startAway();
    openDevice(name);
    home.call("fault", {{"path", "/datapoint/publish"}, {"hold", true}});
    tap(panel().button(Anion));
    EXPECT_EQ(enabled(), (QList<int>{Power, Mode, FanSpeed, UvLamp}));
    tap(panel().button(FanSpeed));
    tap("5档");
    wait(300ms);
    QList<int> busy;
    for (const auto point : {Power, Mode, FanSpeed, Anion, UvLamp}) {
        for (const auto* sign : all<ui::ActivitySign>()) {
            if (sign->isInside(panel().button(point)))
                busy += point;
        }
    }
    EXPECT_EQ(busy, (QList<int>{FanSpeed, Anion})) << "also the one that opened the dialog";
    picture("busy cleaner options");
    home.call("fault", {{"path", "/datapoint/publish"}});
    EXPECT_TRUE(sees([] { return enabled().size() == 5; }) && hasPicture(Anion, "05"));
    refuse("/datapoint/publish");
    tap(panel().button(UvLamp));
    EXPECT_TRUE(toasted("服务器忙"));
    EXPECT_TRUE(enabled().size() == 5 && hasPicture(UvLamp, "04"));

    setOnline(name, false);
    wait(60s);
    EXPECT_TRUE(reads("设备离线"));
    EXPECT_TRUE(enabled().isEmpty() && hasPicture(Power, "01-2") && !shows("48"));
    picture("cleaner off line");

    setOnline(name, true);
    change(name, Pm25, {{"PM25", 77}});
    EXPECT_TRUE(until([&] {
        screen.wait(0ms);
        return enabled().size() == 5;
    })) << "long before the next minute";
    EXPECT_TRUE(reads("77") && !shows("设备离线"));
}

TEST_F(Cleaner, TheSimulatedOneCleansAndRunsDownItsTimer)
{
    openDevice(name);
    change(name, Countdown, {{"hour", 1}, {"min", 5}});
    passTime(home, 60min);
    EXPECT_TRUE(reads("设备在5分钟后关闭"));
    EXPECT_LT(valueOf(name, Pm25)["PM25"].toInt(), 48);
    EXPECT_EQ(valueOf(name, FilterAge)["age"], 641);
    passTime(home, 5min);
    EXPECT_TRUE(gets(Power, "01"));
}

// The filter

namespace {

struct Filter : Cleaner {
    QList<StoredLinkage> alerts() { return stored(noticesOf(device(name)->epId(), {FilterAge})); }
    QList<int> alertIds()
    {
        QList<int> ids;
        for (const auto& alert : alerts())
            ids += alert.ruleId;
        return ids;
    }
    bool warnsAt(int age)
    {
        change(name, FilterAge, {{"age", age}});
        EXPECT_TRUE(gauges(panel().filterGauge(), QString::number((2000 - age) / 20)));
        return shows("更换滤网提醒");
    }
};

struct Browser : platform::PhoneLinks {
    explicit Browser(QList<QUrl>& opened) : opened(opened) {}
    bool open(const QUrl& url) override { return opened += url, true; }
    QList<QUrl>& opened;
};

}  // namespace

TEST_F(Filter, TheUserIsWarnedOnceAtEachStage)
{
    QList<QUrl> opened;
    openDevice(name);
    auto links = std::exchange(platform::phone().links, std::make_unique<Browser>(opened));
    const auto restore = qScopeGuard([&] { platform::phone().links = std::move(links); });

    EXPECT_FALSE(warnsAt(1780) || shows("建议更换滤网"));
    EXPECT_FALSE(warnsAt(1790));
    EXPECT_TRUE(shows("建议更换滤网"));
    EXPECT_EQ(pushes(), QStringList());
    EXPECT_TRUE(warnsAt(1900) && shows("滤网寿命已为5%，建议及时更换"));
    EXPECT_EQ(pushes(), QStringList{"您的空气净化器滤网寿命只剩5%，请及时更换"});
    EXPECT_TRUE(toasted("只剩5%"));
    wait(5s);
    picture("cleaner filter warning");
    tap("知道了");
    EXPECT_FALSE(warnsAt(1980) || warnsAt(1895));

    // Under another page nothing is shown, and nothing used up.
    auto& gauge = panel().filterGauge();
    tap(panel().chartBtn());
    change(name, FilterAge, {{"age", 1981}});
    EXPECT_TRUE(gauges(gauge, "0") && !shows("更换滤网提醒"));
    tapBack();
    pushes();
    change(name, FilterAge, {{"age", 2000}});
    EXPECT_TRUE(reads("滤网寿命已为0%"));
    EXPECT_EQ(pushes(), QStringList{"您的空气净化器滤网寿命已耗尽，请及时更换"});
    EXPECT_TRUE(toasted("已耗尽"));
    wait(5s);
    tap("前去购买");
    EXPECT_EQ(opened, QList<QUrl>{QUrl(platform::settingText("shop.browser"))});

    restart();
    openDevice(name);
    EXPECT_FALSE(shows("更换滤网提醒"));

    // A new filter begins anew. A cleaner that is off warns when it is switched on.
    EXPECT_FALSE(warnsAt(100));
    change(name, Power, {{"power", false}});
    change(name, FilterAge, {{"age", 1890}});
    change(name, Pm25, {{"PM25", 60}});
    EXPECT_TRUE(sees([] { return platform::preferences().text("pmStr") == "60"; }) && !shows("更换滤网提醒"));
    tap(panel().button(Power));
    EXPECT_TRUE(reads("滤网寿命已为5%"));
}

TEST_F(Filter, TheAlertsAreMadeOnceAndMendedWhenIncomplete)
{
    startAtHome();
    refuse("/rule/rule_list", 2);
    openDevice(name);
    EXPECT_TRUE(alerts().isEmpty()) << "a failed look isn't one that found none";
    EXPECT_TRUE(toasted("获取滤网提醒状态失败"));
    refuse("/build_rule", 2);
    reopen();
    EXPECT_TRUE(toasted("开启滤网提醒失败"));

    reopen();
    const auto made = alerts();
    ASSERT_EQ(made.size(), 2);
    QSet<QString> limits;
    for (const auto& alert : made) {
        EXPECT_EQ(alert.rule.trigger_mode, "ET");
        EXPECT_EQ(alert.modes.first().alerts.value(0).type, 10000002);
        limits += alert.conditions()[0]->method + alert.conditions()[0]->dpCommand;
    }
    EXPECT_EQ(limits, (QSet<QString>{R"(>{"age":1899})", R"(>{"age":1999})"}));
    const auto first = alertIds();
    reopen();
    EXPECT_EQ(alertIds(), first);

    deleteRuleWithId(first[0], [](bool, const auto&) {});
    settle();
    refuse("/rule/del_rule_list");
    toasts();
    reopen();
    EXPECT_TRUE(toasted("服务器忙"));
    EXPECT_EQ(alertIds(), QList{first[1]});

    // A cloud that only says it has deleted leaves a rule without its mode, which alerts nobody and isn't
    // counted.
    answer("/rule/del_rule_list", R"({"error_code": 0})");
    reopen();
    reopen();  // the first look may come before the mode has gone
    auto second = alertIds();
    EXPECT_TRUE(second.removeOne(first[1]));
    ASSERT_EQ(second.size(), 2);
    reopen();
    EXPECT_EQ(alertIds(), first.mid(1) + second);

    deleteRuleWithId(second[0], [](bool, const auto&) {});
    cloud::ZuvoUserSDK::sharedUserSDK().rule_property_modify(
        model::ZDUserDefault::sharedDefault().userToken(), {{second[1], "", {false}}}, [](const auto&) {});
    settle();
    reopen();
    EXPECT_EQ(alertIds(), (QList{first[1], second[1]})) << "the user has switched it off";
}

TEST_F(Filter, TwoQuickOpeningsMakeTheAlertsOnce)
{
    const auto cleaner = device(name);
    cleaner->setAlias({});
    home.call("fault", {{"path", "/build_mode"}, {"hold", true}});
    for (const char* awaited : {"/build_mode", "/rule_list"}) {
        stack().push(std::make_shared<AirCleanerMainViewController>(cleaner));
        EXPECT_TRUE(until([&] { return timesAsked(awaited) > 0; }));
        wait(500ms);
        tapBack();
    }
    home.call("fault", {{"path", "/build_mode"}});
    settle();
    QSet<QString> messages;
    const auto made = stored(noticesOf(cleaner->epId(), {FilterAge}));
    for (const auto& alert : made)
        messages += alert.modes.first().alerts.value(0).message;
    EXPECT_EQ(made.size(), 2);
    EXPECT_EQ(messages, (QSet<QString>{"您的滤网寿命只剩5%，请及时更换", "您的滤网寿命已耗尽，请及时更换"}));
}

// Bookings

namespace {

struct Bookings : Cleaner {
    void choose(const QString& row, const QStringList& taps)
    {
        tap(row);
        for (const auto& text : taps)
            tap(text);
    }
    void turnMinutes(int rows)
    {
        for (int row = 0; row < std::abs(rows); ++row) {
            screen.tap(QPointF(
                190, pageView<KRAirCleanerTimeView>().pickerView().center().y() + (rows < 0 ? -40 : 40)));
            wait(1s);
        }
    }
    // As another phone would.
    void book(const CronTime& time, const QString& tag = tags::on,
              const QString& command = R"({"power":true})", const QString& whose = name)
    {
        saveBooking(*device(whose), {.tag = tag, .time = time, .dpId = Power, .command = command},
                    [](const Saved& saved) { EXPECT_TRUE(saved.ok); });
        settle();
    }
    QList<StoredLinkage> bookings()
    {
        return stored(timersOf(device(name)->epId(), KRAirCleanerTimeVC::bookingKind().actions.keys()));
    }
    static CronTime once(int day, int hour, int minute)
    {
        return {.cronType = CronTime::OncePoint,
                .hour = hour,
                .minute = minute,
                .year = 2016,
                .month = 5,
                .day = day};
    }
};

}  // namespace

TEST_F(Bookings, TheyRunTheCleanerAndReadBackAfterARestart)
{
    openDevice(name);
    screen.window().setFrame(0, 0, 320, 480);
    tap("定时预约");  // stays at the bottom of a window that is made lower
    screen.window().setFrame(0, 0, 320, 568);
    EXPECT_TRUE(shows("今天一次") && shows("开机") && !shows("删除此预约"));
    picture("cleaner booking new");
    touch("完成");
    EXPECT_TRUE(toasted("预约时间已过"));
    turnMinutes(1);
    choose("执行任务", {"关机"});
    touch("完成");
    for (const auto* text : {"07:59", "上午", "2016年5月3日", "关机(单次)"})
        EXPECT_TRUE(reads(text)) << text;

    tap("定时预约");
    turnMinutes(-1);
    EXPECT_TRUE(shows("明天一次"));
    turnMinutes(2);
    EXPECT_TRUE(shows("今天一次"));
    turnMinutes(-2);
    choose("时间周期", {"重复", "周日", "周三", "确定"});
    choose("执行任务", {"开机睡眠模式"});
    touch("完成");
    EXPECT_TRUE(reads("开机睡眠模式(重复)") && shows("周三,周日"));
    picture("cleaner bookings");

    passTime(home, 1min);
    EXPECT_TRUE(gets(Power, "01"));
    passTime(home, 24h - 2min);
    EXPECT_TRUE(gets(Power, "12") && gets(Mode, "15"));

    restart();
    openDevice(name);
    touch("07:57");
    EXPECT_TRUE(shows("周三,周日") && shows("开机睡眠模式") && shows("删除此预约"));
    picture("cleaner booking stored");
    const auto before = bookings().last();
    choose("时间周期", {"后天一次"});
    choose("执行任务", {"开机自动模式"});
    touch("完成");
    EXPECT_TRUE(reads("开机自动模式(单次)") && shows("2016年5月6日"));
    const auto after = bookings();
    ASSERT_EQ(after.size(), 2);
    EXPECT_EQ(after[1].ruleId, before.ruleId);
    EXPECT_EQ(after[1].time(), once(6, 7, 57));
    EXPECT_TRUE(after[1].rule.desc.startsWith("anonymity_linkage:" + device(name)->epId() + ":modeauto#"));
    EXPECT_EQ(after[1].actions()[0]->dpid, 2);
    EXPECT_EQ(after[1].actions()[0]->dpCommand, R"({"mode":"auto"})");
}

TEST_F(Bookings, TheEditorStoresOnlyWhatCanRun)
{
    book(once(20, 9, 0));
    book(once(1, 10, 0));
    book(CronTime::at(11, 0, workdays), tags::off, R"({"UV":true})");
    openDevice(name);

    touch("09:00");
    turnMinutes(1);
    EXPECT_TRUE(shows("2016年05月20日 09:01"));
    touch("完成");
    EXPECT_EQ(bookings()[0].time(), once(20, 9, 1));

    touch("10:00");
    touch("完成");
    EXPECT_TRUE(toasted("预约时间已过"));
    tapBack();
    tap("取消");
    EXPECT_EQ(pageName(), "KRAirCleanerTimeVC");
    tapBack();
    EXPECT_TRUE(shows("是否放弃该预约的设置？"));
    tap("确定");

    all<ui::TableView>().at(0)->scrollToRow({0, 2}, ui::TableView::Position::None, false);
    touch("11:00");
    EXPECT_TRUE(shows("工作日"));
    touch("完成");
    EXPECT_TRUE(toasted("请选择执行任务"));
    choose("执行任务", {"关机"});
    choose("时间周期", {"重复", "周一", "周二", "周三", "周四", "周五", "确定"});
    touch("完成");
    EXPECT_TRUE(toasted("请选择时间周期"));

    const int modeId = bookings()[2].modeId();
    refuse("/rule/del_rule_list");
    touch("删除此预约");
    EXPECT_TRUE(toasted("服务器忙"));
    touch("删除此预约");
    EXPECT_TRUE(sees([&] { return all<Row>().size() == 2; }));
    std::optional<bool> isThere;
    cloud::ZuvoUserSDK::sharedUserSDK().query_mode(
        model::ZDUserDefault::sharedDefault().userToken(), modeId,
        [&](const auto& mode, const auto&) { isThere = mode.has_value(); });
    EXPECT_TRUE(until([&] { return isThere == false; }));
}

TEST_F(Bookings, MidnightChangesNoDayThatWasChosen)
{
    openDevice(name);
    setTime(home, "2016-05-03T23:59");
    tap("定时预约");
    turnMinutes(-1);
    EXPECT_TRUE(shows("明天一次"));
    passTime(home, 1min);
    touch("完成");
    EXPECT_TRUE(reads("23:58") && shows("2016年5月4日"));
}

TEST_F(Bookings, TheWayBackStaysFreeWhileOneIsSaved)
{
    openDevice(name);
    tap("定时预约");
    turnMinutes(1);
    home.call("fault", {{"path", "/build_rule"}, {"hold", true}});
    home.call("requests");
    tap("完成");
    tap("完成");
    EXPECT_TRUE(until([&] { return timesAsked("/build_rule") == 1; }));
    tapBack();
    EXPECT_TRUE(shows("是否放弃该预约的设置？"));
    home.call("fault", {{"path", "/build_rule"}});
    EXPECT_TRUE(reads("07:59") && !shows("是否放弃该预约的设置？"));
    EXPECT_EQ(bookings().size(), 1);
}

TEST_F(Bookings, AStoredPeriodIsShownAndKept)
{
    CronTime period{.hourStart = 8, .minuteStart = 10, .hourEnd = 9, .minuteEnd = 30, .week = workdays};
    period.schedule(TimePeriod);
    book(period);
    openDevice(name);
    touch("工作日");
    EXPECT_TRUE(pageView<KRAirCleanerTimeView>().pickerView().isHidden());
    touch("完成");
    EXPECT_EQ(bookings().value(0).time(), period);

    touch("工作日");
    choose("时间周期", {"今天一次"});
    touch("完成");
    EXPECT_EQ(SLLinkagePublic::cronTimeBuild(bookings().value(0).time().value()), "0 10-30 8-9 3 5 ? ");
}

TEST_F(Bookings, TheListHoldsFiveOfThisCleanerAndAddsNoneUnseen)
{
    book(once(4, 1, 0), tags::on, R"({"sw":true})", "电视插座");
    for (int hour = 2; hour < 7; ++hour)
        book(once(4, hour, 0));
    refuse("/rule/rule_list", 2);
    openDevice(name);
    EXPECT_TRUE(toasted("服务器忙") && all<Row>().isEmpty());
    touch("定时预约");
    EXPECT_TRUE(toasted("请稍后再试"));
    EXPECT_TRUE(reads("02:00") && !shows("01:00"));
    tap("定时预约");
    EXPECT_TRUE(toasted("定时预约最多只能添加5条"));

    const auto swipeFirst = [&] {
        const double y = panel().listFrame().top() + 30;
        screen.drag({240, y}, {60, y});
        wait(500ms);
        touch("删除");
    };
    refuse("/rule/del_rule_list");
    swipeFirst();
    EXPECT_TRUE(toasted("服务器忙") && shows("02:00"));
    swipeFirst();
    EXPECT_FALSE(shows("02:00"));
    screen.tap(QPointF(282, panel().listFrame().top() + 30));
    const auto left = bookings();
    ASSERT_EQ(left.size(), 4);
    EXPECT_TRUE(!left[0].enabled && left[1].enabled);
    tap("定时预约");
    EXPECT_EQ(pageName(), "KRAirCleanerTimeVC");
}

// The curve

namespace {

struct Curve : Cleaner {
    void open(const QString& reading, bool isOn)
    {
        openPage(std::make_shared<AirCleanerShareViewController>(device(name), reading, isOn));
    }
    // The hours before now of switchings, the newest first; those of "off" have a minus.
    static QString history(const QList<int>& switchings)
    {
        QJsonArray records;
        for (const int hours : switchings) {
            const auto time = platform::timeOfDay().addSecs(-3600 * std::abs(hours));
            records.append(QJsonObject{{"timestamp", time.toString("yyyy-MM-dd HH:mm:ss")},
                                       {"data", platform::textOf(QJsonObject{{"power", hours > 0}})}});
        }
        return platform::textOf(QJsonObject{{"data_list", records}});
    }
    QString windowAskedFor()
    {
        QString window;
        for (const QJsonValue request : home.call("requests").toArray()) {
            const auto fields = request["fields"];
            if (fields["method"] == "gradient")
                window = fields["start"].toString().mid(5, 8) + ' ' + fields["end"].toString().mid(5, 8);
        }
        return window;
    }
};

struct Weixin : account::ShareClient {
    explicit Weixin(QList<QImage>& sent) : sent(sent) {}
    bool hasWeixin() const override { return true; }
    void send(const QByteArray& png, const QString& title, account::ShareTarget) override
    {
        EXPECT_EQ(title, "1111");
        sent += QImage::fromData(png);
    }
    QList<QImage>& sent;
};

}  // namespace

TEST_F(Curve, ShowsThisCleanersLatestRunAndIsShared)
{
    openDevice(name);
    change(name, Pm25, {{"PM25", 30}});
    ASSERT_TRUE(gauges(panel().pmGauge(), "30"));
    platform::preferences().set("pmStr", "250");  // another cleaner's
    tap(panel().chartBtn());
    for (const auto* text : {"30", "当前仿佛置身", "04:58", "07:58", "152"})
        EXPECT_TRUE(reads(text)) << text;
    const auto values = all<ui::CurvePlot>().at(0)->values();
    EXPECT_TRUE(values.front() == 152 && values.back() == 30);
    picture("cleaner curve");

    const QPointF share(160, screen.window().height() - 25);
    screen.tap(share);
    EXPECT_TRUE(toasted("请先安装可分享的app") && !shows("分享至"));
    QList<QImage> sent;
    account::setShareClient(std::make_unique<Weixin>(sent));
    const auto restore = qScopeGuard([] { account::setShareClient({}); });
    wait(5s);
    screen.tap(share);
    wait(500ms);
    tap(*all<account::ShareButton>().at(0));
    ASSERT_EQ(sent.size(), 1);
    EXPECT_EQ(sent[0].size(), QSize(640, int(2 * screen.window().height())));
}

TEST_F(Curve, ComparesTheAir)
{
    const std::tuple<QString, bool, bool> cases[] = {{"abc", true, false},
                                                     {"31", false, false},
                                                     {"99", false, false},
                                                     {"", false, false},
                                                     {"100", false, true}};
    for (const auto& [reading, praises, reminds] : cases) {
        open(reading, false);
        EXPECT_EQ(shows("当前仿佛置身"), praises) << qPrintable(reading);
        EXPECT_EQ(shows("请打开空气净化器"), reminds) << qPrintable(reading);
    }
    picture("cleaner curve bad air");
    open("100", true);
    EXPECT_FALSE(shows("请打开空气净化器"));
}

TEST_F(Curve, AsksForAtMostADayOfTheLatestRun)
{
    startAtHome();
    const std::tuple<bool, QString, QString> cases[] = {
        {true, history({3, -9, 12}), "05-03T04 05-03T07"},
        {true, history({30}), "05-02T07 05-03T07"},
        {true, history({-3}), "05-02T07 05-03T07"},
        {false, history({3, -9, 12}), "05-03T04 05-03T07"},  // off line, and it ran when it was last heard
        {false, history({-1, 6, -8}), "05-03T01 05-03T06"},
        {false, history({-2, 42}), "05-02T07 05-03T05"},
        {false, history({-48, 88}), "04-30T07 05-01T07"},
        {false, history({-2}), "05-02T05 05-03T05"},
        {false, history({}), ""},
        {false, "{}", ""},
        {true, R"({"data_list": [{"data": "{", "timestamp": "2016-05-03 07:00:00"}]})", ""},
        {true, R"({"error_code": 1})", ""},
    };
    for (const auto& [isOn, records, window] : cases) {
        answer("/datapoint/list_data", records);
        open("48", isOn);
        EXPECT_EQ(windowAskedFor(), window) << qPrintable(records);
        EXPECT_EQ(all<ui::CurvePlot>().isEmpty(), window.isEmpty() || window.startsWith("04"));
        EXPECT_EQ(shows("暂无净化记录"),
                  records == history({}) || records == "{}" || window.startsWith("04"));
        tapBack();
    }
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(Curve, AFailedReadIsSaidAndCanBeRepeated)
{
    const QString retry = "曲线加载失败，点击重试";
    startAtHome();
    refuse("/datapoint/list_data");
    open("48", true);
    picture("cleaner curve failed");

    // Then the run is found, and its values are refused.
    timesAsked("/list_data");
    home.call("fault", {{"path", "/datapoint/list_data"}, {"hold", true}});
    tap(retry);
    EXPECT_TRUE(until([&] { return timesAsked("/list_data") > 0; }));
    refuse("/datapoint/list_data");
    settle();
    EXPECT_NE(windowAskedFor(), "");
    EXPECT_TRUE(all<ui::CurvePlot>().isEmpty() && shows(retry) && !shows("暂无"));
    touch(retry);
    EXPECT_TRUE(all<ui::CurvePlot>().size() == 1 && !shows(retry) && !shows("暂无"));
}
