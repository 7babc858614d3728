#include "simulator/peers/hubsession.h"

#include "simulator/peers/lanhub.h"

#include <QRandomGenerator>

namespace simulator {

namespace {

enum { accepted = 0, failed = 1, unknownPhone = 2 };
constexpr int hasEndPoints = 1;  // bit of a hub's abilities

endpointitem itemOf(const EndPoint& endPoint)
{
    endpointitem item;
    item.eui = endPoint.id.toStdString();
    item.name = endPoint.alias.isEmpty() ? item.eui : endPoint.alias.toStdString();
    item.version = endPoint.version.toStdString();
    item.model = std::to_string(endPoint.type);
    item.type = endPoint.type;
    item.signal = endPoint.signal;
    item.battery = endPoint.battery;
    item.status = endPoint.online;
    return item;
}

void describe(const EndPoint& endPoint, message& reply)
{
    const auto item = itemOf(endPoint);
    reply.name = item.name;
    reply.model = item.model;
    reply.endpoint_version = item.version;
    reply.signal = item.signal;
    reply.battery = item.battery;
    reply.endpoint_status = item.status;
    reply.endpoint_type = item.type;
}

}  // namespace

HubSession::HubSession(LanHub& lan, QTcpSocket* phone)
    : lan_(lan), hub_(lan.hub()), phone_(phone, [](QTcpSocket* socket) { socket->deleteLater(); })
{
    phone->setParent(nullptr);
    phone->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    QObject::connect(phone, &QTcpSocket::readyRead, phone, [this] { read(); });
}

HubSession::~HubSession()
{
    phone_->disconnect();
    phone_->abort();
}

void HubSession::send(message told) const
{
    bytes frame;
    told.seq = QRandomGenerator::global()->generate();
    told.gateway_id = hub_.id.toStdString();
    if (ParserPacket(told, frame) != 0)
        qWarning("A message of type %d can't be sent", told.type);
    phone_->write(reinterpret_cast<const char*>(frame.data()), qint64(frame.size()));
}

void HubSession::read()
{
    const auto live = phone_;
    while (live->bytesAvailable() >= qint64(packet_header_size)) {
        const auto head = live->peek(packet_header_size);
        packet_header header;
        if (ParserPacketHeader({reinterpret_cast<const std::uint8_t*>(head.data()), size_t(head.size())},
                               header) != 0)
            return live->abort();
        if (live->bytesAvailable() < qint64(packet_header_size) + header.length)
            return;
        const auto body = live->read(qint64(packet_header_size) + header.length).sliced(packet_header_size);
        const auto request =
            ParserMessage({reinterpret_cast<const std::uint8_t*>(body.data()), size_t(body.size())});
        if (!request)
            return live->abort();
        take(*request);
    }
}

void HubSession::take(const message& request)
{
    if (lan_.refusals[request.type] == LanHub::later)
        held_.push_back(request);
    else if (const auto reply = answerTo(request))
        send(*reply);
}

void HubSession::answerHeld()
{
    for (const auto& request : std::exchange(held_, {}))
        take(request);
}

// A reply's type is its request's next.
std::optional<message> HubSession::answerTo(const message& request)
{
    message reply(std::int16_t(request.type + 1));
    reply.eui = request.eui;
    if (const int refusal = lan_.refusals[request.type]) {
        reply.status = refusal;
        return refusal == LanHub::silence ? std::nullopt : std::optional(reply);
    }
    switch (request.type) {
        case heartbeatrequest:
            reply.mark = request.mark;
            return reply;
        case gatewayquery:
            hello(request, reply);
            return reply;
        case gatewaymodifyrequest:
        case gatewayversionrequest:
        case gatewayupgraderequest:
        case gatewaywifisetrequest:
        case gatewayconfigtimezonerequest:
        case gatewayconfigleave:
        case endpointaddallstartrequest:
        case endpointaddallstoprequest:
        case endpointlistrequest:
        case endpointqueryrequest:
        case endpointaddrequest:
        case endpointmodifyrequest:
        case endpointremoverequest:
            if (key_.empty() || request.session_key != key_)
                reply.status = unknownPhone;
            else
                answer(request, reply);
            return reply;
        default:
            return {};
    }
}

void HubSession::hello(const message& request, message& reply)
{
    reply.alias = hub_.alias.toStdString();
    if (!sameId(hub_.id, QString::fromStdString(request.gateway_id))) {
        reply.status = failed;
    } else if (request.key != hub_.password.toStdString()) {
        reply.status = unknownPhone;
    } else {
        key_ = std::to_string(QRandomGenerator::global()->generate());
        reply.session_key = key_;
        reply.app_id = hub_.accessId.toStdString();
        reply.gateway_version = hub_.version.toStdString();
        reply.model = "hub";
        reply.ability = hub_.ability;
    }
}

void HubSession::answer(const message& request, message& reply)
{
    const auto id = QString::fromStdString(request.eui);
    const auto name = QString::fromStdString(request.name);
    auto* endPoint = hub_.endPoint(id);
    bool done = true;
    switch (request.type) {
        case gatewaymodifyrequest:
            if (const auto alias = QString::fromStdString(request.alias);
                !alias.isEmpty() && alias != hub_.alias) {
                hub_.alias = alias;
                if (!(hub_.ability & hasEndPoints))  // a Wi-Fi device has one name
                    for (auto& device : hub_.endPoints)
                        device.alias = hub_.alias;
            }
            if (!request.key.empty() && hub_.password != QString::fromStdString(request.key)) {
                hub_.password = QString::fromStdString(request.key);
                hub_.accessId = hub_.accessId.mid(1) + hub_.accessId.front();
            }
            reply.app_id = hub_.accessId.toStdString();
            break;
        case gatewayversionrequest:
            reply.versions = lan_.versions();
            break;
        case gatewayupgraderequest:
            for (const auto& wanted : request.upgrades)
                done = lan_.upgrade(wanted) && done;
            break;
        case gatewaywifisetrequest:
            done = !request.wifi_name.empty();
            break;
        case gatewayconfigtimezonerequest:
            hub_.timeZone = request.time_zone;
            break;
        case gatewayconfigleave:
            key_.clear();
            break;
        case endpointaddallstartrequest:
        case endpointaddallstoprequest:
            lan_.setAddingAll(request.type == endpointaddallstartrequest);
            break;
        case endpointlistrequest:
            for (const auto& each : hub_.endPoints)
                reply.endpoints.push_back(itemOf(each));
            break;
        case endpointqueryrequest:
            if (endPoint)
                describe(*endPoint, reply);
            break;
        case endpointaddrequest:
            done = !id.isEmpty() && lan_.add(id, name);
            if (done)
                describe(*hub_.endPoint(id), reply);
            break;
        case endpointmodifyrequest:
            done = endPoint != nullptr;
            if (endPoint)
                endPoint->alias = name;
            break;
        case endpointremoverequest:
            done = lan_.remove(id);
            break;
    }
    reply.status = done ? accepted : failed;
    const bool changes = request.type == endpointaddrequest || request.type == endpointmodifyrequest ||
                         request.type == endpointremoverequest;
    if (done && changes)
        lan_.tell(endpointlistchangenofity, nullptr, this);
}

}  // namespace simulator
