#pragma once

#include <QDateTime>

namespace simulator {

// The time of a condition: "0 minute hour day month weekday", Sunday being 1. A field is "*" or numbers and
// ranges joined by commas, and either the day or the weekday is "?". Common schedulers such as Quartz read it
// the same, but for periods: here two ranges as minute and hour are one, and "45-15 8-9" lasts from 08:45 to
// the end of 09:15, while they take each field by itself. A text that can't be read never holds.
class Cron {
public:
    explicit Cron(const QString& text);

    bool holdsAt(const QDateTime& time) const;
    bool beginsAt(const QDateTime& minute) const;

private:
    enum Field { Second, Minute, Hour, Day, Month, Weekday };
    struct Range {
        int first, last;
    };

    bool has(Field field, int value) const;

    QList<QList<Range>> fields_;
    std::optional<Range> period_;  // minutes of the day
};

}  // namespace simulator
