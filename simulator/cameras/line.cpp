/*
 * Moves the camera link's messages over UDP and disturbs those to or from the phone. A LinkPort
 * translates between datagrams and messages and hands each delivery to pass, which sends it
 * through the Line if the peer is the phone. A DeviceEnd feeds what arrives for its session to the
 * streams, while its cycle keeps the session alive or ends it.
 */
#include "simulator/cameras/line.h"

#include "simulator/network.h"

#include <QNetworkDatagram>

namespace simulator {

using namespace std::chrono_literals;

std::uint32_t hostOf(const QString& address)
{
    return QHostAddress(address).toIPv4Address();
}

bool isPhone(p2p::Address address)
{
    static const auto phone = hostOf(applicationAddress);
    return address.host == phone;
}

void Line::carry(const platform::Owner* owner, const platform::Task& arrive)
{
    // Doubling is tried only for datagrams that aren't lost. Each copy draws its own reordering,
    // so with a delay of 10 ms one may arrive after 10 ms and the other after 35.
    for (int copies = happens(faults_.loss) ? 0 : happens(faults_.doubling) ? 2 : 1; copies > 0; --copies) {
        const auto delay = faults_.delay + (happens(faults_.reordering) ? 25ms : 0ms);
        if (delay > 0ms)
            platform::after(owner, delay, arrive);
        else
            arrive();
    }
}

LinkPort::LinkPort(Line& line, p2p::Address address, Listener listener)
    : line_(line), listener_(std::move(listener))
{
    if (!socket_.bind(QHostAddress(address.host), address.port))
        qFatal("Nobody can listen at %s:%d", address.hostText().c_str(), address.port);
    socket_.setSocketOption(QAbstractSocket::ReceiveBufferSizeSocketOption, 1 << 20);
    QObject::connect(&socket_, &QUdpSocket::readyRead, &socket_, [this] {
        while (socket_.hasPendingDatagrams()) {
            const auto datagram = socket_.receiveDatagram();
            const p2p::Address from{datagram.senderAddress().toIPv4Address(), quint16(datagram.senderPort())};
            // Unreadable datagrams are skipped. The message is captured by value, as a delayed
            // delivery outlives this loop.
            if (const auto message = p2p::readMessage(datagram.data()))
                pass(from, [=, this] { listener_(*message, from); });
        }
    });
}

void LinkPort::send(const p2p::Message& message, p2p::Address to)
{
    pass(to, [this, to, datagram = p2p::writeMessage(message)] {
        socket_.writeDatagram(datagram, QHostAddress(to.host), to.port);
    });
}

void LinkPort::pass(p2p::Address peer, const platform::Task& arrive)
{
    if (isPhone(peer))
        line_.carry(this, arrive);
    else
        arrive();
}

DeviceEnd::DeviceEnd(LinkPort& port, p2p::Address remote)
    : send_([&port, remote](const p2p::Message& message) { port.send(message, remote); })
{
}

void DeviceEnd::take(const p2p::Message& message)
{
    heard_ = true;
    lastHeard_ = platform::now();
    asksAfterData_ = asksAfterData_ || message.type == p2p::MSG_DRW || message.type == p2p::MSG_DRW_ACK;
    // Once closed, an end stays closed, whatever arrives later.
    open_ = open_ && streams_.take(message);
}

void DeviceEnd::cycle()
{
    const auto silence = platform::now() - lastHeard_;
    // The flag is cleared only once the silence is long enough, so a pause of 40 ms after data
    // brings one early MSG_ALIVE, not one in each cycle.
    const bool fellSilent = silence >= 40ms && std::exchange(asksAfterData_, false);
    if (fellSilent || platform::now() >= nextAlive_) {
        send_({p2p::MSG_ALIVE});
        nextAlive_ = platform::now() + 1s;
    }
    streams_.cycle();
    open_ = open_ && silence < 7s;
}

void DeviceEnd::close()
{
    send_({p2p::MSG_CLOSE});
    open_ = false;
}

}  // namespace simulator
