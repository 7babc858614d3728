#include "platform/line.h"

#include "platform/router.h"

#include <QNetworkProxy>
#include <QUdpSocket>

namespace platform {
namespace {

// Modems, tunnels and the networks of containers and virtual machines may pose as Ethernet, so their usual
// names count too.
LineKind kindOf(const QNetworkInterface& interface)
{
    static const QRegularExpression modem("^(ww|ppp|rmnet|ccmni)"),
        tunnel("^(tun|tap|wg|vpn|zt|docker|podman|cni|br-[0-9a-f]{12}$|lxc|lxd|incus|virbr|vmnet|vboxnet)");
    const auto name = interface.name();
    const auto type = interface.type();
    if (type == QNetworkInterface::Ppp || name.contains(modem))
        return LineKind::Mobile;
    if (type == QNetworkInterface::Wifi || name.startsWith("wl") ||
        QFile::exists("/sys/class/net/" + name + "/phy80211"))
        return LineKind::Wireless;
    return type == QNetworkInterface::Ethernet && !name.contains(tunnel) ? LineKind::Wired : LineKind::Tunnel;
}

}  // namespace

std::optional<Line> bestLine()
{
    constexpr auto working = QNetworkInterface::IsUp | QNetworkInterface::IsRunning;
    std::optional<Line> best;
    for (const auto& interface : QNetworkInterface::allInterfaces()) {
        if ((interface.flags() & (working | QNetworkInterface::IsLoopBack)) != working)
            continue;
        const auto kind = kindOf(interface);
        const auto addresses = interface.addressEntries();
        const auto address = std::ranges::find_if(addresses, [](const QNetworkAddressEntry& entry) {
            return entry.ip().protocol() == QAbstractSocket::IPv4Protocol;
        });
        if (address != addresses.end() && (!best || kind < best->kind))
            best = Line{kind, interface.index(), *address};
    }
    return best;
}

std::pair<QHostAddress, QHostAddress> wayOut()
{
    QUdpSocket socket;  // connecting it chooses the way, and sends nothing
    socket.setProxy(QNetworkProxy::NoProxy);
    socket.connectToHost(QHostAddress("192.0.2.1"), 9);  // any would do
    return {socket.localAddress(), defaultRouters().value(0)};
}

}  // namespace platform
