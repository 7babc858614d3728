#include "platform/json.h"
#include "simulator/peers/homenetwork.h"
#include "simulator/peers/phoneline.h"
#include "simulator/peers/whereabouts.h"
#include "simulator/simulator.h"

#include <QJsonArray>

namespace simulator {

namespace {

// What can be made to happen to the home network's hubs.
class Lan : public Peer {
public:
    explicit Lan(Simulator& home)
        : home_(home), household_(home.shared<Household>()), network_(home.shared<HomeNetwork>())
    {
        addControls();
    }

private:
    using Operation = std::function<bool(LanHub&, const QJsonObject&)>;

    // Calls that name a hub by "hub".
    void onHub(const QString& name, Operation operation)
    {
        home_.control().onLater(
            name, [this, operation](const QJsonObject& call, const Control::Answer& answer) {
                for (const auto& lan : hubs_)
                    if (lan->hub().id == call["hub"].toString())
                        return operation(*lan, call) ? answer(true) : answer.fault("The hub can't do that");
                answer.fault("There is no such hub on the home network");
            });
    }

    void addControls()
    {
        // A device is switched on within the hub's reach.
        onHub("bringEndPoint", [](LanHub& lan, const QJsonObject& call) {
            lan.bring(call);
            return true;
        });
        onHub("leaveEndPoint", [](LanHub& lan, const QJsonObject& call) {
            const bool left = lan.remove(call["endPoint"].toString(call["id"].toString()));
            lan.tell(endpointlistchangenofity);
            return left;
        });
        onHub("endAddingAll", [](LanHub& lan, const QJsonObject&) {
            lan.setAddingAll(false);
            lan.tell(endpointaddallstopnotify);
            return true;
        });
        onHub("offerFirmware", [](LanHub& lan, const QJsonObject& call) {
            lan.offer(call["endPoint"].toString(), call["version"].toString(),
                      call["description"].toString());
            return true;
        });
        onHub("syncEndPoint", [](LanHub& lan, const QJsonObject& call) {
            return lan.synchronise(call["endPoint"].toString());
        });
        onHub("loseUpgrades", [](LanHub& lan, const QJsonObject&) {
            lan.loseUpgrades();
            return true;
        });
        onHub("setHubPassword", [](LanHub& lan, const QJsonObject& call) {
            lan.hub().password = platform::textOf(call["password"]);
            return true;
        });
        onHub("refuseRequests", [](LanHub& lan, const QJsonObject& call) {
            static const QHash<QString, std::int16_t> types{{"hello", gatewayquery},
                                                            {"update", gatewaymodifyrequest},
                                                            {"versions", gatewayversionrequest},
                                                            {"upgrade", gatewayupgraderequest},
                                                            {"wifi", gatewaywifisetrequest},
                                                            {"add", endpointaddrequest},
                                                            {"addAll", endpointaddallstartrequest},
                                                            {"rename", endpointmodifyrequest},
                                                            {"remove", endpointremoverequest},
                                                            {"list", endpointlistrequest}};
            const auto type = types.find(call["request"].toString());
            if (type != types.end())
                lan.refuse(*type, call["silent"].toBool() ? LanHub::silence
                                  : call["hold"].toBool() ? LanHub::later
                                                          : call["status"].toInt(1));
            return type != types.end();
        });
        home_.control().on("announceHubs", [this](const QJsonObject&) {
            for (const auto& lan : hubs_)
                lan->announce();
            return int(hubs_.size());
        });
        // Away from home the phone is on the mobile network: no hub hears it, and no camera its search.
        home_.control().on("goAway", [this](const QJsonObject& call) {
            const bool away = call["away"].toBool();
            const bool wasAway = std::exchange(home_.shared<Whereabouts>().away, away);
            for (const auto& lan : hubs_)
                lan->setInReach(!away);
            if (away)
                home_.shared<PhoneLine>().set("wifi", {{"mobile", true}});
            else if (wasAway)
                network_.bringPhoneHome();
            return true;
        });
        home_.control().onLater("addLanHubs", [this](const QJsonObject& call, const Control::Answer& answer) {
            if (call["hubs"].toInt() > network_.room())
                return answer.fault("The home network has no room for so many hubs");
            QJsonArray ids;
            for (auto* hub : household_.addHubs(call["hubs"].toInt(), call["endPointsEach"].toInt())) {
                hub->ability = call["ability"].toInt(hub->ability);
                network_.add(*hub);
                ids.append(hub->id);
            }
            answer(ids);
        });
    }

    Simulator& home_;
    Household& household_;
    HomeNetwork& network_;
    const std::vector<std::unique_ptr<LanHub>>& hubs_ = network_.hubs;
};

const AddPeer<Lan> lan;

}  // namespace

}  // namespace simulator
