/*
 * Simulates sockets and plugs by writing the points of the household's end points. A clock tick
 * adds the energy of one minute to the counters, while reports write voltage, current, power and
 * energy through the household. Reports come from a three-second timer, from a written relay or
 * asking point, or from the control call plugIn. Both ways start from socketOf, which matches an
 * end point to its kind and to the meter kept under its id. The hourly records are invented at the
 * start and again whenever the clock is set, since they are dated back from the present.
 */
#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/peers/clock.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

#include <cmath>

namespace simulator {

namespace {

using namespace std::chrono_literals;

struct Point {
    int id = 0;
    const char* key = "";
    double perUnit = 1;  // steps to a kWh, volt, ampere or watt
};

// A point whose id is 0 doesn't exist for this kind, and the code below tests the id before it
// tells or counts anything.
struct Kind {
    QList<int> types;
    double watts;  // of what is plugged in
    Point relay{}, energy{}, voltage{}, current{}, power{};
    int asking = 0;  // it reports when this point is written; others do so by themselves
};

// A reading is sent as a whole number of steps. A load of 860 W at 220 V draws 3.909 A, so the
// second kind tells "cv" 2200, "ca" 391 and "cw" 8600.
const Kind kinds[] = {
    {.types = {1006, 10516, 10070000}, .watts = 35, .relay = {6, "sw"}, .power = {4, "power"}},
    {.types = {100700003},
     .watts = 860,
     .relay = {1, "Relay_Switch"},
     .energy = {2, "hps", 100},
     .voltage = {6, "cv", 10},
     .current = {7, "ca", 100},
     .power = {8, "cw", 10},
     .asking = 3},
    {.types = {100700007},
     .watts = 1500,
     .relay = {3, "switch"},
     .energy = {4, "electricity", 10},
     .voltage = {1, "voltage", 10},
     .current = {2, "current", 10000}},
};

// For how many minutes of each hour of the day the loads have run in the past.
constexpr int minutesRun[24] = {10, 6,  4,  4, 4,  6,  20, 32, 18, 8,  8,  12,
                                24, 20, 10, 8, 10, 18, 34, 44, 48, 42, 30, 16};
constexpr int hoursOfHistory = 35 * 24;

QByteArray textOf(const Point& point, double steps)
{
    return platform::writeJson(QJsonObject{{point.key, qint64(std::llround(steps))}});
}

// Sockets and plugs: what they draw follows their relay, and those with a meter count it.
class Sockets : public Peer, public platform::Owner {
public:
    explicit Sockets(Simulator& home) : household_(home.shared<Household>())
    {
        inventHistories();
        auto& clock = home.shared<Clock>();
        clock.watchSetting([this] { inventHistories(); });
        clock.watch([this](const QDateTime& minute) {
            forEach([&](const Socket& socket) { count(socket, minute); });
        });
        household_.watch([this](const Change& change) { answer(change); });
        // Kinds that are asked stay silent here, and so do those without a meter or with an open
        // relay. Switching off is still told, by the answer to the change of the relay.
        platform::every(this, 3s, [this] {
            forEach([this](const Socket& socket) {
                if (socket.kind.energy.id && !socket.kind.asking && socket.isOn())
                    report(socket);
            });
        });
        home.control().onLater("plugIn", [this](const QJsonObject& call, const Control::Answer& answer) {
            const auto socket = find(call["accessId"].toString(), call["endPoint"].toString());
            if (!socket)
                return answer.fault("There is no such socket");
            // A given load replaces that of the kind from now on and stops the swaying, so that
            // readings can be foretold. Negative numbers count as 0, and an open relay still draws
            // nothing.
            socket->meter.steadyWatts = std::max(0.0, platform::numberOf(call["watts"]));
            report(*socket);
            answer(true);
        });
    }

private:
    struct Meter {
        std::optional<double> steadyWatts;
        double uncounted = 0;  // steps of the energy counter
        int measurings = 0;
        QHash<int, QByteArray> told;
    };
    struct Socket {
        Hub& hub;
        EndPoint& endPoint;
        const Kind& kind;
        Meter& meter;

        QJsonValue value(const Point& point) const
        {
            return platform::parseJson(endPoint.points.at(point.id).value)[point.key];
        }
        bool isOn() const { return platform::boolOf(value(kind.relay)); }
        double watts() const { return isOn() ? meter.steadyWatts.value_or(kind.watts) : 0; }
    };

    // The result only refers to the hub, the end point and the meter, so it is made afresh for
    // each piece of work and not kept. An end point without the relay's point is no socket,
    // because every reading starts from the relay.
    std::optional<Socket> socketOf(Hub& hub, EndPoint& endPoint)
    {
        for (const auto& kind : kinds) {
            if (kind.types.contains(endPoint.type) && endPoint.points.contains(kind.relay.id))
                return Socket{hub, endPoint, kind, meters_[endPoint.id]};
        }
        return {};
    }

    std::optional<Socket> find(const QString& accessId, const QString& endPointId)
    {
        auto* hub = household_.hubWithAccessId(accessId);
        auto* endPoint = hub ? hub->endPoint(endPointId) : nullptr;
        return endPoint ? socketOf(*hub, *endPoint) : std::nullopt;
    }

    void forEach(const std::function<void(const Socket&)>& work)
    {
        for (const auto& hub : household_.hubs()) {
            for (auto& endPoint : hub->endPoints) {
                if (const auto socket = socketOf(*hub, endPoint))
                    work(*socket);
            }
        }
    }

    // Only the asking point, or the relay where there is none, brings a report. The points that a
    // report writes are others, so a report doesn't bring forth the next one.
    void answer(const Change& change)
    {
        const auto socket = socketOf(change.hub, change.endPoint);
        if (!socket || change.point != (socket->kind.asking ? socket->kind.asking : socket->kind.relay.id))
            return;
        // The report is posted with the ids instead of references, and the socket is looked up
        // again, since the hub or end point may be gone by then.
        platform::post(this, [this, accessId = change.hub.accessId, id = change.endPoint.id] {
            if (const auto still = find(accessId, id))
                report(*still);
        });
    }

    // What has changed since it last told; one that is asked tells all of its present readings.
    void report(const Socket& socket)
    {
        if (!socket.hub.online || !socket.endPoint.online)
            return;
        const auto& kind = socket.kind;
        auto& meter = socket.meter;
        // The sway lies between -1 and 1 and moves on with each report. The first is sin(1.7) =
        // 0.992, which turns 220 V into 221.4 V and 860 W into 877.1 W.
        const double sway = meter.steadyWatts || !kind.voltage.id ? 0 : std::sin(1.7 * ++meter.measurings);
        const double volts = 220 + 1.4 * sway, watts = socket.watts() * (1 + 0.02 * sway);
        const auto tell = [&](const Point& point, double units, bool always) {
            const auto text = textOf(point, units * point.perUnit);
            // The exchange stands before "always" so that the told text is renewed even when the
            // report is due anyway. For a missing point neither is reached.
            if (point.id && (std::exchange(meter.told[point.id], text) != text || always))
                household_.change(socket.hub.accessId, socket.endPoint.id, point.id, text);
        };
        tell(kind.voltage, volts, kind.asking);
        tell(kind.current, watts / volts, kind.asking);
        tell(kind.power, watts, kind.asking);
        // The counter already holds steps, so the division only cancels the multiplication in
        // tell.
        if (kind.energy.id)
            tell(kind.energy, socket.value(kind.energy).toDouble() / kind.energy.perUnit, false);
    }

    // A minute has passed. The cloud gets the counter each hour; phones hear of it with the next report.
    static void count(const Socket& socket, const QDateTime& minute)
    {
        const auto& energy = socket.kind.energy;
        if (!energy.id)
            return;
        auto& counter = socket.endPoint.points.at(energy.id);
        auto& uncounted = socket.meter.uncounted;
        // Watts over one minute become kWh and then steps. With 860 W and 100 steps to a kWh that
        // is 1.433 a minute: the counter grows by 1, 1 and 2 in three minutes, and 0.3 is carried
        // over.
        uncounted += socket.watts() / 1000 / 60 * energy.perUnit;
        // The small addition lets a sum that rounding left just below a whole step count as that
        // step.
        const double steps = std::floor(uncounted + 1e-6);
        uncounted -= steps;
        counter.value = textOf(energy, socket.value(energy).toDouble() + steps);
        // The record is taken after the counter has grown, so it includes the minute that ends the
        // hour.
        if (minute.time().minute() == 0)
            counter.records.push_back({minute, counter.value, {}});
    }

    // A record for each hour, leading up to the present counter.
    void inventHistories()
    {
        const auto now = platform::timeOfDay();
        const QDateTime lastHour(now.date(), QTime(now.time().hour(), 0));
        forEach([&](const Socket& socket) {
            const auto& energy = socket.kind.energy;
            if (!energy.id)
                return;
            socket.meter.uncounted = 0;
            auto& records = socket.endPoint.points.at(energy.id).records;
            records.clear();
            double counter = socket.value(energy).toDouble();
            // Goes back from the present counter, taking off what each hour has used, and ends
            // after 840 records or before the counter would fall below 0. For the 860 W plug, 44
            // minutes in the hour 19 are 63 steps, so the record of 18:00 is that much lower than
            // the one of 19:00.
            for (int back = 0; back < hoursOfHistory && counter >= 0; ++back) {
                const auto time = lastHour.addSecs(-3600 * back);
                records.push_back({time, textOf(energy, counter), {}});
                counter -= socket.kind.watts / 1000 * minutesRun[time.time().hour()] / 60 * energy.perUnit;
            }
            // The oldest must come first, because count appends the new hours at the end.
            std::ranges::reverse(records);
        });
    }

    Household& household_;
    // References to the meters stay valid while others are added, which a std::map grants.
    std::map<QString, Meter> meters_;  // by end point
};

const AddPeer<Sockets> sockets;

}  // namespace

}  // namespace simulator
