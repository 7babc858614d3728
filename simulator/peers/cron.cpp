#include "simulator/peers/cron.h"

#include <QRegularExpression>

namespace simulator {

namespace {

int minuteOfDay(const QDateTime& time)
{
    return time.time().msecsSinceStartOfDay() / 60000;
}

}  // namespace

Cron::Cron(const QString& text)
{
    static const QRegularExpression range("^(\\d{1,2})(?:-(\\d{1,2}))?$");
    static constexpr Range limits[]{{0, 0}, {0, 59}, {0, 23}, {1, 31}, {1, 12}, {1, 7}};
    const auto words = text.split(' ', Qt::SkipEmptyParts);
    if (words.size() != Weekday + 1 || words[Second] != "0" || words.count("?") != 1)
        return;
    QList<QList<Range>> fields;
    for (const auto& word : words) {
        const auto [least, greatest] = limits[fields.size()];
        auto& ranges = fields.emplace_back();
        for (const auto& entry : word.split(',')) {
            const auto found = range.match(entry);
            if (found.hasMatch())
                ranges.append({found.captured(1).toInt(), found.captured(found.lastCapturedIndex()).toInt()});
            else if (word == '*' || word == '?')
                ranges.append({least, greatest});
            else
                return;
            const auto [first, last] = ranges.last();
            if (std::min(first, last) < least || std::max(first, last) > greatest)
                return;
        }
    }
    fields_ = fields;
    const auto isOneRange = [&](Field field) {
        return fields[field].size() == 1 && words[field].contains('-');
    };
    if (isOneRange(Minute) && isOneRange(Hour)) {
        const auto minutes = fields[Minute][0], hours = fields[Hour][0];
        period_ = {hours.first * 60 + minutes.first, hours.last * 60 + minutes.last};
    }
}

bool Cron::has(Field field, int value) const
{
    return std::ranges::any_of(fields_.value(field), [=](const Range& range) {
        return value >= range.first && value <= range.last;
    });
}

bool Cron::holdsAt(const QDateTime& time) const
{
    const auto date = time.date();
    const int minute = minuteOfDay(time);
    return has(Day, date.day()) && has(Month, date.month()) && has(Weekday, date.dayOfWeek() % 7 + 1) &&
           (period_ ? minute >= period_->first && minute <= period_->last
                    : has(Hour, minute / 60) && has(Minute, minute % 60));
}

bool Cron::beginsAt(const QDateTime& minute) const
{
    return holdsAt(minute) && (!period_ || minuteOfDay(minute) == period_->first);
}

}  // namespace simulator
