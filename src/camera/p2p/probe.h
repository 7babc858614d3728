#pragma once

#include "camera/p2p/socket.h"

namespace p2p {

// The three rendezvous servers.
struct Servers {
    std::array<Address, 3> addresses{{{0, serverPort}, {0, serverPort}, {0, serverPort}}};
    bool resolved = false;  // all names were found; a server whose name wasn't has host 0

    static Servers resolve(std::string_view serverString, std::stop_token stop);
    bool include(Address sender) const;  // by its host: a server may answer from another port
    void tell(const Socket& socket, const Message& message) const;
};

// How the servers see the phone.
struct Probe {
    int result = Success;
    Servers servers;
    std::uint32_t lanHost = 0;
    st_P2P_NetworkInfo info;
};

Probe probeNetwork(std::string_view serverString, std::uint16_t port, std::stop_token stop);

}  // namespace p2p
