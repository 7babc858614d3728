#include "camera/p2p/probe.h"

#include "camera/p2p/masks.h"

#include <future>

namespace p2p {

// Side by side: a name that is gone costs neither the other servers nor the time to find them.
Servers Servers::resolve(std::string_view serverString, std::stop_token stop)
{
    std::vector<std::future<std::optional<std::uint32_t>>> hosts;
    for (const auto& name : serverNames(serverString))
        hosts.push_back(std::async(std::launch::async, resolveHost, name, stop));
    Servers servers{.resolved = !hosts.empty()};
    for (size_t i = 0; i < hosts.size(); ++i) {
        const auto host = hosts[i].get();
        servers.addresses[i].host = host.value_or(0);
        servers.resolved &= host.has_value();
    }
    return servers;
}

bool Servers::include(Address sender) const
{
    return std::ranges::count(addresses, sender.host, &Address::host) > 0;
}

void Servers::tell(const Socket& socket, const Message& message) const
{
    for (const auto server : addresses)
        socket.send(message, server);
}

Probe probeNetwork(std::string_view serverString, std::uint16_t port, std::stop_token stop)
{
    Probe probe{.servers = Servers::resolve(serverString, stop), .info = {}};
    auto& info = probe.info;
    info.namesResolved = probe.servers.resolved;
    const auto socket = Socket::open(port);
    if (!socket) {
        probe.result = NoSocket;
        return probe;
    }
    const std::stop_callback wakeUp(stop, [&] { socket->wake(); });

    // Without the internet no name is found and nobody is asked; the search at home needn't wait then.
    const bool anyoneAsked = std::ranges::any_of(probe.servers.addresses, &Address::host);
    const auto start = platform::now();
    auto end = start + (anyoneAsked ? 5s : 0s);
    probe.servers.tell(*socket, {MSG_HELLO});
    std::array<std::uint16_t, 3> wanPorts{};
    size_t counted = 0;
    bool foreignPort = false;
    Address lastServer;
    while (counted < wanPorts.size() && platform::now() < end && !stop.stop_requested()) {
        const auto received = socket->receiveUntil(end);
        if (!received || received->message.type != MSG_HELLO_ACK || !received->message.rest.isEmpty() ||
            !probe.servers.include(received->from))
            continue;
        end = std::min(platform::now() + 1s, start + 7s);
        lastServer = received->from;
        info.MyWanIP = received->message.address.hostText();
        wanPorts[counted] = received->message.address.port;
        if (lastServer.port == serverPort)
            ++counted;
        else
            foreignPort = true;
    }

    if (stop.stop_requested())
        probe.result = ConnectBroken;
    info.internet = info.serverHello = counted > 0;
    if (counted > 0)
        probe.lanHost = Socket::hostTowards(lastServer);
    info.MyLanIP = Address{probe.lanHost}.hostText();
    if (wanPorts[0] && wanPorts[1])
        info.NATType = wanPorts[0] != wanPorts[1] ? 3 : foreignPort ? 1 : 2;
    return probe;
}

}  // namespace p2p
