#include "home/badge.h"

#include "home/commonhandle.h"
#include "home/datacache.h"
#include "platform/reset.h"

#include <algorithm>

namespace home {

bool announcesUpgrade(const ZuvoModel& hub)
{
    const auto heard = KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(hub.gwId);
    return heard && heard->gwVerFlag > 0;
}

Badge& Badge::shared()
{
    static Badge badge;
    return badge;
}

Badge::Badge()
{
    platform::atReset([this] {
        upgradeNum_ = 0;
        cycleNum_ = 3;
    });
    KRCommonHandle::sharedClient().setBlock(this, [this](const Broadcasts&) {
        if (cycleNum_ < 3)
            ++cycleNum_;
        else
            count();
    });
}

void Badge::count()
{
    cycleNum_ = 0;
    const int number = std::ranges::any_of(KRDataCache::sharedInstance().gateway_list(),
                                           [](const auto& hub) { return announcesUpgrade(*hub); });
    if (std::exchange(upgradeNum_, number) == number)
        return;
    if (const auto block = block_)
        block(number);
}

}  // namespace home
