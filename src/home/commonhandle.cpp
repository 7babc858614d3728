#include "home/commonhandle.h"

#include "cloud/data/notifychannel.h"
#include "home/datacache.h"
#include "home/ownhubs.h"
#include "platform/display.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"

#include <algorithm>

namespace home {
namespace {

bool isMainPageVisible()
{
    return platform::Display::shared().visiblePage() == QLatin1String("KRMainVC");
}

}  // namespace

KRCommonHandle& KRCommonHandle::sharedClient()
{
    static KRCommonHandle handle;
    return handle;
}

KRCommonHandle::KRCommonHandle()
{
    KovraConfigSDK::sharedConfigSDK().registerMainControlCallback(this, [this](const Params&, int event) {
        if (event == event_search_started && search_ == Search::None)
            search_ = Search::Begun;
        if (event != event_search_ended)
            return;
        if (search_ == Search::None)  // the search began in the previous network
            KovraConfigSDK::sharedConfigSDK().searchGateway();
        else
            search_ = Search::Ended;
        broadCastInfo();
    });
    // In another network the hubs have other addresses, or aren't there.
    reachability_ = platform::observe(platform::phonenotice::reachabilityChanged, [this](const auto&) {
        search_ = Search::None;
        if (platform::phone().network->reachability() == platform::Reachability::None)
            return;
        KovraConfigSDK::sharedConfigSDK().searchClearGateway();
        updateGateWay();
    });
}

void KRCommonHandle::openGatewayTimer()
{
    closeGatewayTimer();
    gatewayTimer_ = platform::every(this, 20s, [this] { updateGateWay(); });
    updateGateWay();
}

void KRCommonHandle::closeGatewayTimer()
{
    platform::cancel(std::exchange(gatewayTimer_, 0));
}

void KRCommonHandle::updateGateWay()
{
    broadCastInfo();
    KovraConfigSDK::sharedConfigSDK().searchGateway();
}

Broadcasts KRCommonHandle::broadcastInfo()
{
    return KovraConfigSDK::sharedConfigSDK().getBroadcasts();
}

Broadcasts KRCommonHandle::gatewayFilter(const Broadcasts& heard)
{
    Broadcasts others;
    std::ranges::copy_if(heard, std::back_inserter(others),
                         [](const auto& hub) { return !ownHub(hub->gwId); });
    return others;
}

void KRCommonHandle::broadCastInfo()
{
    const auto heard = broadcastInfo();
    const auto listeners = listeners_;
    for (const auto& entry : listeners) {
        if (!entry->life.expired() && std::ranges::find(listeners_, entry) != listeners_.end())
            entry->listener(heard);
    }
    if (isMainPageVisible() && !cloud::isHubAccessPoint(currentWifiSSID())) {
        for (const auto& hub : heard)
            identifyHub(hub->gwId, [this] { offerNewHubs(); });
    }
    offerNewHubs();
}

void KRCommonHandle::offerNewHubs()
{
    const auto heard = broadcastInfo();
    const auto home = rootView();
    if (heard.isEmpty()) {
        if (home && popup_)
            popup_(*home, {});  // the phone has left home: an open popup closes
        return;
    }
    if (!isAllowShow())
        return;
    auto offers = gatewayFilter(heard);
    offers.removeIf([](const auto& hub) { return mayBeOwnHub(hub->gwId); });
    platform::notify({.name = findBroadCast, .object = offers, .info = {}, .sender = this});
    if (home && popup_)
        popup_(*home, offers);
}

bool KRCommonHandle::isAllowShow() const
{
    // While the user's hubs are unknown, any hub could be one of them.
    return isMainPageVisible() && KRDataCache::sharedInstance().knowsHubs() && !isAtHubAccessPoint();
}

void KRCommonHandle::setBlock(const platform::Owner* owner, Listener listener)
{
    std::erase_if(listeners_, [](const auto& entry) { return entry->life.expired(); });
    listeners_.push_back(std::make_shared<Entry>(Entry{owner, owner->life(), std::move(listener)}));
}

void KRCommonHandle::unSetBlock(const platform::Owner* owner)
{
    std::erase_if(listeners_, [&](const auto& entry) { return entry->owner == owner; });
}

QString KRCommonHandle::localUrlWithGwId(const QString& gwId)
{
    const auto hub = localBroadcastWithGwId(gwId);
    return hub ? QStringLiteral("http://%1:%2/v1/datapoint/publish").arg(hub->gwIp).arg(hub->gwCtlPort)
               : platform::settingText("cloud.data") + "/datapoint/publish";
}

QString KRCommonHandle::localIpAndPortWithGwId(const QString& gwId)
{
    const auto hub = localBroadcastWithGwId(gwId);
    return hub ? QString::fromUtf8(
                     platform::writeJson(QJsonObject{{"ip", hub->gwIp}, {"port", hub->gwCtlPort}}))
               : QString();
}

std::shared_ptr<Broadcast> KRCommonHandle::localBroadcastWithGwId(const QString& gwId)
{
    const auto hub = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(gwId);
    return hub && !hub->gwIp.isEmpty() ? hub : nullptr;
}

QString currentWifiSSID()
{
    return platform::phone().network->wifiName();
}

bool isAtHubAccessPoint()
{
    const auto name = currentWifiSSID();
    return name.isEmpty() || cloud::isHubAccessPoint(name);
}

}  // namespace home
