#include "platform/json.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

constexpr int doorSensor = 10080000;
constexpr int tapSensor = 10180002;

// What people do in a home, each in one short call.
class ByHand : public Peer {
public:
    explicit ByHand(Simulator& home) : household_(home.shared<Household>())
    {
        auto& control = home.control();
        for (const bool open : {true, false})
            control.onLater(open ? "openDoor" : "closeDoor", [=, this](const auto& call, const auto& answer) {
                report(doorSensor, call, answer,
                       [open](const auto&) { return QJsonObject{{"alarm", open}}; });
            });
        control.onLater("tap", [this](const QJsonObject& call, const Control::Answer& answer) {
            const auto times = call.contains("times") ? int(platform::integerOf(call["times"])) : 2;
            if (times < 2 || times > 6)
                return answer.fault("The sensor counts two to six taps");
            report(tapSensor, call, answer, [&](const EndPoint& sensor) { return taps(sensor, times); });
        });
    }

private:
    // Two and three taps mean "on" (21, 31) and "off" (22, 32) in turn.
    QJsonObject taps(const EndPoint& sensor, int times)
    {
        if (times > 3)
            return {{"mtap", times}};
        bool& on = switchedOn_[{sensor.id, times}];
        on = !on;
        return {{"mtap", times * 10 + (on ? 1 : 2)}};
    }

    // The named sensor of a type, or else the first whose hub is on line, reports on its first data point.
    void report(int type, const QJsonObject& call, const Control::Answer& answer,
                const std::function<QJsonObject(const EndPoint&)>& valueOf)
    {
        const bool named = call.contains("endPoint") || call.contains("device");
        for (const auto& hub : household_.hubs()) {
            for (const auto& sensor : hub->endPoints) {
                const bool isMeant =
                    named ? &sensor == hub->endPoint(call["endPoint"].toString()) : hub->online;
                if (sensor.type != type || !isMeant)
                    continue;
                const auto value = valueOf(sensor);
                household_.change(hub->accessId, sensor.id, 1, platform::writeJson(value));
                return answer(value);
            }
        }
        answer.fault("There is no such sensor");
    }

    Household& household_;
    std::map<std::pair<QString, int>, bool> switchedOn_;
};

const AddPeer<ByHand> byHand;

}  // namespace

}  // namespace simulator
