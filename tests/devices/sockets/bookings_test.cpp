#include "devices/sockets/socketvc.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/application.h"
#include "support/timeofday.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/cells.h"

using namespace devices;
using namespace linkage;

namespace {

const QString kpl = "空调插座", pc = "热水器插座";
using Row = ui::AirCleanerTimeTableViewCell;

struct Bookings : ApplicationTest {
    Bookings() { setTime(home, "2016-05-03T07:58"); }  // a Tuesday

    static KPLTimeView& editor() { return pageView<KPLTimeView>(); }
    static BookingTable& table() { return page<MeteringSocketVC>().bookings(); }
    void touch(const QString& text)
    {
        tap(text);
        settle();
        wait(500ms);
    }
    void add() { tap(pageView<MeteringSocketView>().timingBtn()); }
    void choose(const QString& row, const QStringList& taps)
    {
        tap(row);
        for (const auto& text : taps)
            tap(text);
    }
    // Turns a wheel on by tapping the row below the chosen one.
    void turn(double x, int rows)
    {
        for (int row = 0; row < rows; ++row) {
            screen.tap(QPointF(x, editor().pickerView().center().y() + 40));
            wait(1s);
        }
    }
    void addHours(int hours) { turn(100, hours); }
    void addMinutes(int minutes) { turn(190, minutes); }
    void swipeAway(const QString& clock)
    {
        const double y = screen.find(clock)->convertTo(screen.window(), QPointF(0, 30)).y();
        screen.drag({240, y}, {60, y});
        wait(500ms);
        touch("删除");
    }

    // As another phone would.
    int book(const QString& name, BookingDraft booking)
    {
        booking.dpId = 1;
        booking.command = R"({"Relay_Switch":true})";
        int ruleId = 0;
        saveBooking(*device(name), booking, [&](const Saved& saved) { ruleId = saved.ruleId; });
        settle();
        EXPECT_TRUE(until([&] { return ruleId != 0; }));
        return ruleId;
    }
    int bookSeven()
    {
        return book(kpl, {.tag = tags::on, .name = "timing", .time = CronTime::at(7, 5, workdays)});
    }
    std::optional<StoredLinkage> stored(int ruleId)
    {
        std::optional<std::optional<StoredLinkage>> found;
        readLinkage(ruleId, [&](const auto& linkage, const auto&) { found.emplace(linkage); });
        EXPECT_TRUE(until([&] { return found.has_value(); }));
        return found.value_or(std::nullopt);
    }
    void refuse(const QString& path)
    {
        home.call("fault", {{"path", path},
                            {"status", 200},
                            {"body", R"({"error_code": 1, "error": "服务器忙"})"},
                            {"times", 1}});
    }
    bool isOn(const QString& name)
    {
        return name == kpl ? valueOf(kpl, 1)["Relay_Switch"].toBool() : valueOf(pc, 3)["switch"].toBool();
    }
};

}  // namespace

TEST_F(Bookings, ABookedTimeSwitchesTheSocketOnItsDays)
{
    openDevice(kpl);
    add();
    EXPECT_TRUE(shows("只执行一次") && shows("打开") && !shows("删除此预约"));
    picture("booking new");
    addMinutes(1);
    choose("插座开关", {"关闭"});
    choose("时间周期", {"自定义", "周日", "周二"});
    picture("booking days");
    tap("确定");
    EXPECT_TRUE(shows("周二,周日"));
    screen.tapText("完成");
    stack().push(std::make_shared<ui::Controller>(), false);  // as when a push is tapped meanwhile
    settle();
    stack().pop(false);
    for (const auto* text : {"07:59", "上午", "周二,周日", "关闭(重复)"})
        EXPECT_TRUE(reads(text)) << text;

    EXPECT_TRUE(isOn(kpl));
    passTime(home, 1min);
    EXPECT_TRUE(sees([] { return !pageView<MeteringSocketView>().switchBtn().isSelected(); }));
    change(kpl, 1, {{"Relay_Switch", true}});
    passTime(home, 24h);
    EXPECT_TRUE(isOn(kpl));

    // Switched off, it rests on Sunday.
    refuse("/rule_property_modify");
    tap(all<Row>()[0]->switchBtn());
    EXPECT_TRUE(toasted("服务器忙"));
    EXPECT_TRUE(all<Row>()[0]->switchBtn().isSelected());
    tap(all<Row>()[0]->switchBtn());
    EXPECT_TRUE(sees([&] { return !all<Row>()[0]->switchBtn().isSelected(); }));
    passTime(home, 4 * 24h);
    EXPECT_TRUE(isOn(kpl));
}

TEST_F(Bookings, ACountDownFiresAndBeginsAnewWhenItIsSavedAgain)
{
    openDevice(pc);
    add();
    tap("倒计时");
    EXPECT_TRUE(shows("结束后") && !shows("时间周期"));
    screen.tap(QPointF(190, editor().pickerView().center().y() - 40));  // no time at all
    wait(1s);
    for (const auto* time : {"2016-05-03T07:58:30", "2016-05-03T07:58"}) {
        setTime(home, time);
        touch("完成");
        EXPECT_TRUE(toasted("预约时间已过，请重新选择")) << time;
    }
    addMinutes(1);
    addHours(1);
    tap("倒计时");  // it is one already
    picture("booking count-down");
    touch("完成");
    EXPECT_TRUE(reads("08:59") && shows("2016年5月3日") && shows("打开(单次)"));
    passTime(home, 30min);
    touch("08:59");
    EXPECT_TRUE(editor().delayTimeButton().isSelected());
    picture("booking edited");
    touch("完成");
    EXPECT_TRUE(reads("09:29"));
    EXPECT_EQ(all<Row>().size(), 1);
    passTime(home, 60min);
    EXPECT_FALSE(isOn(pc));
    passTime(home, 1min);
    EXPECT_TRUE(isOn(pc));
    EXPECT_TRUE(sees([] { return pageView<MeteringSocketView>().switchBtn().isSelected(); }));
    EXPECT_TRUE(sees([this] { return !all<Row>()[0]->switchBtn().isSelected(); }))
        << "it has had its only run";
}

TEST_F(Bookings, SixAreListedAndARowGoesOnlyWhenTheCloudHasDeletedIt)
{
    bookSeven();
    book(kpl, {.tag = tags::off, .name = "timing", .time = CronTime::at(18, 30, {2, 3, 4, 5, 6, 7})});
    book(pc, {.tag = tags::on, .name = "timing", .time = CronTime::at(3, 33)});
    for (int hour = 20; hour < 24; ++hour)
        book(kpl, {.tag = tags::sleep, .time = CronTime::at(hour, 0, everyDay)});
    openDevice(kpl);
    EXPECT_TRUE(shows("工作日") && shows("下午") && !shows("03:33"));
    picture("socket bookings");
    add();
    EXPECT_TRUE(toasted("定时预约最多只能添加6条"));

    refuse("/del_rule_list");
    swipeAway("07:05");
    EXPECT_TRUE(toasted("服务器忙"));
    EXPECT_TRUE(shows("07:05"));
    swipeAway("07:05");
    EXPECT_TRUE(!shows("07:05") && shows("每天"));
    touch("18:30");
    EXPECT_TRUE(shows("周一,周二,周三,周四,周五,周六") && shows("关闭"));

    // A slow double tap on an option isn't for the button that it has covered.
    tap("插座开关");
    for (const auto pause : {400ms, 1000ms}) {
        screen.tap({160, 546});
        wait(pause);
    }
    settle();
    EXPECT_TRUE(shows("删除此预约"));

    // The way back asks first.
    tapBack();
    picture("booking given up");
    tap("取消");
    EXPECT_EQ(pageName(), "KPLTimeVC");
    tapBack();
    touch("确定");
    add();
    EXPECT_EQ(pageName(), "KPLTimeVC");
}

TEST_F(Bookings, OneThatIsGoneIsNoLongerListedOnceItIsTouched)
{
    const auto goneElsewhere = [this](int ruleId) {
        deleteRuleWithId(ruleId, {});
        settle();
    };
    const int switched = bookSeven();
    const int opened = book(kpl, {.tag = tags::on, .name = "timing", .time = CronTime::at(8, 30, everyDay)});
    openDevice(kpl);
    goneElsewhere(switched);
    const auto rows = all<Row>();
    tap((*std::ranges::find(rows, "07:05", [](Row* row) { return row->timeHourLb().text(); }))->switchBtn());
    EXPECT_TRUE(toasted("记录不存在"));
    EXPECT_TRUE(sees([&] { return !shows("07:05"); }) && shows("08:30"));

    goneElsewhere(opened);
    wait(500ms);
    touch("08:30");
    EXPECT_TRUE(toasted("记录不存在"));
    tapBack();
    touch("确定");
    EXPECT_TRUE(sees([&] { return !table().emptyPicture().isHidden(); }) && !shows("08:30"));
}

TEST_F(Bookings, OneThatMovesUnderTheFingerIsNotSwitched)
{
    const int gone = bookSeven();
    for (const int hour : {8, 9})
        book(kpl, {.tag = tags::on, .name = "timing", .time = CronTime::at(hour, 30, everyDay)});
    openDevice(kpl);
    deleteRuleWithId(gone, {});  // on another phone
    settle();
    const auto switchAt = [this](const QString& clock) {
        return QPointF(282, screen.find(clock)->convertTo(screen.window(), QPointF(0, 30)).y());
    };
    home.call("fault", {{"path", "/rule_property_modify"}, {"hold", true}});
    screen.tap(switchAt("07:05"));
    screen.press(switchAt("08:30"));
    home.call("fault", {{"path", "/rule_property_modify"}});
    EXPECT_TRUE(sees([&] { return !shows("07:05"); }));
    timesAsked("/rule_property_modify");
    screen.release();
    settle();
    EXPECT_EQ(timesAsked("/rule_property_modify"), 0);
    EXPECT_TRUE(std::ranges::all_of(all<Row>(), [](Row* row) { return row->switchBtn().isSelected(); }));

    // Nor is one twice that was switched under it.
    wait(500ms);
    home.call("fault", {{"path", "/rule_property_modify"}, {"hold", true}});
    screen.tap(switchAt("08:30"));
    EXPECT_TRUE(sees([&] { return timesAsked("/rule_property_modify") == 1; }));
    screen.press(switchAt("08:30"));
    home.call("fault", {{"path", "/rule_property_modify"}});
    const auto isReady = [](Row* row) { return row->switchBtn().isEnabled(); };
    EXPECT_TRUE(sees([&] { return std::ranges::all_of(all<Row>(), isReady); }));
    screen.release();
    settle();
    EXPECT_EQ(timesAsked("/rule_property_modify"), 0);
}

TEST_F(Bookings, ReadAnewAfterASleepTheyDisturbNobody)
{
    const auto sleep = [this] {
        platform::notify(platform::phonenotice::didEnterBackground);
        platform::notify(platform::phonenotice::willEnterForeground);
        wait(1s);
        settle();
    };
    bookSeven();
    openDevice(kpl);
    all<Row>()[0]->whichState().setText("未重画");
    timesAsked("/rule_list");
    sleep();
    EXPECT_EQ(timesAsked("/rule_list"), 1);
    EXPECT_TRUE(shows("未重画")) << "nothing new is drawn";

    home.call("fault", {{"path", "/rule/rule_list"}, {"hold", true}});
    sleep();
    const double y = screen.find("07:05")->convertTo(screen.window(), QPointF(0, 30)).y();
    screen.drag({240, y}, {60, y});
    home.call("fault", {{"path", "/rule/rule_list"}});
    book(kpl, {.tag = tags::off, .name = "timing", .time = CronTime::at(18, 30, everyDay)});
    sleep();
    wait(5s);
    EXPECT_TRUE(shows("删除") && !shows("18:30")) << "the row is open";
    screen.tap({100, y});
    EXPECT_TRUE(reads("18:30"));
}

TEST_F(Bookings, AFailedLoadIsNotAnEmptyList)
{
    bookSeven();
    refuse("/rule/rule_list");
    openDevice(kpl);
    EXPECT_TRUE(toasted("服务器忙"));
    EXPECT_TRUE(table().emptyPicture().isHidden());
    picture("socket bookings failed");
    refuse("/rule/rule_list");
    add();
    settle();
    EXPECT_EQ(pageName(), "KPLWifiSocketVC");
    screen.window().setFrame(0, 0, 320, 480);  // the list ends with a window that is made lower
    EXPECT_TRUE(table().bounds().contains(table().emptyPicture().frame()));
    touch("预约加载失败，点击重试");
    EXPECT_TRUE(shows("07:05") && !shows("加载失败"));
}

TEST_F(Bookings, TheEditorStaysUntilTheCloudHasDoneWhatWasAsked)
{
    const int ruleId = bookSeven();
    openDevice(kpl);
    refuse("/query_mode");
    touch("07:05");
    EXPECT_TRUE(toasted("服务器忙"));
    touch("完成");  // reads again, and saves nothing
    EXPECT_TRUE(toasted("预约尚未加载"));
    EXPECT_TRUE(shows("工作日") && shows("打开"));

    choose("时间周期", {"每天"});
    refuse("/rule/rule_list");
    touch("完成");
    EXPECT_TRUE(toasted("服务器忙"));
    touch("完成");
    EXPECT_TRUE(reads("打开(重复)") && shows("每天") && shows("07:05"));

    touch("07:05");
    refuse("/del_rule_list");
    touch("删除此预约");
    EXPECT_TRUE(toasted("服务器忙"));
    timesAsked("/del_mode_list");
    touch("删除此预约");
    EXPECT_FALSE(table().emptyPicture().isHidden());
    EXPECT_FALSE(stored(ruleId));
    EXPECT_EQ(timesAsked("/del_mode_list"), 1);
}

TEST_F(Bookings, AChangeThatFailsLeavesTheBookingAsItIsListed)
{
    // Its description has no kind, so the editor doesn't know what it does.
    const int ruleId = book(kpl, {.tag = tags::on, .time = CronTime::at(7, 5, workdays)});
    const auto command = [&] { return stored(ruleId).value().actions().first()->dpCommand; };
    openDevice(kpl);
    touch("07:05");
    touch("完成");
    EXPECT_TRUE(toasted("请选择打开或关闭"));

    choose("插座开关", {"关闭"});
    refuse("/rule/update_rule");
    touch("完成");
    EXPECT_TRUE(toasted("服务器忙"));
    EXPECT_EQ(command(), R"({"Relay_Switch":true})");
    touch("完成");
    EXPECT_TRUE(reads("关闭(重复)"));
    EXPECT_EQ(command(), R"({"Relay_Switch":false})");
    EXPECT_EQ(stored(ruleId)->modes.size(), 1);
}

TEST_F(Bookings, OneWhoseReplyWasLostIsListedWhenTheUserGivesUp)
{
    openDevice(kpl);
    add();
    home.call("fault", {{"path", "/build_rule"}, {"cut", true}, {"times", 1}});
    refuse("/rule_list");
    touch("完成");
    EXPECT_EQ(pageName(), "KPLTimeVC");
    tapBack();
    touch("确定");
    EXPECT_TRUE(reads("打开(单次)"));
}

TEST_F(Bookings, OneWhoseTimeHasPassedBeforeTheAnswerIsNotListed)
{
    openDevice(kpl);
    add();
    addMinutes(1);
    home.call("fault", {{"path", "/build_rule"}, {"hold", true}});
    timesAsked("/build_rule");
    tap("完成");
    EXPECT_TRUE(until([&] { return timesAsked("/build_rule") > 0; }));
    tapBack();
    tap("确定");
    EXPECT_TRUE(sees([&] { return shows("07:59"); }));
    passTime(home, 1min);
    home.call("fault", {{"path", "/build_rule"}});
    EXPECT_TRUE(sees([&] { return !table().emptyPicture().isHidden(); }) && !shows("07:59"));
    EXPECT_TRUE(toasted("预约时间已过，请重新选择"));
}

TEST_F(Bookings, OneWhoseDeletionWasNotAnsweredIsGoneWhenTheUserGivesUp)
{
    bookSeven();
    openDevice(kpl);
    touch("07:05");
    home.call("fault", {{"path", "/del_rule_list"}, {"hold", true}});
    tap("删除此预约");
    EXPECT_TRUE(until([&] { return timesAsked("/del_rule_list") > 0; }));
    refuse("/rule_list");  // the look whether it is gone all the same
    wait(30s);
    settle();
    wait(500ms);
    EXPECT_EQ(pageName(), "KPLTimeVC");
    tapBack();
    touch("确定");
    EXPECT_TRUE(sees([&] { return !table().emptyPicture().isHidden(); }) && !shows("07:05"));
}

TEST_F(Bookings, AStoredPeriodIsShownAndKept)
{
    CronTime period{.hourStart = 8, .minuteStart = 10, .hourEnd = 9, .minuteEnd = 30, .week = workdays};
    period.schedule(TimePeriod);
    const int ruleId = book(kpl, {.tag = tags::on, .name = "timing", .time = period});
    openDevice(kpl);
    touch("工作日");
    EXPECT_TRUE(editor().pickerView().isHidden());
    const int firstHour = editor().multiPickerView().selectedRow(0);
    turn(30, 1);
    EXPECT_EQ(editor().multiPickerView().selectedRow(0), firstHour) << "what isn't saved doesn't turn";
    picture("booking period");
    touch("完成");
    EXPECT_EQ(stored(ruleId)->time(), period);

    // As a count-down it has wheels that do.
    touch("工作日");
    tap("倒计时");
    addHours(1);
    touch("完成");
    EXPECT_TRUE(reads("08:59"));
}

TEST_F(Bookings, TheClockOnlyEditorWritesNoKindAndBooksThePresentMinuteForTomorrow)
{
    const BookedSwitch robot{"开关", 1, {{"set_state", 2}}, {{"set_state", 1}}, true};
    int ruleId = 0;
    const auto page = std::make_shared<KPLTimeVC>(device("扫地机器人"), robot);
    page->refresh([&](int saved) { ruleId = saved; });
    openPage(page);
    EXPECT_FALSE(shows("倒计时"));
    picture("booking clock only");
    touch("完成");
    const auto booking = stored(ruleId);
    ASSERT_TRUE(booking);
    EXPECT_EQ(booking->rule.desc.section('#', 0, 0), "anonymity_linkage:00124b0000000107:powertrue");
    EXPECT_EQ(SLLinkagePublic::cronTimeBuild(*booking->time()), "0 58 7 4 5 ? ");
    passTime(home, 24h);
    EXPECT_TRUE(becomes("扫地机器人", 1, {{"set_state", 2}}));

    openPage(std::make_shared<KPLTimeVC>(device("扫地机器人"), robot, ruleId));
    EXPECT_TRUE(reads("打开") && shows("只执行一次"));
}
