#include "platform/json.h"
#include "simulator/network.h"
#include "simulator/peers/controlport.h"
#include "simulator/peers/lanhub.h"
#include "simulator/simulator.h"

#include <QJsonArray>
#include <QNetworkDatagram>

namespace simulator {

namespace {

constexpr quint16 handOverPort = 19980;

// The home network's hubs, and a new one that waits for the name and the password of the home Wi-Fi.
class Lan : public Peer {
public:
    explicit Lan(Simulator& home) : home_(home), household_(home.shared<Household>())
    {
        for (const auto& hub : household_.hubs())
            if (!hub->address.isEmpty())
                hubs_.push_back(std::make_unique<LanHub>(home, *hub));
        newHub_.bind(QHostAddress::AnyIPv4, handOverPort);
        QObject::connect(&newHub_, &QUdpSocket::readyRead, &newHub_, [this] { hearHandOver(); });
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
                                                            {"remove", endpointremoverequest}};
            const auto type = types.find(call["request"].toString());
            if (type != types.end())
                lan.refusals[*type] = call["silent"].toBool() ? LanHub::silence : call["status"].toInt(1);
            return type != types.end();
        });
        home_.control().on("announceHubs", [this](const QJsonObject&) {
            for (const auto& lan : hubs_)
                lan->announce();
            return int(hubs_.size());
        });
        // Away from home the phone hears no hub.
        home_.control().on("goAway", [this](const QJsonObject& call) {
            for (const auto& lan : hubs_)
                lan->setHeard(!call["away"].toBool());
            return true;
        });
        home_.control().onLater("addLanHubs", [this](const QJsonObject& call, const Control::Answer& answer) {
            if (firstDevice + int(hubs_.size()) + call["hubs"].toInt() > lastDevice)
                return answer.fault("The home network has no room for so many hubs");
            QJsonArray ids;
            for (auto* hub : household_.addHubs(call["hubs"].toInt(), call["endPointsEach"].toInt())) {
                hub->ability = call["ability"].toInt(hub->ability);
                addToNetwork(*hub);
                ids.append(hub->id);
            }
            answer(ids);
        });
        // What the new hub has been told, and how it answers from now on.
        home_.control().on("newHub", [this](const QJsonObject& call) {
            if (call.contains("status"))
                newHubStatus_ = call["status"].toInt();
            return heard_;
        });
    }

    void addToNetwork(Hub& hub)
    {
        hub.address = QStringLiteral("10.77.0.%1").arg(firstDevice + int(hubs_.size()));
        hub.password = household_.hubs().front()->password;
        hub.serial = "SH" + hub.id;
        hubs_.push_back(std::make_unique<LanHub>(home_, hub));
        home_.shared<ControlPorts>().open(hub);
    }

    void hearHandOver()
    {
        while (newHub_.hasPendingDatagrams()) {
            const auto datagram = newHub_.receiveDatagram();
            const auto data = datagram.data();
            const byte_view frame(reinterpret_cast<const std::uint8_t*>(data.data()), size_t(data.size()));
            packet_header header;
            if (ParserPacketHeader(frame, header) != 0 || header.version != packet_version_wifi)
                continue;
            const auto told = ParserMessage(frame.subspan(packet_header_size));
            if (!told || told->type != wificonfigsetrequest)
                continue;
            heard_ = {{"frames", heard_["frames"].toInt() + 1},
                      {"name", QString::fromStdString(told->wifi_name)},
                      {"password", QString::fromStdString(told->wifi_password)},
                      {"auth", told->wifi_auth}};
            message reply(wificonfigsetresponse);
            reply.status = newHubStatus_;
            bytes answer;
            ParserPacket(reply, answer, packet_version_wifi);
            if (newHubStatus_ == 0 && !std::exchange(newHubJoined_, true))
                addToNetwork(*household_.addHubs(1, 3).front());
            newHub_.writeDatagram(reinterpret_cast<const char*>(answer.data()), qint64(answer.size()),
                                  datagram.senderAddress(), handOverPort);
        }
    }

    Simulator& home_;
    Household& household_;
    std::vector<std::unique_ptr<LanHub>> hubs_;
    QUdpSocket newHub_;
    int newHubStatus_ = 0;
    bool newHubJoined_ = false;  // it has the home Wi-Fi, and announces itself there
    QJsonObject heard_;
};

const AddPeer<Lan> lan;

}  // namespace

}  // namespace simulator
