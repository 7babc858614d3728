#include "adding/steps/awaydevices.h"

#include "home/commonhandle.h"
#include "home/datacache.h"

namespace adding {

using home::KRCommonHandle;
using home::KRDataCache;

void AwayDevices::note()
{
    QSet<QString> heard, online;
    for (const auto& device : KRCommonHandle::broadcastInfo())
        heard += device->gwId.toLower();
    for (const auto& device : KRDataCache::sharedInstance().gateway_list()) {
        if (device->online)
            online += device->gwId.toLower();
    }
    // Of one that came back before the answer, that tells too much; the cloud's earlier word counts, as it
    // does when there is no answer.
    KRDataCache::sharedInstance().gateWay_list([=, ids = ids_](const auto&, const cloud::Answer&) {
        for (const auto& device : KRDataCache::sharedInstance().gateway_list()) {
            const auto id = device->gwId.toLower();
            const bool isToldOfThen =
                device->isCurrent && !KRCommonHandle::localBroadcastWithGwId(device->gwId);
            if (!heard.contains(id) && !(isToldOfThen ? device->online : online.contains(id)))
                *ids += id;
        }
        KRCommonHandle::sharedClient().updateGateWay();
    });
}

}  // namespace adding
