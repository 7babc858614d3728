#pragma once

#include "camera/p2p/probe.h"

#include <map>
#include <set>

namespace p2p {

// Finds the way to one camera: on the home network, by punching a hole, or through a relay. It ticks and
// listens on the thread that calls it.
class Connector {
public:
    Connector(Socket& socket, const Servers& servers, std::uint32_t lanHost, st_P2P_DeviceId wanted,
              std::stop_token stop);

    int connect(int flags);  // Success, or why not
    const st_P2P_SessionInfo& session() const { return session_; }

private:
    enum class Relay { AskingServers, Listed, Answered, Requested, Acknowledged, NotAsked };

    int detectOnline();
    void directPhase(int flags);
    void relayPhase();
    void actOnRelay(std::optional<Relay>& previous);
    int refusal() const;  // why the servers refuse the connect; Success when they don't
    bool isOver() const;

    void tick();
    void take(const Message& message, Address from);
    void takeRelayMessage(const Message& message, Address from);
    void takeLogin(const Message& message);
    bool greetRelays(const std::vector<Address>& relays);  // answers whether there was any to greet
    void sendLater(Ms delay, const Message& message, Address to);
    void sendFourTimes(const Message& message, Address to);
    Ms sendWhatIsDue();  // answers the time until the next
    void requestCamera();
    void requestRelay();

    Socket& socket_;
    const Servers servers_;
    const st_P2P_DeviceId wanted_;
    const std::stop_token stop_;
    st_P2P_SessionInfo session_;
    Ms tickEnd_ = platform::now();
    std::multimap<RealClock::time_point, std::pair<Message, Address>> later_;

    bool flagOnLineDetectOnly_ = false;
    bool bSessionReady_ = false;
    std::optional<std::int8_t> p2pReqResult_;

    Relay rlyReqResult_ = Relay::NotAsked;
    int relayRetry_ = 0;  // the ticks since the first request was acknowledged
    std::set<std::uint32_t> listedRelays_;
    Address p2pAddr_;  // the server that listed the relays
    Address rlyAddr_;  // the relay that answered
    std::uint32_t magicWord_ = 0;
};

}  // namespace p2p
