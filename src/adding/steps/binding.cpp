#include "adding/steps/binding.h"

#include "home/notices.h"
#include "home/zuvomodel.h"
#include "model/dates.h"
#include "model/userdefault.h"
#include "platform/json.h"
#include "platform/notifications.h"
#include "ui/kit/toast.h"

namespace adding {

void openNewHub(const QString& gwId, home::HubDone done)
{
    home::openHub(gwId, [done = std::move(done)](const home::HubAnswer& answer) {
        if (!answer.ok || (answer.gateway && !answer.gateway->gwAppId.isEmpty()))
            return done(answer);
        answer.connection->close();
        done({.ok = false, .event = event_connect_failed});
    });
}

void sendTimeZone(const QString& gwId)
{
    KovraConfigSDK::sharedConfigSDK().gatewayConfigTimeZoneWithGwId(
        gwId, int(model::KRTimeZone::currentTimeZone()));
}

cloud::GatewayBinding bindingOf(const Gateway& gateway)
{
    return {gateway.gwAppId, gateway.gwId, gateway.gwAlias()};
}

void tellHubAdded(const QString& gwId)
{
    const auto hub = std::make_shared<home::ZuvoModel>();
    hub->gwId = gwId;
    platform::notify(home::hubAdded, hub);
}

void showBindingError(const cloud::Answer& answer)
{
    if (!answer.json.isObject())
        return;
    const auto error = platform::textOf(answer.json["error"]);
    ui::makeToast(error.isEmpty() ? QStringLiteral("未知错误") : error);
}

void Binding::send(const cloud::GatewayBinding& hub, Done done, Success success)
{
    if (std::exchange(*underWay_, true))
        return;
    const auto answered = [=, underWay = underWay_](const cloud::Answer& answer) {
        *underWay = false;
        if (answer.isAccepted() && success == Told)
            tellHubAdded(hub.gw_id);
        done(answer.isAccepted(), answer);
    };
    cloud::ZuvoUserSDK::sharedUserSDK().add_gw(model::ZDUserDefault::sharedDefault().userToken(), {hub},
                                               answered);
}

}  // namespace adding
