#include "devices/air/cleanerstate.h"

#include "model/reading.h"
#include "platform/json.h"

namespace devices::air {

using platform::boolOf;
using platform::integerOf;

namespace {

constexpr qint64 ageWhenUsedUp = 2000;

QString countdownText(qint64 hourInt, qint64 minInt)
{
    if (hourInt < 0 || minInt < 0)
        return {};
    if (hourInt == 1 && minInt == 0)
        return QStringLiteral("60分钟");
    return (hourInt ? QStringLiteral("%1小时").arg(hourInt) : QString()) +
           (minInt ? QStringLiteral("%1分钟").arg(minInt) : QString());
}

}  // namespace

void CleanerState::take(const QJsonObject& report, int dpId)
{
    switch (dpId) {
        case Power:
            if (power == true && !boolOf(report["power"]))
                timeOff.clear();  // the countdown ends with the power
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
                pmStr = model::readingText(report["PM25"]);
            break;
        case Countdown:
            timeOff = countdownText(integerOf(report["hour"]), integerOf(report["min"]));
            break;
        case FilterAge:
            if (report.contains("age")) {
                const auto ageInt = std::clamp<qint64>(integerOf(report["age"]), 0, ageWhenUsedUp);
                agePer = int((ageWhenUsedUp - ageInt) * 100 / ageWhenUsedUp);
            }
            break;
    }
}

}  // namespace devices::air
