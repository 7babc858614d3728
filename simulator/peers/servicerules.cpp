#include "simulator/peers/servicerules.h"

#include "platform/json.h"
#include "simulator/peers/clock.h"
#include "simulator/peers/household.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {
constexpr qint64 minutesOfDay = 24 * 60;
}

ServiceRules::ServiceRules(Simulator& home)
    : mall_(home.shared<Mall>()), automation_(home.shared<Automation>())
{
    home.shared<Household>().watch([this](const Change&) { follow(); });
    home.shared<Clock>().watch([this](const QDateTime&) { age(1); });
    home.control().on("ageServices", [this](const QJsonObject& call) {
        age(std::max<qint64>(0, platform::integerOf(call["days"])) * minutesOfDay);
        return true;
    });
}

void ServiceRules::keep(int bill, const QJsonObject& lineConfig)
{
    const auto& bought = mall_.bills.at(bill);
    const QJsonValue pattern = mall_.goodsWithId(bought.members["goodsId"].toString()).value("template");
    const auto when = pattern["condition"][0];
    QJsonArray actions, alerts;
    for (const QJsonValue device : lineConfig["actions"].toArray())
        actions += QJsonObject{{"dest", device}, {"cmd", pattern["actions"][0]["cmd"]}};
    for (const QJsonValue alert : lineConfig["alerts"].toArray())
        if (platform::boolOf(alert["enable"]))
            alerts += alert;

    auto& service = services_[bill];
    service.config = lineConfig;
    service.condition = {{"method", when["method"]},
                         {"args", QJsonArray{QJsonObject{{"data", lineConfig["condition"][0].toObject()}},
                                             QJsonObject{{"data", when["value"]}}}}};
    service.mode = {bought.owner, {}, {{"actions", actions}, {"alerts", alerts}}};
    service.held = automation_.holds(service.condition);
}

QJsonObject ServiceRules::configOf(int bill) const
{
    return services_.contains(bill) ? services_.at(bill).config : QJsonObject();
}

Possession* ServiceRules::running(int bill)
{
    const auto found = mall_.bills.find(bill);
    return found != mall_.bills.end() && found->second.members["status"] == activated ? &found->second
                                                                                      : nullptr;
}

// A service runs when its condition comes true.
void ServiceRules::follow()
{
    for (auto& [bill, service] : services_) {
        const bool held = std::exchange(service.held, automation_.holds(service.condition));
        if (service.held && !held && running(bill))
            platform::post(this, [this, mode = service.mode] { automation_.run(mode); });
    }
}

void ServiceRules::age(qint64 minutes)
{
    for (auto& [id, service] : services_) {
        auto* bill = running(id);
        if (!bill || (service.minutes += minutes) < minutesOfDay)
            continue;
        const auto left = bill->members["remainderNum"].toInteger();
        const auto used = std::min(left, service.minutes / minutesOfDay);
        service.minutes %= minutesOfDay;
        bill->members["remainderNum"] = left - used;
        bill->members["consumNum"] = bill->members["consumNum"].toInteger() + used;
        if (used == left)
            bill->members["status"] = expired;
    }
}

}  // namespace simulator
