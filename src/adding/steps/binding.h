#pragma once

#include "cloud/user/usersdk.h"
#include "home/ownhubs.h"
#include "home/zuvomanager.h"

// Taking a new hub, or a Wi-Fi device that is its own hub, into the user's account.
namespace adding {

// Said when an overlay gives up waiting for a new hub, and when that can't be connected to.
inline constexpr auto hubTimedOut = "连接网关超时", hubUnreached = "主机连接失败";

using home::openNewHub;
// Tells a hub that is open the phone's time zone; nobody waits for its answer.
void sendTimeZone(const QString& gwId);

home::Broadcasts withoutHub(home::Broadcasts hubs, const QString& gwId);
cloud::GatewayBinding bindingOf(const Gateway& gateway);
// Tells the home page, with a model that has only this id.
void tellHubAdded(const QString& gwId);
// Said of one that is the user's already.
QString alreadyAdded(const QString& kind = QStringLiteral("主机"));
// Shows the cloud's own words for a failure.
void showBindingError(const cloud::Answer& answer);

// Whether the cloud refuses a binding because an account has the hub already.
bool isTaken(const cloud::Answer& refusal);
// Whether the cloud has refused this hub because an account has it. Such refusals count in searches that
// begin less than a minute after the last of them, since the user may try several hubs one after the other.
// Later the other user may have given the hub away.
bool isAnothers(const QString& gwId, platform::Ms searchBegan);
// Whether its binding is under way, or so fresh that the list of the user's hubs may still lack it.
bool isJustBound(const QString& gwId);

// The bindings of one page, one at a time. Copies count as one.
class Binding {
public:
    using Done = std::function<void(bool ok, const cloud::Answer& answer)>;
    enum Success { Told, Untold };  // by tellHubAdded(), before "done" and also when the page is gone

    bool isUnderWay() const { return *underWay_; }
    // While one is under way, nothing is sent and "done" isn't called.
    void send(const cloud::GatewayBinding& hub, Done done, Success success = Told);

private:
    std::shared_ptr<bool> underWay_ = std::make_shared<bool>();  // shared with the request
};

}  // namespace adding
