#include "simulator/peers/homenetwork.h"

#include "platform/json.h"
#include "platform/settings.h"
#include "simulator/network.h"
#include "simulator/peers/controlport.h"
#include "simulator/peers/phoneline.h"
#include "simulator/simulator.h"

namespace simulator {

HomeNetwork::HomeNetwork(Simulator& home) : home_(home)
{
    const auto known = dataObject("home.json")["wifi"].toObject();
    wifi = {known["name"].toString(), known["password"].toString()};
    for (const auto& hub : home.shared<Household>().hubs())
        if (!hub->address.isEmpty())
            hubs.push_back(std::make_unique<LanHub>(home, *hub));

    home.control().on("wifi", [this](const QJsonObject& call) {
        if (call.contains("password"))
            wifi.password = platform::textOf(call["password"]);
        if (call.contains("name"))
            wifi.name = platform::textOf(call["name"]);
        return QJsonObject{{"name", wifi.name}, {"password", wifi.password}};
    });
    home.control().on("join", [this](const QJsonObject& call) {
        const auto name = call.contains("name") ? platform::textOf(call["name"]) : wifi.name;
        home_.shared<PhoneLine>().set("wifi", {{"name", name}});
        return name;
    });
}

int HomeNetwork::room() const
{
    return lastDevice - firstDevice - int(hubs.size());  // the last address is the Wi-Fi module's
}

LanHub& HomeNetwork::add(Hub& hub)
{
    auto& ports = home_.shared<ControlPorts>();
    hub.address = QStringLiteral("10.77.0.%1").arg(firstDevice + int(hubs.size()));
    if (hub.password.isEmpty())
        hub.password = platform::settingText("hub.password");
    hub.serial = "SH" + hub.id;
    ports.open(hub);
    return *hubs.emplace_back(std::make_unique<LanHub>(home_, hub));
}

void HomeNetwork::bringPhoneHome()
{
    home_.shared<PhoneLine>().set("wifi", {{"name", wifi.name}});
}

}  // namespace simulator
