#include "platform/json.h"
#include "platform/settings.h"
#include "simulator/cameras/cameras.h"
#include "simulator/peers/phoneline.h"
#include "simulator/peers/receivers.h"
#include "simulator/simulator.h"

#include <QNetworkDatagram>

namespace simulator {

namespace {

constexpr quint16 handOverPort = 19980;
constexpr int cameraFamily = 1009;  // the first digits of their types
constexpr int wallSwitch = 10030000;

// How a new device comes onto the home network.
enum class Way {
    Cable,        // it is there at once
    AccessPoint,  // a phone that has joined its own Wi-Fi hands the home's over
    HandOver,     // the same message, from any phone
    Lengths,
    Groups,
    CameraGroups,
};

struct Kind {
    QString name;
    QString alias;
    Way way;
    int ability;  // 0: a Wi-Fi device, which is its own hub
    int type = 0;
};

const Kind kinds[] = {
    {"hub", "新主机", Way::AccessPoint, 7},
    {"miniHub", "迷你主机", Way::AccessPoint, 5},
    {"moduleHub", "智能主机+", Way::Lengths, 3},
    {"readyHub", "书房主机", Way::Cable, 7},
    {"airCleaner", "新空气净化器", Way::Lengths, 0, 10000002},
    {"socket", "新插座", Way::Groups, 0, 100700003},
    {"robot", "新扫地机", Way::Groups, 0, 100000008},
    {"camera", "新摄像头", Way::CameraGroups, 0, 10090003},
    {"wiredCamera", "有线摄像头", Way::Cable, 0, 10090003},
    {"handOverCamera", "旧款摄像头", Way::HandOver, 0, 10090000},
};

QByteArray deviceKey(const QString& name)
{
    return QByteArray::fromHex(platform::settingText("deviceKeys." + name).toLatin1());
}

struct Box {
    Way way;
    Hub& hub;
    QString accessPoint = {};
    int status = 0;   // of its answer to a hand-over
    int answers = 1;  // how often that comes
    Wifi told = {};
    int timesTold = 0;
    bool isAway = false;

    bool hasJoined() const { return !hub.address.isEmpty(); }
    bool isListening() const { return !hasJoined() && !isAway; }
};

// Hubs and devices as they come from the shop. Those on Wi-Fi join when they have been told its right name
// and pass phrase; after wrong ones they go on listening.
class Boxes : public Peer {
public:
    explicit Boxes(Simulator& home)
        : household_(home.shared<Household>()),
          network_(home.shared<HomeNetwork>()),
          waiting_(home.shared<WaitingEndPoints>()),
          phone_(home.shared<PhoneLine>()),
          cameras_(home.shared<Cameras>())
    {
        handOver_.bind(QHostAddress::AnyIPv4, handOverPort);
        QObject::connect(&handOver_, &QUdpSocket::readyRead, &handOver_, [this] { hearHandOvers(); });
        auto& control = home.control();
        control.onLater("unbox", std::bind_front(&Boxes::unbox, this));
        control.onLater("box", std::bind_front(&Boxes::describeBox, this));
        control.onLater("switchOn", std::bind_front(&Boxes::switchOn, this));
        control.on("emptyHome", [this](const QJsonObject& call) {
            emptyHome(call["empty"].toBool(true));
            return true;
        });
        control.on("joinHub", std::bind_front(&Boxes::joinHub, this));
        control.on("air", [this](const QJsonObject&) {
            antenna().listen();
            hearHandOvers();
            const auto heard = std::exchange(air_, {});
            return QJsonObject{
                {"lengths", heard.lengths}, {"groups", heard.groups}, {"handOvers", heard.handOvers}};
        });
    }

private:
    void unbox(const QJsonObject& call, const Control::Answer& answer)
    {
        const auto name = call["kind"].toString(call["device"].toString());
        if (name == "endPoint")
            return answer(unboxEndPoint(call));
        const auto* kind = std::ranges::find(kinds, name, &Kind::name);
        if (kind == std::end(kinds))
            return answer.fault("There is no such kind of device");
        if (network_.room() <= std::ranges::count(boxes_, false, &Box::hasJoined))
            return answer.fault("The home network has no room for it");
        answer(description(open(*kind, call)));
    }

    // With what was unboxed before.
    void emptyHome(bool isEmpty)
    {
        for (const auto& lan : network_.hubs)
            lan->hub().online = !isEmpty;
        for (auto& box : boxes_)
            box.isAway = isEmpty;
        auto& waiting = waiting_.all;
        auto& from = isEmpty ? waiting : endPointsAway_;
        auto& to = isEmpty ? endPointsAway_ : waiting;
        to.insert(to.end(), from.begin(), from.end());
        from.clear();
    }

    QJsonObject unboxEndPoint(QJsonObject call)
    {
        const auto id = call.contains("id") ? platform::textOf(call.value("id")) : newEndPointId();
        call["id"] = id;
        call["type"] = call.value("type").toInt(wallSwitch);
        waiting_.all.push_back(call);
        for (const auto& lan : network_.hubs)
            lan->takeAllInReach();
        return {{"id", id}, {"code", id}};
    }

    QString newEndPointId() { return QStringLiteral("00124d%1").arg(++endPointsMade_, 10, 16, QChar('0')); }

    Box& open(const Kind& kind, const QJsonObject& call)
    {
        auto& hub = *household_.addHubs(1, 0).front();
        hub.accessId += "c3a94e1b70d2f856";  // as long as a printed code
        hub.accessId = call["code"].toString(hub.accessId);
        hub.alias = call["alias"].toString(kind.alias);
        hub.password = platform::textOf(call["password"]);
        hub.ability = kind.ability;
        hub.version = QStringLiteral("1.0.0");
        hub.online = false;
        if (kind.type != 0)
            household_.addEndPoint(hub, {{"id", newEndPointId()}, {"type", kind.type}, {"alias", hub.alias}});
        auto& box = boxes_.emplace_back(Box{kind.way, hub});
        if (kind.way == Way::AccessPoint)
            box.accessPoint = call["accessPoint"].toString("RuruRed_" + hub.id);
        setAnswer(box, call);
        antenna();
        if (kind.way == Way::Cable)
            join(box);
        return box;
    }

    static void setAnswer(Box& box, const QJsonObject& call)
    {
        box.status = call["status"].toInt(box.status);
        box.answers = call["answers"].toInt(box.answers);
    }

    static QJsonObject description(const Box& box)
    {
        const auto& hub = box.hub;
        return {{"id", hub.id},
                {"alias", hub.alias},
                {"code", hub.accessId},
                {"accessPoint", box.accessPoint},
                {"joined", box.hasJoined()},
                {"name", box.told.name},
                {"password", box.told.password},
                {"timesTold", box.timesTold},
                {"timeZone", hub.timeZone},
                {"endPoints", int(hub.endPoints.size())}};
    }

    // The one that is named, or else the last.
    Box* boxOf(const QJsonObject& call)
    {
        for (auto box = boxes_.rbegin(); box != boxes_.rend(); ++box)
            if (!call.contains("hub") || call["hub"] == box->hub.id)
                return &*box;
        return nullptr;
    }

    void describeBox(const QJsonObject& call, const Control::Answer& answer)
    {
        auto* box = boxOf(call);
        if (!box)
            return answer.fault("Nothing like that has been unboxed");
        setAnswer(*box, call);
        answer(description(*box));
    }

    // It knows the Wi-Fi already.
    void switchOn(const QJsonObject& call, const Control::Answer& answer)
    {
        auto* box = boxOf(call);
        if (!box || box->hasJoined())
            return answer.fault("There is nothing to be switched on");
        join(*box);
        answer(description(*box));
    }

    QString joinHub(const QJsonObject& call)
    {
        const auto* box = boxOf(call);
        if (!call.contains("hub") && (!box || box->way != Way::AccessPoint || !box->isListening()))
            box = &open(kinds[0], {});
        const QString name =
            box && box->way == Way::AccessPoint ? box->accessPoint : "RuruRed_" + call["hub"].toString();
        phone_.set("wifi", {{"name", name}});
        return name;
    }

    void join(Box& box)
    {
        box.hub.online = true;
        network_.add(box.hub).announce();
        if (hasPhone(box))  // its access point is gone
            network_.bringPhoneHome();
        if (!box.hub.endPoints.empty() && box.hub.endPoints[0].type / 10000 == cameraFamily)
            cameras_.add(box.hub);
    }

    bool hasPhone(const Box& box) const
    {
        return box.way == Way::AccessPoint && phone_.state("wifi")["name"] == box.accessPoint;
    }

    void tell(Box& box, const Wifi& wifi)
    {
        box.told = wifi;
        ++box.timesTold;
        if (wifi == network_.wifi && box.status == 0)
            join(box);
    }

    void tellAll(Way way, const std::optional<Wifi>& wifi)
    {
        for (auto& box : boxes_)
            if (wifi && box.way == way && box.isListening())
                tell(box, *wifi);
    }

    // Put up when it is first needed.
    Antenna& antenna()
    {
        if (!antenna_)
            antenna_.emplace(std::bind_front(&Boxes::overhear, this));
        return *antenna_;
    }

    void overhear(const Overheard& datagram)
    {
        air_.lengths += datagram.group[0] == 224 && datagram.group[1] != 0;
        air_.groups += datagram.group[0] == 234;
        tellAll(Way::Lengths, lengths_.hear(datagram));
        tellAll(Way::Groups, groups_.hear(datagram));
        if (const auto escaped = cameraGroups_.hear(datagram))
            tellAll(Way::CameraGroups, Wifi{QUrl::fromPercentEncoding(escaped->name.toUtf8()),
                                            QUrl::fromPercentEncoding(escaped->password.toUtf8())});
    }

    void hearHandOvers()
    {
        while (handOver_.hasPendingDatagrams()) {
            const auto datagram = handOver_.receiveDatagram();
            const auto data = datagram.data();
            const byte_view frame(reinterpret_cast<const std::uint8_t*>(data.data()), size_t(data.size()));
            packet_header header;
            if (ParserPacketHeader(frame, header) != 0 || header.version != packet_version_wifi)
                continue;
            const auto told = ParserMessage(frame.subspan(packet_header_size));
            if (!told || told->type != wificonfigsetrequest)
                continue;
            ++air_.handOvers;
            for (auto& box : boxes_)
                if (box.isListening() && (box.way == Way::HandOver || hasPhone(box)))
                    takeHandOver(box, *told, datagram.senderAddress());
        }
    }

    // It answers before it has tried the Wi-Fi.
    void takeHandOver(Box& box, const message& told, const QHostAddress& phone)
    {
        constexpr int wpa2 = 6, unknownAuthentication = 1;
        message reply(wificonfigsetresponse);
        reply.status = told.wifi_auth == wpa2 ? box.status : unknownAuthentication;
        bytes answer;
        ParserPacketVersion(reply, answer, packet_version_wifi);
        for (int i = 0; i < box.answers; ++i)
            handOver_.writeDatagram(reinterpret_cast<const char*>(answer.data()), qint64(answer.size()),
                                    phone, handOverPort);
        if (told.wifi_auth == wpa2)
            tell(box, {QString::fromStdString(told.wifi_name), QString::fromStdString(told.wifi_password)});
    }

    Household& household_;
    HomeNetwork& network_;
    WaitingEndPoints& waiting_;
    PhoneLine& phone_;
    Cameras& cameras_;
    std::list<Box> boxes_;
    std::vector<QJsonObject> endPointsAway_;
    int endPointsMade_ = 0;

    QUdpSocket handOver_;
    std::optional<Antenna> antenna_;
    LengthReceiver lengths_;
    GroupReceiver groups_{deviceKey("wificast")};
    GroupReceiver cameraGroups_{deviceKey("camera")};
    struct Counts {
        int lengths;
        int groups;
        int handOvers;
    } air_{};
};

const AddPeer<Boxes> boxes;

}  // namespace

}  // namespace simulator
