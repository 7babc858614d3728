#include "adding/steps/awaydevices.h"

#include "home/commonhandle.h"
#include "home/datacache.h"

namespace adding {

using home::KRCommonHandle;
using home::KRDataCache;

void AwayDevices::refresh()
{
    KRDataCache::sharedInstance().gateWay_list([](const auto&, const cloud::Answer&) {});
}

void AwayDevices::note()
{
    QSet<QString> heard, online;
    for (const auto& device : KRCommonHandle::broadcastInfo())
        heard += device->gwId.toLower();
    for (const auto& device : KRDataCache::sharedInstance().gateway_list()) {
        if (device->online && device->isCurrent)
            online += device->appId;
    }
    KRDataCache::sharedInstance().gateWay_list([=, ids = ids_](const auto&, const cloud::Answer&) {
        bool isOneBack = false;
        for (const auto& device : KRDataCache::sharedInstance().gateway_list()) {
            const auto id = device->appId;
            const bool isHeard = KRCommonHandle::localBroadcastWithGwId(device->gwId) != nullptr;
            // One that is heard by now may have come on line since. Then the cloud's word of before counts,
            // as it does without an answer.
            const bool isTooLate = device->online && isHeard;
            const bool wasOnline = device->isCurrent && !isTooLate ? device->online : online.contains(id);
            if (wasOnline || heard.contains(device->gwId.toLower()))
                continue;
            *ids += id;
            isOneBack |= isHeard;
        }
        if (isOneBack)
            KRCommonHandle::sharedClient().updateGateWay();  // whoever waits has passed it over
    });
}

}  // namespace adding
