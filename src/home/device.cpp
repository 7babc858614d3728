#include "home/device.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "home/listedendpoint.h"
#include "home/zuvomodel.h"

namespace home {

using cloud::Answer;
using cloud::ZuvoDataSDK;

QString EPDevice::alias() const
{
    if (alias_.isEmpty())
        alias_ = epId_;
    return alias_;
}

void EPDevice::setEpId(const QString& epId)
{
    epId_ = epId == QLatin1String(timeEpId) ? epId : epId.toLower();
}

void EPDevice::dpList(std::function<void(const std::optional<QJsonArray>& dataPoints)> done)
{
    ZuvoDataSDK::sharedDataSDK().listEndpointDp(appId, epId_, [=, this, life = life()](const Answer& answer) {
        const auto list = answer.list("dp_list");
        if (list && !life.expired())
            dataPoints = *list;
        done(list);
    });
}

void EPDevice::lastDataFromDP(int dpId, cloud::Done done, bool tellsFailure) const
{
    if (dpId <= 0)
        return platform::post([done = std::move(done)] { done({}); });
    ZuvoDataSDK::sharedDataSDK().getDatapointLast(appId, epId_, dpId, [=](const Answer& answer) {
        if (tellsFailure && !answer.isAccepted())
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
        done(answer);
    });
}

void EPDevice::getStatus(cloud::Done done)
{
    auto& sdk = ZuvoDataSDK::sharedDataSDK();
    const auto take = [=, this, life = life()](const Answer& answer) {
        if (const auto status = answer.object(); status && !life.expired())
            online = platform::boolOf(status->value("online"));
        done(answer);
    };
    sdk.getDeviceStatus(appId, [=, &sdk, appId = appId, epId = epId_](const Answer& answer) {
        const auto hub = answer.object();
        if (hub && platform::boolOf(hub->value("online")))
            sdk.getEndpointStatus(appId, epId, take);
        else
            take(answer);
    });
}

void EPDevice::updateAlias(const QString& alias, HubDone done) const
{
    const auto hub = ZuvoModel::zuvoWithDevice(*this);
    const auto rename = [=, epId = epId_](KovraConfigSDK& sdk) {
        return sdk.modifyEndPointWithId(hub->gwId, epId, alias);
    };
    const QString before = this->alias();
    visitHub(gwId, hubwork::rename, rename, [=, epId = epId_](const HubAnswer& answer) {
        if (answer.gateway)
            hub->ability = answer.gateway->gwAbility;  // the hub may no longer be among those heard
        if (answer.ok)
            keepNewName(epId, before, KovraConfigSDK::nameAsKept(alias));
        if (!answer.ok || !hub->gwEnabled())
            return done(answer);
        hub->setAlias(KovraConfigSDK::nameAsKept(alias));
        hub->synWithGateway(answer.gateway ? *answer.gateway : Gateway(),
                            [=](const Answer&) { done(answer); });
    });
}

}  // namespace home
