#include "linkage/crontime.h"

#include "platform/timeofday.h"

namespace linkage {

using namespace SLLinkagePublic;

namespace {

// Each word stands for its place, counted from 1.
const QStringList repeatWords{"只执行一次", "工作日", "自定义"};
const QStringList sectionWords{"时间点", "时间段"};
const QStringList dayWords{"周日", "周一", "周二", "周三", "周四", "周五", "周六"};

QString wordFor(const QStringList& words, int number)
{
    return words.value(qsizetype(number) - 1);
}

int numberFor(const QStringList& words, const QString& word)
{
    return int(words.indexOf(word)) + 1;
}

std::pair<int, int> lastMinuteOf(const CronTime& time)
{
    return time.section() == TimePoint ? std::pair(time.hour, time.minute)
                                       : std::pair(time.hourEnd, time.minuteEnd);
}

}  // namespace

platform::Fields<CronTime> CronTime::fields()
{
    return {{"type", &CronTime::cronType},
            {"hourSingle", &CronTime::hour},
            {"minuteSingle", &CronTime::minute},
            {"hourStart", &CronTime::hourStart},
            {"minuteStart", &CronTime::minuteStart},
            {"hourEnd", &CronTime::hourEnd},
            {"minuteEnd", &CronTime::minuteEnd},
            {"year", &CronTime::year},
            {"month", &CronTime::month},
            {"day", &CronTime::day},
            {"weeks", &CronTime::week},
            {"delayTime", &CronTime::delayTime}};
}

CronTime CronTime::at(int hour, int minute, const Week& week)
{
    CronTime time{.hour = hour, .minute = minute, .week = week};
    time.schedule(TimePoint);
    return time;
}

// Ends at a whole minute, since the times of rules have no seconds. It is rounded up: else a short count-down
// might be over before the cloud has heard of it.
CronTime CronTime::countdown(int hours, int minutes)
{
    constexpr int minute = 60000;
    const int seconds = hours * 3600 + minutes * 60;
    const auto begun = todayDate();
    const int late = begun.time().msecsSinceStartOfDay() % minute;
    const auto end = begun.addSecs(seconds).addMSecs(late > 0 ? minute - late : 0);
    CronTime time{.cronType = OncePoint,
                  .hour = end.time().hour(),
                  .minute = end.time().minute(),
                  .delayTime = seconds};
    time.setDate(end.date());
    return time;
}

void CronTime::schedule(TimeSection section)
{
    if (!week.isEmpty()) {
        cronType = section == TimePoint ? WeeklyPoint : WeeklyPeriod;
        return setDate({});
    }
    cronType = section == TimePoint ? OncePoint : OncePeriod;
    const bool isAhead = std::apply(isTodayFutureTimeWithHour, lastMinuteOf(*this));
    setDate((isAhead ? todayDate() : tomorrowDate()).date());
}

void CronTime::setDate(QDate date)
{
    date.getDate(&year, &month, &day);
}

bool CronTime::runsOnce() const
{
    return isKnown() && !isWeekly() && week.isEmpty() && date().isValid();
}

bool CronTime::hasPassed() const
{
    const auto today = todayDate().date();
    return !isWeekly() &&
           (date() == today ? !std::apply(isTodayFutureTimeWithHour, lastMinuteOf(*this)) : date() < today);
}

Week CronTime::repeatedOn() const
{
    Week days;
    for (const int day : isWeekly() ? week : Week())
        if (everyDay.contains(day) && !days.contains(day))
            days += day;
    return days;
}

std::shared_ptr<home::KRDeviceInfo> timerDevice(const CronTime& time)
{
    const auto device = timeDeviceInfoWithExeTime(cronTimeBuild(time));
    device->desc = cronTimeDesc(time);
    return device;
}

std::optional<CronTime> timeOf(const home::KRDeviceInfo& condition)
{
    if (condition.appId != QLatin1String(timeAccessId))
        return std::nullopt;
    return parseCronTimeDesc(platform::parseJson(condition.desc));
}

QString clockText(int hour, int minute)
{
    return QString::asprintf("%02d:%02d", hour, minute);
}

QString dayText(const CronTime& time)
{
    return QStringLiteral("%1年%2月%3日").arg(time.year).arg(time.month).arg(time.day);
}

QString repeatText(const Week& week, bool saysEveryDay)
{
    if (saysEveryDay && week.size() == everyDay.size())
        return QStringLiteral("每天");
    const auto repeat = week2TimeRepeat(week);
    return repeat == OnChosenDays ? type2WeekData(week).join(',') : timeRepeatType2String(repeat);
}

namespace SLLinkagePublic {

// The blank at the end of a single run's text is part of what the cloud gets.
QString cronTimeBuild(const CronTime& time)
{
    if (!time.isKnown())
        return QStringLiteral("0 ");
    const auto start = time.section() == TimePoint
                           ? QString::asprintf("0 %d %d ", time.minute, time.hour)
                           : QString::asprintf("0 %d-%d %d-%d ", time.minuteStart, time.minuteEnd,
                                               time.hourStart, time.hourEnd);
    if (!time.isWeekly())
        return start + QString::asprintf("%d %d ? ", time.day, time.month);
    QStringList days;
    for (const int day : time.week)
        days += QString::number(day);
    return start + "? * " + days.join(',');
}

QString cronTimeDesc(const CronTime& time)
{
    return platform::textOf(time.proxyForJson());
}

std::optional<CronTime> parseCronTimeDesc(const QJsonValue& json)
{
    return json.isObject() ? std::optional(platform::fromJson<CronTime>(json)) : std::nullopt;
}

QString timeDescForCronTime(const CronTime& time)
{
    if (time.section() == TimePoint)
        return clockText(time.hour, time.minute);
    return clockText(time.hourStart, time.minuteStart) + " - " + clockText(time.hourEnd, time.minuteEnd);
}

QString weekDescForCronTime(const CronTime& time)
{
    return time.isWeekly() && !time.week.isEmpty() ? repeatText(time.week) : QString();
}

std::shared_ptr<home::KRDeviceInfo> timeDeviceInfoWithExeTime(const QString& cron)
{
    auto device = std::make_shared<home::KRDeviceInfo>();
    device->appId = timeAccessId;
    device->setEpId(home::timeEpId);
    device->dpid = -1;
    device->dpCommand =
        platform::textOf(QJsonObject{{"task_begin_time", -1}, {"execute_time", cron}, {"task_end_time", -1}});
    return device;
}

TimeRepeat week2TimeRepeat(const Week& week)
{
    if (week.isEmpty())
        return RunsOnce;
    return std::ranges::is_permutation(week, workdays) ? OnWorkdays : OnChosenDays;
}

QString timeRepeatType2String(int repeat)
{
    return wordFor(repeatWords, repeat);
}

int string2TimeRepeatType(const QString& text)
{
    return numberFor(repeatWords, text);
}

QString timeSectionType2String(int section)
{
    return wordFor(sectionWords, section);
}

int string2TimeSectionType(const QString& text)
{
    return numberFor(sectionWords, text);
}

QString type2WeekStr(int day)
{
    return wordFor(dayWords, day);
}

int str2WeekType(const QString& text)
{
    return numberFor(dayWords, text);
}

QStringList type2WeekData(const Week& week)
{
    QStringList texts;
    for (const int day : week)
        if (const auto text = type2WeekStr(day); !text.isEmpty())
            texts += text;
    return texts;
}

Week weekData2Type(const QStringList& texts)
{
    Week week;
    for (const auto& text : texts)
        week += str2WeekType(text);
    std::ranges::sort(week);
    if (week.startsWith(1))
        week.move(0, week.size() - 1);
    return week;
}

QDateTime todayDate()
{
    return platform::timeOfDay();
}

// By the calendar: where clocks are changed, a day isn't always 24 hours.
QDateTime tomorrowDate()
{
    return todayDate().addDays(1);
}

QDateTime tomorrowAfterDate()
{
    return todayDate().addDays(2);
}

QString currentTime()
{
    return todayDate().toString(u"yyyy-MM-ddHH:mm:ss");
}

QString hourFromDate(const QDateTime& date)
{
    return date.toString(u"HH");
}

QString minuteFromDate(const QDateTime& date)
{
    return date.toString(u"mm");
}

QString secondFromDate()
{
    return todayDate().toString(u"ss");
}

QString yearFromDate(const QDateTime& date)
{
    return date.toString(u"yyyy");
}

QString monthFromDate(const QDateTime& date)
{
    return date.toString(u"MM");
}

QString dayFromDate(const QDateTime& date)
{
    return date.toString(u"dd");
}

QDateTime dateFromString(const QString& text)
{
    return QDateTime::fromString(text, u"yyyy-M-d H:m");  // with or without leading zeros
}

QString dateStrFromDate(const QDateTime& date)
{
    return date.toString(u"yyyy年MM月dd日 HH:mm");
}

QString dateShowWithDate(const QDateTime& date)
{
    static const QStringList near{"今天一次", "明天一次", "后天一次"};
    return date.isValid() ? near.value(todayDate().daysTo(date), dateStrFromDate(date)) : QString();
}

QString dateShowWithYear(int year, int month, int day, int hour, int minute)
{
    return dateShowWithDate(QDateTime(QDate(year, month, day), QTime(hour, minute)));
}

bool isTodayFutureTimeWithHour(int hour, int minute)
{
    const auto now = todayDate().time();
    return std::pair(hour, minute) > std::pair(now.hour(), now.minute());
}

}  // namespace SLLinkagePublic

}  // namespace linkage
