#include "platform/json.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

#include <QScopedValueRollback>

namespace simulator {

namespace {

constexpr int dimmableLight = 10050000, curtainMotor = 10060002;
enum MotorPoint {
    Moves = 1,
    Reverse = 2,
    Opening = 3,
    Reset = 4,
    Speed = 7,
    ByHand = 8,
    Sync = 9,
    Slow = 10
};
constexpr int unknownTravel = 101;
constexpr int stepTimes[] = {1000, 600, 400, 250};  // milliseconds for a tenth of the way, by speed

QJsonValue valueOf(const EndPoint& endPoint, int point, const char* key)
{
    const auto found = endPoint.points.find(point);
    return found != endPoint.points.end() ? platform::parseJson(found->second.value)[key] : QJsonValue();
}

// A light comes on when it is dimmed.
class DimmableLights : public Peer, public platform::Owner {
public:
    explicit DimmableLights(Simulator& home)
    {
        auto& household = home.shared<Household>();
        household.watch([this, &household](const Change& change) {
            if (change.endPoint.type != dimmableLight || change.point != 2 ||
                valueOf(change.endPoint, 1, "sw").toBool())
                return;
            platform::post(this, [&household, accessId = change.hub.accessId, id = change.endPoint.id] {
                household.change(accessId, id, 1, R"({"sw":true})");
            });
        });
    }
};

// A curtain motor takes its time, and tells its opening at each tenth of the way.
class CurtainMotors : public Peer, public platform::Owner {
public:
    explicit CurtainMotors(Simulator& home) : household_(home.shared<Household>())
    {
        household_.intercept([this](const Change& command) {
            return command.endPoint.type == curtainMotor && !isTelling_ && take(command);
        });
        home.control().onLater("curtain", [this](const QJsonObject& call, const Control::Answer& answer) {
            auto* hub = household_.hubWithAccessId(call["accessId"].toString());
            const auto* endPoint = hub ? hub->endPoint(call["endPoint"].toString()) : nullptr;
            if (!endPoint || endPoint->type != curtainMotor)
                return answer.fault("There is no such curtain motor");
            auto& motor = motorOf(*hub, *endPoint);
            if (call.contains("step"))
                motor.stepTime = int(platform::integerOf(call["step"]));
            if (call.contains("opening"))
                standAt(motor, int(platform::integerOf(call["opening"])));
            answer(QJsonObject{{"opening", motor.opening}, {"target", motor.target}});
        });
    }

private:
    struct Motor {
        QString accessId, id;
        int opening, target;
        int speed;
        std::optional<int> stepTime{};
        platform::TimerId next = 0;
    };

    Motor& motorOf(const Hub& hub, const EndPoint& endPoint)
    {
        const int opening = valueOf(endPoint, Opening, "setloc").toInt();
        const Motor found{hub.accessId, endPoint.id, opening, opening,
                          valueOf(endPoint, Speed, "speed").toInt()};
        return motors_.try_emplace(hub.accessId + endPoint.id, found).first->second;
    }

    // A target is no opening yet, so it is kept from those who watch.
    bool take(const Change& command)
    {
        auto& motor = motorOf(command.hub, command.endPoint);
        platform::post(this, [this, &motor, point = command.point,
                              value = platform::parseJson(command.value)] { obey(motor, point, value); });
        return command.point == Opening;
    }

    void obey(Motor& motor, int point, const QJsonValue& command)
    {
        if (point == Moves) {
            const int move = command["control"].toInt();
            runTo(motor, move == 1 ? 100 : move == 2 ? 0 : motor.opening);
        } else if (point == Opening) {
            runTo(motor, std::clamp(command["setloc"].toInt(), 0, 100));
        } else if (point == Speed) {
            motor.speed = command["speed"].toInt();
        } else if (point == Reverse && motor.opening != unknownTravel) {
            standAt(motor, 100 - motor.opening);
        } else if (point == Sync) {
            standAt(motor, motor.opening);
        } else if (point == Reset) {
            standAt(motor, unknownTravel);
            tell(motor, Speed, {{"speed", motor.speed = 2}});
            tell(motor, ByHand, {{"hand_auto", true}});
            tell(motor, Slow, {{"slowstart", false}});
        }
    }

    void standAt(Motor& motor, int opening)
    {
        platform::cancel(motor.next);
        motor.opening = motor.target = opening;
        tell(motor, Opening, {{"setloc", opening}});
    }

    void runTo(Motor& motor, int target)
    {
        platform::cancel(motor.next);
        motor.target = target;
        if (motor.opening == target)
            return;
        const int from = motor.opening == unknownTravel ? 50 : motor.opening;
        motor.opening =
            target > from ? std::min(target, from / 10 * 10 + 10) : std::max(target, (from - 1) / 10 * 10);
        tell(motor, Opening, {{"setloc", motor.opening}});
        const platform::Ms time(motor.stepTime.value_or(stepTimes[std::clamp(motor.speed, 1, 4) - 1]));
        motor.next = platform::after(this, time, [this, &motor] { runTo(motor, motor.target); });
    }

    void tell(const Motor& motor, int point, const QJsonObject& value)
    {
        const QScopedValueRollback telling(isTelling_, true);
        household_.change(motor.accessId, motor.id, point, platform::writeJson(value));
    }

    Household& household_;
    std::map<QString, Motor> motors_;
    bool isTelling_ = false;
};

const AddPeer<DimmableLights> lights;
const AddPeer<CurtainMotors> curtains;

}  // namespace

}  // namespace simulator
