#pragma once

#include "platform/registration.h"
#include "ui/kit/delegate.h"

namespace screens {

// Told on every change, before the delegate.
inline constexpr auto netWorkChanged = "netWorkChanged";

class ReachabilityDeleagte {
public:
    virtual ~ReachabilityDeleagte() = default;
    virtual void NotReachable() {}
    virtual void ReachableViaWWAN() {}
    virtual void ReachableViaWiFi() {}
};

// Watches whether the phone is on line, and tells the user when it isn't any more.
class ZuvoReachability {
public:
    static ZuvoReachability& shareReachability();

    // One at a time: the page that is open.
    void setDelegate(ui::Delegate<ReachabilityDeleagte> delegate) { delegate_ = delegate; }

    // 0 for none, 1 for Wi-Fi, 2 for mobile data.
    static int ZuvoreachabilityForInternetConnection();
    static int ZuvoreachabilityForLocalWiFi() { return ZuvoreachabilityForInternetConnection(); }

private:
    ZuvoReachability();
    void changed();

    ui::Delegate<ReachabilityDeleagte> delegate_;
    platform::Registration change_;
};

}  // namespace screens
