#include "devices/air/cleanerstate.h"

#include "platform/json.h"

namespace devices::air {

using platform::boolOf;
using platform::integerOf;

namespace {

constexpr qint64 ageWhenUsedUp = 2000;

QString countdownText(qint64 hours, qint64 minutes)
{
    if (hours < 0 || minutes < 0)
        return {};
    if (hours == 1 && minutes == 0)
        return QStringLiteral("60分钟");
    return (hours ? QStringLiteral("%1小时").arg(hours) : QString()) +
           (minutes ? QStringLiteral("%1分钟").arg(minutes) : QString());
}

}  // namespace

void CleanerState::take(const QJsonObject& report, int dpId)
{
    switch (dpId) {
        case Power:
            power = boolOf(report["power"]);
            break;
        case Mode:
            level = report["mode"].toString(level);
            break;
        case FanSpeed:
            fanspeed = int(integerOf(report["fanspeed"]));
            break;
        case Anion:
            anion = boolOf(report["anion"]);
            break;
        case UvLamp:
            uv = boolOf(report["UV"]);
            break;
        case Pm25:
            if (report.contains("PM25"))
                pmStr = platform::textOf(report["PM25"]);
            break;
        case Countdown:
            timeOff = countdownText(integerOf(report["hour"]), integerOf(report["min"]));
            break;
        case FilterAge:
            if (report.contains("age")) {
                const auto age = std::clamp<qint64>(integerOf(report["age"]), 0, ageWhenUsedUp);
                filterLife = int((ageWhenUsedUp - age) * 100 / ageWhenUsedUp);
            }
            break;
    }
}

}  // namespace devices::air
