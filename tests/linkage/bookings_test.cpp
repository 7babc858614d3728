#include "linkage/bookings.h"
#include "support/rulecloud.h"
#include "support/timeofday.h"

using namespace linkage;

namespace {

struct Bookings : RuleCloud {
    Bookings() { setTime(home, "2016-05-03T07:58"); }

    Saved book(BookingDraft booking)
    {
        return ask<Saved>([&](auto done) { saveBooking(*socket, booking, done); });
    }
    static BookingDraft switching(bool on, const CronTime& time)
    {
        return {.tag = on ? tags::on : tags::off,
                .name = "timing",
                .time = time,
                .dpId = 6,
                .command = platform::textOf(QJsonObject{{"sw", on}})};
    }
    bool load()
    {
        return ask<bool>([&](auto done) { list.load(done); });
    }
    QString row(int index) const
    {
        const auto booking = list.at(index);
        return QStringList{booking.clock, booking.halfOfDay, booking.days, booking.action}
            .join(' ')
            .trimmed();
    }
    bool isOn() { return valueOf("电视插座", 6)["sw"].toBool(); }

    BookingList list{socket->epId(),
                     {.actions = {{tags::on, "打开"}, {tags::off, "关闭"}, {tags::sleep, ""}},
                      .limit = 5,
                      .saysEveryDay = true}};
};

}  // namespace

TEST_F(Bookings, RunByTheCloudsClockWhileTheyAreEnabled)
{
    change("电视插座", 6, {{"sw", false}});
    const auto on = book(switching(true, CronTime::at(8, 0, workdays)));
    book(switching(false, CronTime::countdown(1, 2)));
    passTime(home, 1min);
    EXPECT_FALSE(isOn());
    passTime(home, 1min);
    EXPECT_TRUE(becomes("电视插座", 6, {{"sw", true}}));
    passTime(home, 1h);
    EXPECT_TRUE(becomes("电视插座", 6, {{"sw", false}}));

    ASSERT_TRUE(load()) << "the phone's clock has moved with the cloud's";
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(on.ruleId, done); }));
    EXPECT_FALSE(list.at(0).enabled);
    passTime(home, 24h);
    EXPECT_TRUE(load());
    EXPECT_FALSE(isOn());
}

TEST_F(Bookings, APushNamesItsDeviceAndReadsBack)
{
    BookingDraft push{.tag = tags::push, .name = "a#b", .time = CronTime::at(7, 58), .alert = "看一看"};
    EXPECT_FALSE(book(push).ok);
    EXPECT_TRUE(toasted("名称不能包含"));
    push.name = "早上";
    const auto made = book(push);
    const auto stored = read(made.ruleId);
    EXPECT_EQ(stored.time(), push.time);
    EXPECT_EQ(Description::parse(stored.rule.desc)->name, "早上");
    EXPECT_TRUE(stored.actions().isEmpty());
    EXPECT_EQ(json(platform::toJson(stored.rule.condition[0])["args"]), json(R"([
        {"type": "self", "data": {"access_id": "-999", "ep_id": "-FFFFFFFFFFFF", "dp_id": -1}},
        {"type": "data", "data": {"task_begin_time": -1, "execute_time": "0 58 7 4 5 ? ", "task_end_time": -1}}])"));
    EXPECT_EQ(parseTimeInfo(stored.modes[made.modeId].alerts.value(0).extras["timeInfo"].toString()),
              (EpInfo{socket->appId, socket->epId(), socket->epType}));
    passTime(home, 72h);
    EXPECT_TRUE(until([&] { return alerts() == QStringList{"看一看"}; }));
}

TEST_F(Bookings, APeriodHoldsFromItsBeginToItsEnd)
{
    CronTime period{.hourStart = 8, .minuteStart = 45, .hourEnd = 9, .minuteEnd = 15, .week = {3}};
    period.schedule(TimePeriod);
    socket->dpid = 4;
    socket->dpCommand = R"({"power": 900})";
    socket->method = ">";
    ask<Saved>([&](auto done) {
        SLLinkagePublic::createLinkageWithActionArray({}, {timerDevice(period), socket},
                                                      {.isShowAlert = true, .message = "过载"}, done);
    });
    const std::pair<const char*, bool> cases[] = {{"03T08:44", false}, {"03T08:45", true},
                                                  {"03T09:00", true},  {"03T09:15", true},
                                                  {"03T09:16", false}, {"04T09:00", false}};
    for (const auto& [time, holds] : cases) {
        setTime(home, QString("2016-05-") + time);
        change("电视插座", 4, {{"power", 901}});
        rules();
        EXPECT_EQ(alerts().size(), holds) << time;
    }
}

TEST_F(Bookings, AreListedInWordsUpToTheirLimit)
{
    EXPECT_FALSE(list.isEmpty()) << "not known yet";
    ASSERT_TRUE(load());
    EXPECT_TRUE(list.isEmpty());
    book(switching(true, CronTime::at(7, 5)));
    book(switching(false, CronTime::at(12, 0, everyDay)));
    book({.tag = tags::sleep, .time = CronTime::at(23, 30, {2, 1})});
    book({.tag = tags::push, .time = CronTime::at(1, 1)});
    store("anonymity_linkage:" + socket->epId() + ":powertrue:a#b#{}");
    ASSERT_TRUE(load());
    ASSERT_EQ(list.size(), 4);
    EXPECT_EQ(row(0), "07:05 上午 2016年5月4日 打开(单次)");
    EXPECT_EQ(row(1), "12:00 下午 每天 关闭(重复)");
    EXPECT_EQ(row(2), "23:30 下午 周一,周日");
    EXPECT_EQ(row(3), "");
    EXPECT_TRUE(list.mayAdd());

    auto changed = switching(false, CronTime::at(9, 0, workdays));
    changed.ruleId = list.at(0).ruleId;
    EXPECT_TRUE(book(changed).ok);
    book(switching(true, CronTime::at(10, 0)));
    ASSERT_TRUE(load());
    EXPECT_EQ(row(0), "09:00 上午 工作日 关闭(重复)");
    EXPECT_EQ(read(changed.ruleId).actions().value(0)->dpCommand, R"({"sw":false})");
    EXPECT_FALSE(list.mayAdd());
    EXPECT_TRUE(toasted("定时预约最多只能添加5条"));
}

TEST_F(Bookings, OneThatHasRunIsSwitchedOnByANewTime)
{
    auto booking = switching(true, CronTime::at(7, 59));
    const auto made = book(booking);
    ASSERT_TRUE(load());
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(made.ruleId, done); }));
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(made.ruleId, done); })) << "its time is ahead";
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(made.ruleId, done); }));
    home.call("fault", {{"path", "/rule_property_modify"}, {"hold", true}});
    timesAsked("");
    std::optional<bool> isOn;
    list.toggle(made.ruleId, [&](bool ok) { isOn = ok; });
    EXPECT_TRUE(until([&] { return timesAsked("/rule_property_modify") > 0; }));
    passTime(home, 2min);
    home.call("fault", {{"path", "/rule_property_modify"}});
    EXPECT_TRUE(until([&] { return isOn == false; })) << "it has passed on the way";
    EXPECT_TRUE(toasted("预约时间已过，请重新选择"));
    ASSERT_TRUE(load());
    EXPECT_FALSE(list.at(0).enabled);
    int redrawn = 0;
    list.changed = [&] { ++redrawn; };
    EXPECT_FALSE(ask<bool>([&](auto done) { list.toggle(made.ruleId, done); }));
    EXPECT_TRUE(toasted("预约时间已过，请重新选择"));
    EXPECT_EQ(redrawn, 1);

    booking.ruleId = made.ruleId;
    booking.time = CronTime::at(9, 0);
    refuse("/update_rule");
    EXPECT_FALSE(book(booking).ok);
    ASSERT_TRUE(load());
    EXPECT_FALSE(list.at(0).enabled) << "it has no time ahead";
    EXPECT_TRUE(book(booking).ok);
    ASSERT_TRUE(load());
    EXPECT_TRUE(list.at(0).enabled);
    EXPECT_EQ(row(0), "09:00 上午 2016年5月3日 打开(单次)");

    // One that the user has switched off, and whose time is ahead, stays off.
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(made.ruleId, done); }));
    booking.time = CronTime::at(10, 0);
    EXPECT_TRUE(book(booking).ok);
    ASSERT_TRUE(load());
    EXPECT_FALSE(list.at(0).enabled);

    // The cloud still has it as on for some days.
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(made.ruleId, done); }));
    EXPECT_TRUE(list.at(0).enabled);
    passTime(home, 3h);
    EXPECT_FALSE(list.at(0).enabled);
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(made.ruleId, done); }));
    EXPECT_TRUE(toasted("预约时间已过，请重新选择"));
    EXPECT_FALSE(list.rules()[0].property.enable);
}

TEST_F(Bookings, OneWhoseTimePassesWhileItIsSavedDoesNotWaitForNextYear)
{
    const platform::Owner editor;
    const auto saveSlowly = [&](BookingDraft booking, const QString& path) {
        setTime(home, "2016-05-03T07:58");
        booking.time = CronTime::at(7, 59);
        booking.editor = &editor;
        home.call("fault", {{"path", path}, {"hold", true}});
        timesAsked(path);
        std::optional<Saved> end;
        saveBooking(*socket, booking, [&](const Saved& saved) { end = saved; });
        EXPECT_TRUE(until([&] { return timesAsked(path) > 0; }));
        passTime(home, 1min);
        home.call("fault", {{"path", path}});
        EXPECT_TRUE(until([&] { return end.has_value(); }) && !end->ok);
        EXPECT_EQ(toasts(), QStringList{"预约时间已过，请重新选择"});
    };
    const int modes = modeCount();
    for (const auto* path : {"/build_mode", "/build_rule"}) {
        saveSlowly(switching(true, {}), path);
        ASSERT_TRUE(load());
        EXPECT_TRUE(list.isEmpty() && modeCount() == modes) << path;
    }
    // One that can't be taken back is off, and the next save takes its place.
    refuse("/del_rule_list");
    saveSlowly(switching(true, {}), "/build_rule");
    ASSERT_TRUE(load());
    ASSERT_EQ(list.size(), 1);
    EXPECT_FALSE(list.at(0).enabled);
    auto booking = switching(true, CronTime::at(9, 0));
    booking.editor = &editor;
    refuse("/rule_property_modify");
    EXPECT_TRUE(!book(booking).ok && toasted("不行"));  // it is still off
    EXPECT_TRUE(book(booking).ok);
    ASSERT_TRUE(load());
    ASSERT_EQ(list.size(), 1);
    EXPECT_TRUE(list.at(0).enabled);

    booking.ruleId = list.at(0).ruleId;
    auto other = booking;
    other.command = R"({"sw":false})";
    saveSlowly(other, "/update_rule");
    ASSERT_TRUE(load());
    EXPECT_FALSE(list.at(0).enabled);
    EXPECT_TRUE(book(booking).ok);
    ASSERT_TRUE(load());
    EXPECT_EQ(row(0), "09:00 上午 2016年5月3日 打开(单次)");
    EXPECT_TRUE(list.at(0).enabled);
    EXPECT_EQ(modeCount(), modes + 1);

    // Also later, when the cloud doesn't do that at once.
    refuse("/rule_property_modify", 2);
    saveSlowly(booking, "/update_rule");
    for (const bool enabled : {true, true, false}) {
        ASSERT_TRUE(load());
        EXPECT_EQ(list.rules()[0].property.enable, enabled);
        clock.move(3s);
        settle();
    }
    EXPECT_TRUE(book(booking).ok);
    ASSERT_TRUE(load());
    EXPECT_TRUE(list.at(0).enabled);

    // But not when it has got a new time by then.
    refuse("/rule_property_modify");
    saveSlowly(booking, "/update_rule");
    EXPECT_TRUE(book(booking).ok);
    clock.move(3s);
    settle();
    ASSERT_TRUE(load());
    EXPECT_TRUE(list.at(0).enabled);

    // What the user has switched off stays off.
    EXPECT_TRUE(ask<bool>([&](auto done) { list.toggle(booking.ruleId, done); }));
    saveSlowly(booking, "/update_rule");
    EXPECT_TRUE(book(booking).ok);
    ASSERT_TRUE(load());
    EXPECT_FALSE(list.at(0).enabled);
}

TEST_F(Bookings, AreReadAgainWhenAnAnswerWasLost)
{
    const int ruleId = book(switching(true, CronTime::at(9, 0))).ruleId;
    ASSERT_TRUE(load());
    cut("/rule_property_modify");
    EXPECT_FALSE(ask<bool>([&](auto done) { list.toggle(ruleId, done); }));
    settle();
    EXPECT_FALSE(list.at(0).enabled) << "it was done";
}

TEST_F(Bookings, AStoredListIsShownAlsoAfterAFailure)
{
    book(switching(true, CronTime::at(7, 5)));
    rules();
    home.call("fault", {{"path", "/rule/rule_list"}, {"status", 500}, {"times", 1}});
    EXPECT_FALSE(load());
    ASSERT_EQ(list.state(), RuleList::Failed);
    cut("/rule/rule_list");
    EXPECT_FALSE(load());
    ASSERT_EQ(list.state(), RuleList::Stored);
    EXPECT_EQ(list.size(), 1);
}

TEST_F(Bookings, RowsChangeOnlyOnTheCloudsWord)
{
    const int first = book(switching(true, CronTime::at(9, 0))).ruleId;
    const int second = book(switching(true, CronTime::at(10, 0))).ruleId;
    ASSERT_TRUE(load());
    refuse("/rule_property_modify");
    EXPECT_FALSE(ask<bool>([&](auto done) { list.toggle(first, done); }));
    refuse("/del_rule_list");
    EXPECT_FALSE(ask<bool>([&](auto done) { list.remove(first, done); }));
    refuse("/rule_list");
    EXPECT_FALSE(load());
    EXPECT_EQ(toasts(), QStringList(3, "不行"));
    ASSERT_EQ(list.size(), 2);
    EXPECT_TRUE(list.at(0).enabled);
    cut("/rule_list");
    EXPECT_FALSE(list.mayAdd());
    settle();
    EXPECT_FALSE(list.mayAdd()) << "a stored list doesn't say how many there are";
    settle();
    EXPECT_TRUE(list.mayAdd());
    list.loadQuietly();
    EXPECT_TRUE(list.mayAdd()) << "nobody waits for that";
    settle();

    // The switch's answer comes when its row has moved up, the list's when one of its rows is gone.
    home.call("requests");
    home.call("fault", {{"path", "/rule_property_modify"}, {"hold", true}});
    home.call("fault", {{"path", "/rule/rule_list"}, {"hold", true}});
    list.load();
    ASSERT_TRUE(until([&] { return timesAsked("/rule_list") == 1; }));
    list.toggle(second);
    EXPECT_TRUE(list.at(1).isBusy);
    EXPECT_FALSE(ask<bool>([&](auto done) { list.remove(second, done); }));
    EXPECT_TRUE(ask<bool>([&](auto done) { list.remove(first, done); }));
    list.changed = [&] { EXPECT_EQ(list.size(), 1); };
    home.call("fault", {{"path", "/rule/rule_list"}});
    home.call("fault", {{"path", "/rule_property_modify"}});
    settle();
    EXPECT_EQ(list.at(0).ruleId, second);
    EXPECT_FALSE(list.at(0).enabled || list.isBusy());
}
