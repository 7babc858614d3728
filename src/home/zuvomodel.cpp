#include "home/zuvomodel.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "cloud/user/usersdk.h"
#include "home/listedendpoint.h"
#include "home/notices.h"
#include "model/login.h"
#include "model/userdefault.h"
#include "platform/notifications.h"

namespace home {

using cloud::Answer;
using cloud::ZuvoDataSDK;
using cloud::ZuvoUserSDK;
using platform::integerOf;

namespace {

std::shared_ptr<KRDeviceInfo> endPointOf(const ZuvoModel& hub, const QJsonValue& entry)
{
    const auto device = listedEndPoint(hub.appId, entry);
    device->gwId = hub.gwId;
    device->online = hub.online && device->online;
    return device;
}

}  // namespace

std::shared_ptr<ZuvoModel> ZuvoModel::zuvoWithDevice(const KRDevice& device)
{
    const auto hub = std::make_shared<ZuvoModel>();
    hub->gwId = device.gwId;
    hub->appId = device.appId;
    return hub;
}

void ZuvoModel::dropDevice(const QString& epId)
{
    devices.removeIf([&](const auto& device) { return isSameId(device->epId(), epId); });
}

bool ZuvoModel::gwEnabled()
{
    if (ability == 0) {
        const auto heard = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(gwId);
        ability = heard ? heard->gwAbility : 0;
    }
    return !(ability & hasEndPoints);
}

void ZuvoModel::getStatus(Loaded done)
{
    ZuvoDataSDK::sharedDataSDK().getDeviceStatus(appId, [=, this, life = life()](const Answer& answer) {
        const auto status = answer.object();
        if (status && !life.expired()) {
            if (!answer.isStored || !isCurrent)
                online = platform::boolOf(status->value("online"));
            isCurrent |= !answer.isStored;
            signal = int(integerOf(status->value("signal")));
            ability = int(integerOf(status->value("ability")));
            battery = int(integerOf(status->value("battery")));
        }
        done(status.has_value());
    });
}

void ZuvoModel::searchDevices(cloud::Done done)
{
    ZuvoDataSDK::sharedDataSDK().listDeviceEp(appId, [=, this, life = life()](const Answer& answer) {
        const auto list = answer.list();
        if (!life.expired())
            hasCurrentDevices = list && !answer.isStored;
        if (list && !life.expired()) {
            devices.clear();
            devices.reserve(list->size());
            for (const auto& entry : *list)
                devices.append(endPointOf(*this, entry));
        }
        done(answer);
    });
}

void ZuvoModel::remoteDelete(Loaded done) const
{
    ZuvoUserSDK::sharedUserSDK().del_gw_list(model::Login::atWork().token, {appId},
                                             [=](const Answer& answer) {
                                                 done(answer.isAccepted());
                                                 if (!answer.isAccepted())
                                                     platform::notify(changeUnclear);
                                             });
}

void ZuvoModel::synWithGateway(const Gateway& gateway, cloud::Done done)
{
    sync(gateway.gwAppId, false, std::move(done));
}

void ZuvoModel::synToUser(cloud::Done done)
{
    if (alias_.isEmpty()) {
        if (const auto heard = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(gwId))
            alias_ = heard->gwAlias;
    }
    sync(appId, true, std::move(done));
}

// The cloud finds the hub by its access id, so an empty one never replaces it: the hub may have been out of
// reach when it was asked.
void ZuvoModel::sync(const QString& newAppId, bool takeAlias, cloud::Done done)
{
    const auto present = newAppId.isEmpty() ? appId : newAppId;
    if (present.isEmpty())
        return platform::post([=] { done({}); });
    const cloud::GatewayChange change{appId.isEmpty() ? present : appId, {present, gwId, alias_}};
    ZuvoUserSDK::sharedUserSDK().update_gw(model::Login::atWork().token, {change},
                                           [=, this, life = life()](const Answer& answer) {
                                               if (!answer.isAccepted())
                                                   cloud::ZuvoError::httpFailureWithInfo(answer.json);
                                               else if (!life.expired())
                                                   readAgain(takeAlias);
                                               done(answer);
                                               if (!answer.isAccepted())
                                                   platform::notify(changeUnclear);
                                           });
}

void ZuvoModel::readAgain(bool takeAlias)
{
    openHub(gwId, [=, this, life = life()](const HubAnswer& answer) {
        if (!answer.gateway || life.expired())
            return;
        if (!answer.gateway->gwAppId.isEmpty())
            appId = answer.gateway->gwAppId;
        if (takeAlias)
            alias_ = answer.gateway->gwAlias();
    });
}

void ZuvoModel::connectWithBlock(HubDone done)
{
    disconnect();
    openHub(gwId, [=, this, life = life()](HubAnswer answer) {
        if (auto connection = std::exchange(answer.connection, nullptr); !life.expired())
            connection_ = std::move(connection);
        done(answer);
    });
}

void ZuvoModel::request(const HubWork& work, const std::function<int(KovraConfigSDK&)>& send, HubDone done)
{
    if (!connection_)  // the hub may be connected, but not for this model
        return platform::post([=] { done({}); });
    requestHub(work, gwId, send,
               [=, connection = std::exchange(connection_, nullptr)](const HubAnswer& answer) {
                   connection->close();
                   done(answer);
               });
}

void ZuvoModel::versionWithBlock(HubDone done)
{
    const auto ask = [&](KovraConfigSDK& sdk) { return sdk.getGatewayVersionWithId(gwId); };
    request(hubwork::versions, ask, std::move(done));
}

void ZuvoModel::upgradeWithBlock(HubDone done)
{
    const auto upgrade = [&](KovraConfigSDK& sdk) {
        return version ? sdk.gateWayUpgradeWithId(gwId, version->verType, version->verCode, version->verEpId)
                       : 4;
    };
    request(hubwork::upgrade, upgrade, std::move(done));
}

void ZuvoModel::deleteDevice(const QString& epId, HubDone done) const
{
    const auto remove = [=, gwId = gwId](KovraConfigSDK& sdk) {
        return sdk.removeEndPointWithId(gwId, epId);
    };
    visitHub(gwId, hubwork::remove, remove, std::move(done));
}

void ZuvoModel::updateAlias(const QString& alias, const std::optional<QString>& password, HubDone done)
{
    const auto update = [=, gwId = gwId](KovraConfigSDK& sdk) {
        const auto& preferences = model::ZDUserDefault::sharedDefault();
        return sdk.updateGatewayWithId(gwId, alias, password.value_or(preferences.gwPwdForGwId(gwId)));
    };
    visitHub(gwId, hubwork::update, update, [=, this, life = life()](const HubAnswer& answer) {
        if (answer.ok && !life.expired())
            setAlias(KovraConfigSDK::nameAsKept(alias));
        done(answer);
    });
}

}  // namespace home
