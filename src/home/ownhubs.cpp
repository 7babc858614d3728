#include "home/ownhubs.h"

#include "home/datacache.h"
#include "home/notices.h"
#include "model/duringlogin.h"
#include "model/login.h"
#include "platform/notifications.h"

#include <algorithm>

namespace home {
namespace {

using cloud::Answer;
using cloud::GatewayBinding;
using cloud::ZuvoUserSDK;

// What the hubs at home have told during this login, by their ids in lower case.
struct Told {
    QHash<QString, std::shared_ptr<Gateway>> records;  // nothing of a hub that has refused the password
    QSet<QString> asked;                               // those that haven't answered yet
    QHash<QString, std::weak_ptr<void>> storing;       // lives while the id is on its way to the cloud
};

Told& told()
{
    static model::DuringLogin<Told> told;
    return *told;
}

bool isRefusal(const HubAnswer& answer)
{
    return answer.event == event_hello_refused || answer.event == event_status_2;
}

// Pages that show the hub's devices go the short way from now on.
void takeOver(const GatewayBinding& binding)
{
    const auto hub = KRDataCache::sharedInstance().zuvoWithAppId(binding.app_id);
    if (!hub)
        return;
    hub->gwId = binding.gw_id;
    hub->setAlias(binding.gw_alias);
    for (const auto& device : std::as_const(hub->devices))
        device->gwId = hub->gwId;
    platform::notify(hubPasswordChanged, hub);
}

// Nobody waits for it, so a failure isn't said; the next search leads here again. The account is read first:
// an id or a name that another phone has stored meanwhile is never replaced.
void storeId(const QString& gwId, const std::shared_ptr<Gateway>& record)
{
    const auto login = model::Login::atWork();
    auto& storing = told().storing[gwId.toLower()];
    if (!login.isPresent() || !storing.expired())
        return;
    const std::shared_ptr<void> underWay = std::make_shared<char>();
    storing = underWay;
    const auto found = [=](const std::optional<QList<GatewayBinding>>& hubs, const Answer& answer) {
        if (!hubs || answer.isStored || !login.isPresent())
            return;
        const auto own = std::ranges::find_if(
            *hubs, [&](const auto& hub) { return isSameId(hub.app_id, record->gwAppId); });
        if (own == hubs->end())
            return;
        if (!own->gw_id.isEmpty())
            return takeOver(*own);
        auto binding = *own;
        binding.gw_id = gwId;
        if (binding.gw_alias.isEmpty())
            binding.gw_alias = record->gwAlias();
        const auto stored = [=, underWay = underWay](const Answer& answer) {
            if (answer.isAccepted() && login.isPresent())
                takeOver(binding);
        };
        ZuvoUserSDK::sharedUserSDK().update_gw(login.token, {{own->app_id, binding}}, stored);
    };
    ZuvoUserSDK::sharedUserSDK().search_gw(login.token, found);
}

}  // namespace

std::shared_ptr<ZuvoModel> ownHub(const QString& gwId)
{
    const auto& cache = KRDataCache::sharedInstance();
    if (const auto hub = cache.zuvoWithGwId(gwId))
        return hub;
    const auto record = told().records.value(gwId.toLower());
    return record ? cache.zuvoWithAppId(record->gwAppId) : nullptr;
}

bool mayBeOwnHub(const QString& gwId)
{
    const QString key = gwId.toLower();
    if (ownHub(gwId) || told().records.contains(key))
        return false;
    return told().asked.contains(key) ||
           std::ranges::any_of(KRDataCache::sharedInstance().gateway_list(),
                               [](const auto& hub) { return hub->gwId.isEmpty(); });
}

bool identifyHub(const QString& gwId, platform::Task done)
{
    const QString key = gwId.toLower();
    if (const auto hub = ownHub(gwId); hub && hub->gwId.isEmpty())
        storeId(gwId, told().records.value(key));
    if (!mayBeOwnHub(gwId) || told().asked.contains(key))
        return false;
    told().asked += key;
    openNewHub(gwId, [=](const HubAnswer& answer) {
        told().asked -= key;
        if (answer.ok)
            answer.connection->close();
        else if (isRefusal(answer) && model::Login::atWork().isPresent())
            told().records[key] = nullptr;
        done();
    });
    return true;
}

void openNewHub(const QString& gwId, HubDone done)
{
    openHub(gwId, [=](const HubAnswer& answer) {
        if (!answer.ok)
            return done(answer);
        if (!answer.gateway || answer.gateway->gwAppId.isEmpty()) {
            answer.connection->close();
            return done({.ok = false, .event = event_connect_failed});
        }
        told().records[gwId.toLower()] = answer.gateway;
        if (const auto hub = ownHub(gwId); hub && hub->gwId.isEmpty())
            storeId(gwId, answer.gateway);
        done(answer);
    });
}

}  // namespace home
