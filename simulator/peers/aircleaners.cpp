#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/peers/clock.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

#include <cmath>

namespace simulator {

namespace {

constexpr int airCleaner = 10000002;
enum Point { Power = 1, Mode = 2, FanSpeed = 3, Pm25 = 6, Countdown = 7, FilterAge = 8 };

constexpr int cleanAir = 12, uncleanedAir = 152;
constexpr int minutesBetweenReadings = 10;

QJsonValue valueOf(const EndPoint& cleaner, Point point)
{
    return platform::parseJson(cleaner.points.at(point).value);
}

// Air cleaners, by the home's clock: while one runs, its room's air gets better, its filter older and its
// timer runs down.
class AirCleaners : public Peer, public platform::Owner {
public:
    explicit AirCleaners(Simulator& home) : household_(home.shared<Household>())
    {
        inventHistories();
        auto& clock = home.shared<Clock>();
        clock.watchSetting([this] { inventHistories(); });
        clock.watch([this](const QDateTime& minute) {
            ++minutes_;
            forEach([&](Hub& hub, EndPoint& cleaner) { passMinute(hub, cleaner, minute); });
        });
        household_.watch([this](const Change& change) {
            if (change.endPoint.type == airCleaner)
                answer(change);
        });
    }

private:
    void forEach(const std::function<void(Hub&, EndPoint&)>& work)
    {
        for (const auto& hub : household_.hubs()) {
            for (auto& endPoint : hub->endPoints) {
                if (endPoint.type == airCleaner && endPoint.online && hub->online)
                    work(*hub, endPoint);
            }
        }
    }

    // Choosing a mode switches it on, and switching it off ends its timer.
    void answer(const Change& change)
    {
        const auto tellSoon = [&](Point point, const QJsonObject& value) {
            if (valueOf(change.endPoint, point) == value)
                return;
            platform::post(this, [=, this, accessId = change.hub.accessId, id = change.endPoint.id] {
                household_.change(accessId, id, point, platform::writeJson(value));
            });
        };
        if (change.point == Mode)
            tellSoon(Power, {{"power", true}});
        else if (change.point == Power && !valueOf(change.endPoint, Power)["power"].toBool())
            tellSoon(Countdown, {{"hour", 0}, {"min", 0}});
    }

    void passMinute(Hub& hub, EndPoint& cleaner, const QDateTime& minute)
    {
        const auto tell = [&](Point point, const QJsonObject& value) {
            if (valueOf(cleaner, point) == value)
                return;
            household_.change(hub.accessId, cleaner.id, point, platform::writeJson(value));
            cleaner.points.at(point).records.back().time = minute;  // the clock may have been moved past it
        };
        const bool isOn = valueOf(cleaner, Power)["power"].toBool();
        if (minutes_ % minutesBetweenReadings == 0) {
            const int pm = valueOf(cleaner, Pm25)["PM25"].toInt();
            const double rate = isOn ? 0.05 * valueOf(cleaner, FanSpeed)["fanspeed"].toInt() : 0.02;
            tell(Pm25, {{"PM25", pm + int(std::lround(rate * ((isOn ? cleanAir : uncleanedAir) - pm)))}});
        }
        if (!isOn)
            return;
        if (minutes_ % 60 == 0)
            tell(FilterAge, {{"age", valueOf(cleaner, FilterAge)["age"].toInt() + 1}});
        const auto timer = valueOf(cleaner, Countdown);
        const int left = 60 * timer["hour"].toInt() + timer["min"].toInt() - 1;
        if (left >= 0)
            tell(Countdown, {{"hour", left / 60}, {"min", left % 60}});
        if (left == 0)
            tell(Power, {{"power", false}});
    }

    // One that runs has done so for three hours, and has brought the air down to its present reading.
    void inventHistories()
    {
        constexpr int readings = 180 / minutesBetweenReadings;
        const auto now = platform::timeOfDay();
        forEach([&](Hub&, EndPoint& cleaner) {
            auto& power = cleaner.points.at(Power);
            auto& records = cleaner.points.at(Pm25).records;
            power.records = {{now.addSecs(-60 * readings * minutesBetweenReadings), power.value, {}}};
            records.clear();
            const double present = std::max(1, valueOf(cleaner, Pm25)["PM25"].toInt());
            for (int back = readings; back >= 0; --back) {
                const double pm = present + (uncleanedAir - present) * std::pow(double(back) / readings, 2);
                records.push_back({now.addSecs(-60 * back * minutesBetweenReadings),
                                   platform::writeJson(QJsonObject{{"PM25", int(pm)}}),
                                   {}});
            }
        });
    }

    Household& household_;
    int minutes_ = 0;
};

const AddPeer<AirCleaners> airCleaners;

}  // namespace

}  // namespace simulator
