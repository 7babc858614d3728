#include "adding/steps/binding.h"

#include "adding/steps/awaydevices.h"
#include "cloud/user/account.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "home/zuvomodel.h"
#include "model/dates.h"
#include "model/duringlogin.h"
#include "model/userdefault.h"
#include "platform/flow.h"
#include "platform/json.h"
#include "platform/notifications.h"
#include "platform/reset.h"

namespace adding {
namespace {

// By hub, in lower case: when its binding was sent, or accepted.
QHash<QString, platform::Ms>& lastBindings()
{
    static platform::Remembered<QHash<QString, platform::Ms>> times;
    return *times;
}

// The hubs, in lower case, of which the cloud said that an account has them, and when it last did so.
struct Refusals {
    QSet<QString> hubs;
    platform::Ms last{0};
    QSet<QString> unclear;  // the access ids of those whose binding it may have carried out without an answer
};
Refusals& refusals()
{
    static model::DuringLogin<Refusals> all;
    return *all;
}

}  // namespace

void sendTimeZone(const QString& gwId)
{
    KovraConfigSDK::sharedConfigSDK().gatewayConfigTimeZoneWithGwId(
        gwId, int(model::KRTimeZone::currentTimeZone()));
}

home::Broadcasts withoutHub(home::Broadcasts hubs, const QString& gwId)
{
    hubs.removeIf([&](const auto& hub) { return home::isSameId(hub->gwId, gwId); });
    return hubs;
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

QString alreadyAdded(const QString& kind)
{
    return QStringLiteral("该%1已在用户列表中,请勿重复添加").arg(kind);
}

void showBindingError(const cloud::Answer& answer)
{
    if (!answer.json.isObject())
        return;
    const auto error = platform::textOf(answer.json["error"]);
    cloud::say(error.isEmpty() ? QStringLiteral("未知错误") : error, answer);
}

bool isTaken(const cloud::Answer& refusal)
{
    return platform::textOf(refusal.json["error"]).contains("网关已经存在");
}

bool isAnothers(const QString& gwId, platform::Ms searchBegan)
{
    const auto& told = refusals();
    return told.hubs.contains(gwId.toLower()) && searchBegan - told.last < std::chrono::minutes(1);
}

bool isJustBound(const QString& gwId)
{
    const auto last = lastBindings().constFind(gwId.toLower());
    return last != lastBindings().cend() && platform::now() - *last < std::chrono::seconds(20);
}

// A hub that is added by its code has no id yet: once the account's list has it, the hubs at home are asked
// for their access ids, to tell which one it is. If the cloud says that an account has the hub already, the
// list tells whether that is this account: a slow cloud may have carried out an earlier try.
static platform::Flow<cloud::Answer> binding(cloud::GatewayBinding hub)
{
    const auto answer = co_await platform::answered([&](cloud::Done done) {
        cloud::ZuvoUserSDK::sharedUserSDK().add_gw(model::ZDUserDefault::sharedDefault().userToken(), {hub},
                                                   done);
    });
    const bool mayBeOwn = isTaken(answer) && refusals().unclear.contains(hub.app_id);
    if (!mayBeOwn && (!answer.isAccepted() || !hub.gw_id.isEmpty()))
        co_return answer;
    auto& known = home::KRDataCache::sharedInstance();
    co_await platform::answered([&](cloud::Found<home::Hubs> done) { known.gateWay_list(done); });
    const bool isBoundBefore = mayBeOwn && known.zuvoWithAppId(hub.app_id);
    if (hub.gw_id.isEmpty()) {
        for (const auto& heard : home::KRCommonHandle::broadcastInfo())
            home::identifyHub(heard->gwId, [] {});
    }
    co_return isBoundBefore ? cloud::Answer{true} : answer;
}

void Binding::send(const cloud::GatewayBinding& hub, Done done, Success success)
{
    if (std::exchange(*underWay_, true))
        return;
    const QString id = hub.gw_id.toLower();
    lastBindings()[id] = platform::now();
    if (!home::KRDataCache::sharedInstance().zuvoWithAppId(hub.app_id))
        AwayDevices::noteBinding(hub.app_id);  // the answer may be lost
    binding(hub).then([=, underWay = underWay_](const cloud::Answer& answer) {
        *underWay = false;
        if (answer.isAccepted()) {
            lastBindings()[id] = platform::now();
            AwayDevices::noteBound(hub.app_id);
        } else {
            lastBindings().remove(id);
            if (isTaken(answer)) {
                refusals().hubs += id;
                refusals().last = platform::now();
            }
        }
        if (answer.isAccepted() && success == Told)
            tellHubAdded(hub.gw_id);
        done(answer.isAccepted(), answer);
        if (!answer.isAccepted())
            platform::notify(home::changeUnclear);
        if (answer.mayYetBeDone) {
            refusals().unclear += hub.app_id;
            AwayDevices::refresh();  // who has gone back may find it again at once
        }
    });
}

}  // namespace adding
