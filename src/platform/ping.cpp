#include "platform/ping.h"

#include "platform/mainloop.h"

#include <QRandomGenerator>
#include <QSocketNotifier>

#include <netinet/in.h>
#include <netinet/ip_icmp.h>
#include <sys/socket.h>
#include <unistd.h>
#include <cstring>

namespace platform {
namespace {

struct Echo {
    icmphdr head{};
    std::array<quint8, 56> filler{};
};

// Of RFC 1071. The filler is all zero and adds nothing.
quint16 checksumOf(const icmphdr& head)
{
    quint32 sum = 0;
    for (const auto word : std::bit_cast<std::array<quint16, 4>>(head))
        sum += word;
    while (sum >> 16)
        sum = (sum & 0xffff) + (sum >> 16);
    return quint16(~sum);
}

}  // namespace

Ping::Ping(const QHostAddress& host, std::function<void()> answered)
    : host_(htonl(host.toIPv4Address())),
      answered_(std::move(answered)),
      identifier_(quint16(QRandomGenerator::global()->generate()))
{
    if (host.protocol() != QAbstractSocket::IPv4Protocol)
        return;
    // Systems allow the first kind to their users, or the second to root.
    socket_ = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, IPPROTO_ICMP);
    isRaw_ = socket_ < 0;
    if (isRaw_)
        socket_ = ::socket(AF_INET, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, IPPROTO_ICMP);
    if (socket_ < 0)
        return;
    notifier_ = std::make_unique<QSocketNotifier>(socket_, QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, notifier_.get(), [this] { read(); });
}

Ping::~Ping()
{
    notifier_.reset();
    if (socket_ >= 0)
        ::close(socket_);
}

bool Ping::send()
{
    Echo request;
    request.head.type = ICMP_ECHO;
    request.head.un.echo.id = identifier_;
    request.head.un.echo.sequence = htons(++sequence_);
    request.head.checksum = checksumOf(request.head);
    sockaddr_in to{};
    to.sin_family = AF_INET;
    to.sin_addr.s_addr = host_;
    return ::sendto(socket_, &request, sizeof request, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to) >
           0;
}

void Ping::read()
{
    std::array<quint8, 256> packet;
    sockaddr_in from{};
    socklen_t fromSize = sizeof from;
    const auto size =
        ::recvfrom(socket_, packet.data(), packet.size(), 0, reinterpret_cast<sockaddr*>(&from), &fromSize);
    if (size <= 0 || from.sin_addr.s_addr != host_)
        return;
    // A raw socket hears the replies to everybody, each behind its IP header.
    const size_t start = isRaw_ ? (packet[0] & 15u) * 4 : 0;
    icmphdr head;
    if (size_t(size) < start + sizeof head)
        return;
    std::memcpy(&head, packet.data() + start, sizeof head);
    if (head.type == ICMP_ECHOREPLY && (!isRaw_ || head.un.echo.id == identifier_))
        post(this, answered_);
}

}  // namespace platform
