#include "linkage/descriptions.h"
#include "platform/timeofday.h"
#include "simulator/peers/cron.h"

#include <gtest/gtest.h>

using namespace linkage;
using namespace linkage::SLLinkagePublic;

namespace {

QDateTime at(const QString& time)
{
    return QDateTime::fromString(time, Qt::ISODate);
}

struct Times : testing::Test {
    Times() { platform::setTimeOfDay(at("2016-02-28T22:30:07"), platform::Hands::Stand); }  // a Sunday
    ~Times() override { platform::resetTimeOfDay(); }
};

}  // namespace

TEST_F(Times, AreRunByTheCloudWhenTheUserMeant)
{
    struct Case {
        CronTime time;
        QStringList meant;
    };
    QList<Case> points{{CronTime::at(22, 31), {"2016-02-28T22:31"}},
                       {CronTime::at(22, 30), {"2016-02-29T22:30"}},
                       {CronTime::at(0, 0), {"2016-02-29T00:00"}},
                       {CronTime::countdown(0, 1), {"2016-02-28T22:32"}},
                       {CronTime::countdown(23, 59), {"2016-02-29T22:30"}}};
    const QStringList names{"周一", "周二", "周三", "周四", "周五", "周六", "周日"};
    for (int days = 1; days < 128; ++days) {
        const QTime clock(days % 22, days * 7 % 60);
        QStringList ticked, meant;
        for (int day = 0; day < 7; ++day) {
            if (days >> day & 1) {
                ticked.prepend(names[day]);
                meant += QDate(2016, 2, 29).addDays(day).toString(Qt::ISODate) + clock.toString("'T'HH:mm");
            }
        }
        points.append({CronTime::at(clock.hour(), clock.minute(), weekData2Type(ticked)), meant});
    }
    for (const auto& [time, meant] : points) {
        const auto text = cronTimeBuild(time);
        const simulator::Cron cron(text);
        QStringList runs;
        for (int day = 0; day < 8; ++day) {
            const QDateTime run(QDate(2016, 2, 28).addDays(day), QTime(time.hour, time.minute));
            if (run > todayDate() && cron.beginsAt(run) && !cron.holdsAt(run.addSecs(60)))
                runs += run.toString("yyyy-MM-ddTHH:mm");
        }
        EXPECT_EQ(runs, meant) << qPrintable(text);
    }
    const simulator::Cron period(cronTimeBuild({.cronType = CronTime::WeeklyPeriod,
                                                .hourStart = 8,
                                                .minuteStart = 45,
                                                .hourEnd = 9,
                                                .minuteEnd = 15,
                                                .week = {3}}));
    EXPECT_TRUE(period.beginsAt(at("2016-03-01T08:45")) && period.holdsAt(at("2016-03-01T09:15")));
    EXPECT_FALSE(period.holdsAt(at("2016-03-01T08:44")) || period.holdsAt(at("2016-03-01T09:16")));

    CronTime begun{.hourStart = 22, .hourEnd = 23};
    begun.schedule(TimePeriod);
    const simulator::Cron once(cronTimeBuild(begun));
    EXPECT_TRUE(once.holdsAt(at("2016-02-28T22:31")));
    EXPECT_FALSE(once.holdsAt(at("2016-02-29T22:31")));
}

TEST_F(Times, HaveTheirTextsAndReadBack)
{
    const struct {
        CronTime time;
        const char *cron, *clock, *days;
    } cases[] = {
        {{.cronType = 1, .hour = 7, .minute = 5, .year = 2016, .month = 3, .day = 3},
         "0 5 7 3 3 ? ",
         "07:05",
         ""},
        {{.cronType = 2, .hour = 10, .minute = 30, .week = {6, 2, 4, 3, 5}},
         "0 30 10 ? * 6,2,4,3,5",
         "10:30",
         "工作日"},
        {{.cronType = 2, .week = {2, 3, 4, 5, 7}},
         "0 0 0 ? * 2,3,4,5,7",
         "00:00",
         "周一,周二,周三,周四,周六"},
        {{.cronType = 2}, "0 0 0 ? * ", "00:00", ""},
        {{.cronType = 3, .hourStart = 8, .hourEnd = 9, .minuteEnd = 30, .week = {2, 7}},
         "0 0-30 8-9 ? * 2,7",
         "08:00 - 09:30",
         "周一,周六"},
        {{.cronType = 9, .week = {2}, .delayTime = 60}, "0 ", "00:00 - 00:00", ""},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(cronTimeBuild(one.time), one.cron);
        EXPECT_EQ(timeDescForCronTime(one.time), one.clock);
        EXPECT_EQ(weekDescForCronTime(one.time), one.days);
        EXPECT_EQ(timeOf(*timerDevice(one.time)), one.time);
    }
    EXPECT_EQ(cronTimeDesc(CronTime::countdown(2, 0)),
              R"({"day":29,"delayTime":7200,"hourEnd":0,"hourSingle":0,"hourStart":0,"minuteEnd":0,)"
              R"("minuteSingle":31,"minuteStart":0,"month":2,"type":1,"weeks":[],"year":2016})");
    EXPECT_FALSE(parseCronTimeDesc(QJsonArray{1}) || parseCronTimeDesc("{}"));
    EXPECT_EQ(weekData2Type({"周日", "周三"}), (Week{4, 1}));
    EXPECT_EQ(type2WeekData({0, 7, 8}), QStringList{"周六"});
}

TEST_F(Times, ACountDownEndsAtAWholeMinuteAndNeverEarly)
{
    const std::pair<const char*, const char*> cases[] = {{"2016-12-31T23:58:00", "2016年12月31日 23:59"},
                                                         {"2016-12-31T23:58:01", "2017年1月1日 00:00"},
                                                         {"2016-12-31T23:58:59.999", "2017年1月1日 00:00"}};
    for (const auto& [begun, end] : cases) {
        platform::setTimeOfDay(at(begun), platform::Hands::Stand);
        const auto time = CronTime::countdown(0, 1);
        EXPECT_EQ(dayText(time) + ' ' + timeDescForCronTime(time), end) << begun;
    }
}

TEST_F(Times, DatesAreToldByTheirDistance)
{
    EXPECT_EQ(dateShowWithYear(2016, 2, 28, 0, 0), "今天一次");
    EXPECT_EQ(dateShowWithDate(tomorrowDate()), "明天一次");
    EXPECT_EQ(dateShowWithDate(dateFromString("2016-3-1 7:5")), "后天一次");
    EXPECT_EQ(dateShowWithDate(dateFromString("2016-03-02 07:05")), "2016年03月02日 07:05");
    EXPECT_EQ(dateShowWithYear(2016, 2, 27, 23, 59), "2016年02月27日 23:59");
    EXPECT_EQ(dateShowWithYear(0, 0, 0, 0, 0), "");
    EXPECT_EQ(currentTime(), "2016-02-2822:30:07");

    auto once = CronTime::at(22, 30);
    EXPECT_FALSE(once.hasPassed());
    once.setDate(todayDate().date());
    EXPECT_TRUE(once.hasPassed());
    once.minute = 31;
    EXPECT_FALSE(once.hasPassed());
}

TEST(Descriptions, MatchInWholeFields)
{
    const QStringList stored{"ab:1",     "AB:2",         "abc:1",       "ab:10", "ab:1:2:1",
                             "ab:1:4:0", "ab:time:1#{}", "ab:timer#{}", "ab:01"};
    const auto picked = [&](const Match& match) {
        auto some = stored;
        some.removeIf([&](const QString& rest) { return !match("anonymity_linkage:" + rest); });
        return some.join(' ');
    };
    EXPECT_EQ(picked(noticesOf("ab")), "ab:1 AB:2 ab:10");
    EXPECT_EQ(picked(noticesOf("ab", {1, 2})), "ab:1 AB:2");
    EXPECT_EQ(picked(tapsOf("ab", 1)), "ab:1:2:1 ab:1:4:0");
    EXPECT_EQ(picked(tapsOf("ab", 1, 4)), "ab:1:4:0");
    EXPECT_EQ(picked(timersOf("ab", {tags::push})), "ab:time:1#{}");
    EXPECT_EQ(picked(beginningWith("anonymity_linkage:ab:1")), "ab:1 ab:1:2:1 ab:1:4:0");
    EXPECT_EQ(picked(beginningWith("anonymity_linkage:ab:timer")), "ab:timer#{}");
    EXPECT_EQ(picked(describedAs({tapDesc("AB", 1, 2, 1), noticeDesc("ab", 2)})), "AB:2 ab:1:2:1");
    EXPECT_FALSE(noticesOf("ab")("我的:ab:1"));
}

TEST(Descriptions, OfTimersKeepWhatCanBeRead)
{
    Description timer{.kind = Description::Timer, .epId = "Ab", .tag = tags::on};
    EXPECT_EQ(timer.text(), "anonymity_linkage:Ab:powertrue#{}");
    timer.time = CronTime::at(7, 5, workdays);
    for (const auto* name : {"", "出门", "7:30 出门:"}) {
        timer.name = name;
        const auto read = Description::parse(timer.text()).value();
        EXPECT_EQ(read.name, name);
        EXPECT_EQ(read.time, timer.time);
    }
    timer.name = "a#b";
    EXPECT_EQ(timer.text(), "");
    EXPECT_FALSE(Description::parse("anonymity_linkage:ab:time:a#b#{}").value().time);
}
