#include "camera/p2p/probe.h"

#include "camera/p2p/masks.h"

namespace p2p {

Servers Servers::resolve(std::string_view serverString, std::stop_token stop)
{
    const auto hosts = resolveHosts(serverNames(serverString), stop);
    Servers servers{.resolved = !hosts.empty() && std::ranges::all_of(hosts, std::identity())};
    for (size_t i = 0; i < hosts.size(); ++i)
        servers.addresses[i].host = hosts[i];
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
    const auto asked = size_t(std::ranges::count_if(probe.servers.addresses, &Address::host));
    const auto start = platform::now();
    auto end = start + 5s;
    probe.servers.tell(*socket, {MSG_HELLO});
    std::array<std::uint16_t, 3> wanPorts{};
    size_t counted = 0;
    bool foreignPort = false;
    Address lastServer;
    while (counted < asked && platform::now() < end && !stop.stop_requested()) {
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
