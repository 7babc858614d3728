#include "model/dates.h"

#include <QTimeZone>

#include <algorithm>
#include <array>
#include <cstdlib>

namespace model {

QString dateStringFromNSDate(QDateTime date, const QDateTime& now)
{
    date = date.toTimeZone(now.timeZone());
    const auto with = [&](const char* format) { return date.toString(QString::fromUtf8(format)); };
    const qint64 daysAgo = date.date().daysTo(now.date());
    if (daysAgo == 1)
        return with("'昨天' HH:mm");
    if (daysAgo != 0)
        return with(date.date().year() == now.date().year() ? "M月d日 HH:mm" : "yyyy年M月d日 HH:mm");

    const auto time = date.time();
    const int minutes = (now.time().hour() - time.hour()) * 60 + now.time().minute() - time.minute();
    const int seconds = minutes * 60 + now.time().second() - time.second();
    if (seconds < 0 || minutes >= 60)
        return with("'今天' HH:mm");
    if (seconds < 60 && time.hour() == now.time().hour())
        return QString("%1秒前").arg(std::max(seconds, 1));
    return QString("%1分钟前").arg(minutes);
}

QString relativeDateStringFromNSDate(QDateTime date, const QDateTime& now)
{
    date = date.toTimeZone(now.timeZone());
    // Whole units from the date to now; they are negative for a date in the future.
    const int direction = date <= now ? 1 : -1;
    const auto passes = [&](const QDateTime& time) { return direction > 0 ? time > now : time < now; };
    int months = (now.date().year() - date.date().year()) * 12 + now.date().month() - date.date().month();
    if (passes(date.addMonths(months)))
        months -= direction;
    if (months / 12 != 0)
        return QString("%1年前").arg(months / 12);
    if (months != 0)
        return QString("%1月前").arg(months);
    qint64 days = date.date().daysTo(now.date());
    if (passes(date.addDays(days)))
        days -= direction;
    if (days != 0)
        return days == 1 ? QString("昨天") : days == 2 ? QString("前天") : QString("%1天前").arg(days);
    const qint64 seconds = date.secsTo(now);
    if (seconds / 3600 != 0)
        return QString("%1小时前").arg(seconds / 3600);
    if (seconds / 60 != 0)
        return QString("%1分钟前").arg(seconds / 60);
    return seconds != 0 ? QString("%1秒前").arg(seconds) : QString("刚刚");
}

QString dateStringFromLLDate(qint64 milliseconds)
{
    return dateStringFromNSDate(QDateTime::fromMSecsSinceEpoch(milliseconds));
}

QString relativeDateStringFromLLDate(qint64 milliseconds)
{
    return relativeDateStringFromNSDate(QDateTime::fromMSecsSinceEpoch(milliseconds));
}

QString cloudTime(const QDateTime& time)
{
    return time.toString(u"yyyy-MM-dd'T'HH:mm:ss");
}

QString hour()
{
    return platform::timeOfDay().toString("HH");
}

QString weekday(const QDateTime& date)
{
    constexpr std::array names{"星期一", "星期二", "星期三", "星期四", "星期五", "星期六", "星期日"};
    return QString::fromUtf8(names[date.toOffsetFromUtc(8 * 3600).date().dayOfWeek() - 1]);
}

qint64 KRTimeZone::offsetForTimeZone()
{
    return platform::timeOfDay().offsetFromUtc();
}

QString KRTimeZone::serverTimeZoneFormat(qint64 offset)
{
    const qint64 hours = serverTimeZone(offset);
    return (hours > 0 ? '+' : '-') + QString::number(std::abs(hours)).rightJustified(2, '0') + "00";
}

}  // namespace model
