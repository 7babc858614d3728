#include "screens/zuvoreachability.h"

#include "gateway/kovraconfigsdk.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "ui/kit/toast.h"

namespace screens {

using platform::Reachability;

ZuvoReachability& ZuvoReachability::shareReachability()
{
    static ZuvoReachability reachability;
    return reachability;
}

ZuvoReachability::ZuvoReachability()
    : change_(
          platform::observe(platform::phonenotice::reachabilityChanged, [this](const auto&) { changed(); }))
{
}

void ZuvoReachability::changed()
{
    platform::notify(netWorkChanged);
    const auto now = platform::phone().network->reachability();
    if (now == Reachability::None) {
        ui::makeToast(QStringLiteral("没有网络连接哦"));
        KovraConfigSDK::sharedConfigSDK().searchClearGateway();
    }
    if (!delegate_)
        return;
    if (now == Reachability::WiFi)
        delegate_->ReachableViaWiFi();
    else if (now == Reachability::Mobile)
        delegate_->ReachableViaWWAN();
    else
        delegate_->NotReachable();
}

int ZuvoReachability::ZuvoreachabilityForInternetConnection()
{
    return int(platform::phone().network->reachability());
}

}  // namespace screens
