#include "home/zuvomanager.h"

#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/gather.h"

namespace home {

void ZuvoManager::searchMyZuvo(cloud::Found<Hubs> done)
{
    const auto build = [=](const std::optional<QList<cloud::GatewayBinding>>& found,
                           const cloud::Answer& answer) {
        if (!found)
            return done({}, answer);
        Hubs hubs;
        for (const auto& binding : *found) {
            if (binding.app_id.isEmpty())
                continue;
            const auto hub = std::make_shared<ZuvoModel>();
            hub->online = binding.status;
            hub->isCurrent = !answer.isStored;
            hub->appId = binding.app_id;
            hub->gwId = binding.gw_id;
            hub->setAlias(binding.gw_alias);
            hubs.append(hub);
        }
        const auto answered = platform::gather(int(hubs.size()), [=] { done(hubs, answer); });
        for (const auto& hub : std::as_const(hubs))
            hub->getStatus([=](bool) { answered(); });
    };
    cloud::ZuvoUserSDK::sharedUserSDK().search_gw(model::ZDUserDefault::sharedDefault().userToken(), build);
}

Hubs ZuvoManager::searchMyZuvoEX()
{
    const auto hubs = KRDataCache::sharedInstance().gateway_list();
    for (const auto& hub : hubs)
        hub->islocal = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(hub->gwId) != nullptr;
    return hubs;
}

void ZuvoManager::searchLocalZuvo(std::function<void(const std::optional<Broadcasts>& heard)> done)
{
    const auto search = std::make_shared<platform::Owner>();  // the callbacks below keep it
    const auto end = [=](bool ended) {
        KovraConfigSDK::sharedConfigSDK().unregisterAllMainControlCallbackWithDelegate(search.get());
        platform::cancelAll(search.get());
        done(ended ? std::optional(KRCommonHandle::broadcastInfo()) : std::nullopt);
    };
    auto& sdk = KovraConfigSDK::sharedConfigSDK();
    if (sdk.searchGateway() != 0)
        return platform::post([=] { end(false); });
    sdk.registerMainControlCallback(search.get(), [=](const Params&, int event) {
        if (event == event_search_ended)
            end(true);
    });
    platform::after(search.get(), 15s, [=] { end(false); });
}

}  // namespace home
