#include "simulator/peers/clock.h"

#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/peers/phoneline.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

constexpr qint64 mostMinutesTold = 366 * 24 * 60;

qint64 presentMinute()
{
    return platform::timeOfDay().toSecsSinceEpoch() / 60;
}

}  // namespace

Clock::Clock(Simulator& home) : minute_(presentMinute())
{
    platform::every(this, std::chrono::seconds(1), [this] { catchUp(); });
    const auto onChange = [&](const QString& name, std::function<QJsonValue()> then) {
        home.control().onLater(name, [=, this](const QJsonObject& call, const Control::Answer& answer) {
            if (change(call))
                answer(then());
            else
                answer.fault("A time reads like 2016-05-03T07:59");
        });
    };
    // The phone's clock is left behind, and its requests are refused when it is too far off.
    onChange("clock", [] { return true; });
    onChange("timeOfDay", [this, &phone = home.shared<PhoneLine>()] {
        const auto now = platform::timeOfDay();
        phone.set("clock", stands_ ? QJsonObject{{"stands", now.toMSecsSinceEpoch()}}
                                   : QJsonObject{{"ahead", QDateTime::currentDateTime().msecsTo(now)}});
        return now.toString(Qt::ISODate);
    });
}

// Setting the clock runs nothing; time that passes does.
bool Clock::change(const QJsonObject& call)
{
    if (call.contains("time")) {
        const auto time = QDateTime::fromString(call["time"].toString(), Qt::ISODate);
        if (!time.isValid())
            return false;
        stands_ = platform::boolOf(call["stands"]);
        platform::setTimeOfDay(time, stands_ ? platform::Hands::Stand : platform::Hands::Run);
        minute_ = presentMinute();
        for (const auto& watcher : settingWatchers_)
            watcher();
    }
    platform::moveTimeOfDay(platform::integerOf(call["seconds"]));
    catchUp();
    return true;
}

void Clock::catchUp()
{
    const auto present = presentMinute();
    for (minute_ = std::clamp(minute_, present - mostMinutesTold, present); minute_ < present;) {
        const auto minute = QDateTime::fromSecsSinceEpoch(++minute_ * 60);
        for (const auto& watcher : watchers_)
            watcher(minute);
    }
}

}  // namespace simulator
