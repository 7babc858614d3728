#include "simulator/peers/lanhub.h"

#include "simulator/peers/hubsession.h"
#include "simulator/simulator.h"

#include <algorithm>

namespace simulator {

namespace {

constexpr quint16 announcementPort = 12713;
constexpr int newestCode = 0x00020000;
constexpr size_t mostEndPoints = 32;

}  // namespace

LanHub::LanHub(Simulator& home, Hub& hub)
    : hub_(hub), household_(home.shared<Household>()), waiting_(home.shared<WaitingEndPoints>().all)
{
    server_.listen(QHostAddress::LocalHost);
    gate_ = &home.addGate(hub.id, hub.address, hub.configurationPort, server_.serverPort());
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        std::erase_if(sessions_, [](const auto& session) { return session->isOver(); });
        while (auto* phone = server_.nextPendingConnection())
            sessions_.push_back(std::make_unique<HubSession>(*this, phone));
    });
    voice_.bind(QHostAddress(hub.address), 0);
    platform::every(this, platform::Ms(1000), [this] { announce(); });
}

LanHub::~LanHub() = default;

void LanHub::setInReach(bool inReach)
{
    inReach_ = inReach;
    gate_->set({.refuse = !inReach});
}

void LanHub::announce()
{
    if (!hub_.online || !inReach_)
        return;
    message news(gatewaybroadcast);
    news.gateway_id = hub_.id.toStdString();
    news.gateway_sn = hub_.serial.toStdString();
    news.alias = (hub_.alias.isEmpty() ? hub_.id : hub_.alias).toStdString();
    news.ip = hub_.address.toStdString();
    news.config_port = hub_.configurationPort;
    news.control_port = hub_.controlPort;
    news.version_flag = offers_.empty() ? 0 : 1;
    news.ability = hub_.ability;
    bytes frame;
    ParserPacket(news, frame);
    voice_.writeDatagram(reinterpret_cast<const char*>(frame.data()), qint64(frame.size()),
                         QHostAddress::Broadcast, announcementPort);
}

void LanHub::tell(std::int16_t type, const EndPoint* about, const HubSession* except)
{
    message news(type);
    if (about) {
        news.eui = about->id.toStdString();
        news.signal = about->signal;
        news.battery = about->battery;
    }
    for (const auto& session : sessions_)
        if (session.get() != except && !session->isOver())
            session->send(news);
}

void LanHub::bring(const QJsonObject& device)
{
    waiting_.push_back(device);
    takeAllInReach();
}

void LanHub::setAddingAll(bool adding)
{
    addingAll_ = adding;
    platform::post(this, [this] { takeAllInReach(); });  // after the answer to the phone
}

void LanHub::takeAllInReach()
{
    if (addingAll_)
        for (const auto& device : std::vector(waiting_))
            add(device["id"].toString(), {});
}

bool LanHub::add(const QString& id, const QString& alias)
{
    const auto near = std::ranges::find_if(waiting_, [&](const QJsonObject& each) {
        return sameId(each["id"].toString(), id) && sameId(each["hub"].toString(hub_.id), hub_.id);
    });
    if (near == waiting_.end() || hub_.endPoint(id) || hub_.endPoints.size() >= mostEndPoints)
        return false;
    auto device = *near;
    waiting_.erase(near);
    if (!alias.isEmpty())
        device["alias"] = alias;
    const auto& added = household_.addEndPoint(hub_, device);
    for (int times = 0; addingAll_ && times < 2; ++times)  // devices often announce themselves again
        tell(endpointnewnotify, &added);
    return true;
}

void LanHub::refuse(std::int16_t request, int status)
{
    refusals[request] = status;
    for (const auto& session : sessions_)
        session->answerHeld();
}

bool LanHub::remove(const QString& id)
{
    return std::erase_if(hub_.endPoints, [&](const auto& each) { return sameId(each.id, id); }) > 0;
}

bool LanHub::isLowEnergy(const QString& endPoint) const
{
    constexpr int tapSensor = 10180002;
    const auto* device = hub_.endPoint(endPoint);
    return device && device->type == tapSensor;
}

version_entry LanHub::versionOf(const QString& endPoint, const QString& current) const
{
    version_entry entry;
    entry.verType = endPoint.isEmpty() ? 0 : 2;
    entry.verEpId = endPoint.toStdString();
    entry.energy = isLowEnergy(endPoint);
    entry.verCurrent = current.toStdString();
    for (const auto& offer : offers_) {
        if (!sameId(offer.endPoint, endPoint))
            continue;
        entry.verCode = newestCode;
        entry.verString = offer.version.toStdString();
        entry.verDesc = offer.description.toStdString();
        entry.upgradeStatus = offer.status;
    }
    return entry;
}

std::vector<version_entry> LanHub::versions()
{
    stepUpgrades();
    std::vector<version_entry> all{versionOf({}, hub_.version)};
    for (const auto& endPoint : hub_.endPoints)
        all.push_back(versionOf(endPoint.id, endPoint.version));
    std::ranges::stable_partition(all, [](const auto& entry) { return entry.verCode != 0; });
    return all;
}

void LanHub::stepUpgrades()
{
    for (auto& offer : offers_) {
        if (offer.status == 3) {
            auto* endPoint = hub_.endPoint(offer.endPoint);
            (endPoint ? endPoint->version : hub_.version) = offer.version;
        }
        if (offer.status > 0 && (offer.isAwake || !isLowEnergy(offer.endPoint)))
            ++offer.status;
    }
    std::erase_if(offers_, [](const auto& offer) { return offer.status > 3; });
}

bool LanHub::upgrade(const upgrade_entry& wanted)
{
    const auto id = QString::fromStdString(wanted.eui);
    const auto offer =
        std::ranges::find_if(offers_, [&](const auto& each) { return sameId(each.endPoint, id); });
    if (offer == offers_.end() || wanted.verCode != newestCode)
        return false;
    offer->status = std::max(offer->status, 1);
    return true;
}

bool LanHub::synchronise(const QString& endPoint)
{
    const auto offer =
        std::ranges::find_if(offers_, [&](const auto& each) { return sameId(each.endPoint, endPoint); });
    if (offer == offers_.end() || offer->status == 0)
        return false;
    offer->isAwake = true;
    return true;
}

void LanHub::loseUpgrades()
{
    for (auto& offer : offers_) {
        offer.status = 0;
        offer.isAwake = false;
    }
}

void LanHub::offer(const QString& endPoint, const QString& version, const QString& description)
{
    offers_.push_back({endPoint, version, description});
}

}  // namespace simulator
