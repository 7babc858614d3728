#pragma once

#include "home/zuvomanager.h"
#include "platform/registration.h"

namespace ui {
class View;
}

namespace home {

// Told while the main page is open and hubs are heard. Its object: the Broadcasts that aren't the user's yet.
inline constexpr auto findBroadCast = "findBroadCast";

// Searches for hubs on the home network, tells who listens, and knows the way to each hub.
class KRCommonHandle : public platform::Owner {
public:
    static KRCommonHandle& sharedClient();
    KRCommonHandle(const KRCommonHandle&) = delete;
    KRCommonHandle& operator=(const KRCommonHandle&) = delete;

    // Searches at once and every 20 seconds.
    void openGatewayTimer();
    void closeGatewayTimer();
    void updateGateWay();  // tells what was heard and searches again

    // The hubs heard, now.
    static Broadcasts broadcastInfo();
    // Whether a whole search has ended since the network last changed. Until then hubs that are there may be
    // missing.
    bool hasHeardAll() const { return search_ == Search::Ended; }
    // Those that don't belong to the user.
    static Broadcasts gatewayFilter(const Broadcasts& heard);

    // Each time the hubs heard are read anew, listeners get them, until they leave or are gone.
    using Listener = std::function<void(const Broadcasts& heard)>;
    void setBlock(const platform::Owner* owner, Listener listener);
    void unSetBlock(const platform::Owner* owner);

    // Offers hubs that aren't the user's yet, and closes when there are none any more. The room that has this
    // popup sets it at start-up. It stands on the root view, and doesn't open without one.
    using Popup = std::function<void(ui::View& rootView, const Broadcasts& offers)>;
    void setPopup(Popup popup) { popup_ = std::move(popup); }
    void setRootView(const std::shared_ptr<ui::View>& view) { rootView_ = view; }
    std::shared_ptr<ui::View> rootView() const { return rootView_.lock(); }

    // The way to one hub: where its commands are posted (the cloud when it isn't at home), {"ip", "port"} as
    // JSON text or nothing, and all that it told.
    static QString localUrlWithGwId(const QString& gwId);
    static QString localIpAndPortWithGwId(const QString& gwId);
    static std::shared_ptr<Broadcast> localBroadcastWithGwId(const QString& gwId);

private:
    struct Entry {
        const platform::Owner* owner;
        std::weak_ptr<const void> life;
        Listener listener;
    };

    KRCommonHandle();
    void broadCastInfo();      // tells the listeners what was heard, and offers new hubs
    void offerNewHubs();       // those that can't be the user's
    bool isAllowShow() const;  // the notice and the popup of new hubs

    enum class Search { None, Begun, Ended } search_ = Search::None;  // since the network last changed
    platform::TimerId gatewayTimer_ = 0;
    std::vector<std::shared_ptr<const Entry>> listeners_;
    Popup popup_;
    std::weak_ptr<ui::View> rootView_;
    platform::Registration reachability_;
};

// The Wi-Fi that the phone has joined; nothing when there is none or its name is unknown.
QString currentWifiSSID();
// Whether the phone has joined, or may have joined, a hub's own Wi-Fi.
bool isAtHubAccessPoint();

}  // namespace home
