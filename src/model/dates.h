#pragma once

#include "platform/timeofday.h"

// Times as the user reads them, in the phone's time zone.
namespace model {

// "1秒前", "15分钟前", "今天 09:05", "昨天 23:59", "3月1日 08:00" or with its year.
QString dateStringFromNSDate(QDateTime date, const QDateTime& now = platform::timeOfDay());
// Only the largest unit: "2年前", "前天", "3小时前", "刚刚".
QString relativeDateStringFromNSDate(QDateTime date, const QDateTime& now = platform::timeOfDay());
// The same for a time in milliseconds since 1970.
QString dateStringFromLLDate(qint64 milliseconds);
QString relativeDateStringFromLLDate(qint64 milliseconds);
// As the cloud takes times, such as the ends of a history: "2015-07-01T08:30:00".
QString cloudTime(const QDateTime& time);

QString hour();                          // of now, "00" to "23"
QString weekday(const QDateTime& date);  // "星期一", as in China

// The distance to UTC, as hubs are told.
namespace KRTimeZone {
qint64 offsetForTimeZone();  // in seconds
// In whole hours.
inline qint64 serverTimeZone(qint64 offset = offsetForTimeZone())
{
    return offset / 3600;
}
inline qint64 currentTimeZone(qint64 offset = offsetForTimeZone())
{
    return serverTimeZone(offset) + 12;
}
QString serverTimeZoneFormat(qint64 offset = offsetForTimeZone());  // "+0800", always full hours
}  // namespace KRTimeZone

}  // namespace model
