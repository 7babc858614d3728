#pragma once

#include "home/device.h"
#include "platform/fields.h"

#include <QDateTime>

// When a timed rule runs: as the cron text that the cloud reads, as the JSON that lets an editor open it
// again, and in the user's words.
namespace linkage {

// Days of the week, from 1 for Sunday to 7 for Saturday. The user's lists have Sunday last.
using Week = QList<int>;
inline const Week workdays{2, 3, 4, 5, 6};
inline const Week everyDay{2, 3, 4, 5, 6, 7, 1};

enum TimeRepeat { RunsOnce = 1, OnWorkdays = 2, OnChosenDays = 3 };
enum TimeSection { TimePoint = 1, TimePeriod = 2 };

// Fields that a kind doesn't use are stored all the same.
struct CronTime {
    enum Kind { OncePeriod, OncePoint, WeeklyPoint, WeeklyPeriod };

    int cronType = OncePeriod;
    int hour = 0, minute = 0;  // of a point
    int hourStart = 0, minuteStart = 0, hourEnd = 0, minuteEnd = 0;
    int year = 0, month = 0, day = 0;  // of the only run
    Week week{};
    int delayTime = 0;  // seconds of the count-down that ends at the point

    // Each week on these days; without any, once, when the clock next shows this time.
    static CronTime at(int hour, int minute, const Week& week = {});
    static CronTime countdown(int hours, int minutes);  // from now

    // For an editor's "done": sets the kind, by the section and by whether there are days of the week.
    // Without any it also sets the date: today while the time (or its end) is ahead, else tomorrow.
    void schedule(TimeSection section);
    void setDate(QDate date);
    QDate date() const { return {year, month, day}; }

    bool isKnown() const { return cronType >= OncePeriod && cronType <= WeeklyPeriod; }
    bool isWeekly() const { return cronType == WeeklyPoint || cronType == WeeklyPeriod; }
    TimeSection section() const
    {
        return cronType == OncePoint || cronType == WeeklyPoint ? TimePoint : TimePeriod;
    }
    bool runsOnce() const;   // at a date that can be read
    bool hasPassed() const;  // its only run isn't after the present minute
    // The days of the week, for editors. Another client may have stored days that don't exist, or days for a
    // time that runs only once: these are left out.
    Week repeatedOn() const;

    QJsonObject proxyForJson() const { return platform::toJson(*this); }
    static platform::Fields<CronTime> fields();
    friend bool operator==(const CronTime&, const CronTime&) = default;
};

// The condition of a rule that runs at this time, and the time of such a condition.
inline constexpr auto timeAccessId = "-999";
std::shared_ptr<home::KRDeviceInfo> timerDevice(const CronTime& time);
std::optional<CronTime> timeOf(const home::KRDeviceInfo& condition);

QString clockText(int hour, int minute);  // "07:05"
QString dayText(const CronTime& time);    // "2016年5月3日"
// "只执行一次", "工作日" or "周一,周日"; all seven are "每天" on the pages that have this word.
QString repeatText(const Week& week, bool saysEveryDay = false);

namespace SLLinkagePublic {

QString cronTimeBuild(const CronTime& time);  // second, minute, hour, day, month, day of the week
QString cronTimeDesc(const CronTime& time);   // JSON
std::optional<CronTime> parseCronTimeDesc(const QJsonValue& json);
QString timeDescForCronTime(const CronTime& time);  // "07:05" or "08:00 - 09:30"
QString weekDescForCronTime(const CronTime& time);  // empty unless weekly
std::shared_ptr<home::KRDeviceInfo> timeDeviceInfoWithExeTime(const QString& cron);

// Numbers and their words. What isn't in a table is 0, or no text.
TimeRepeat week2TimeRepeat(const Week& week);
QString timeRepeatType2String(int repeat);
int string2TimeRepeatType(const QString& text);
QString timeSectionType2String(int section);
int string2TimeSectionType(const QString& text);
QString type2WeekStr(int day);
int str2WeekType(const QString& text);
QStringList type2WeekData(const Week& week);
Week weekData2Type(const QStringList& texts);  // ascending, Sunday last
inline constexpr auto type2ShortWeekStr = type2WeekStr;
inline constexpr auto type2ShortWeekData = type2WeekData;

// Dates by the phone's clock.
QDateTime todayDate();
QDateTime tomorrowDate();
QDateTime tomorrowAfterDate();
QString currentTime();  // "2016-05-0307:05:00"
QString hourFromDate(const QDateTime& date = todayDate());
QString minuteFromDate(const QDateTime& date = todayDate());
QString secondFromDate();
QString yearFromDate(const QDateTime& date);
QString monthFromDate(const QDateTime& date);
QString dayFromDate(const QDateTime& date);
QDateTime dateFromString(const QString& text);   // "2016-05-03 07:05"; invalid for other texts
QString dateStrFromDate(const QDateTime& date);  // "2016年05月03日 07:05"
// "今天一次", "明天一次", "后天一次", or date and time.
QString dateShowWithDate(const QDateTime& date);
QString dateShowWithYear(int year, int month, int day, int hour, int minute);
bool isTodayFutureTimeWithHour(int hour, int minute);  // false for the present minute

}  // namespace SLLinkagePublic

}  // namespace linkage
