#include "camera/p2p/socket.h"

#include <QRandomGenerator>

#include <arpa/inet.h>
#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <poll.h>
#include <unistd.h>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace p2p {

namespace {

constexpr int receiveBufferSize = 1 << 20;  // a full window of several channels

// The sockets whose threads wait for the running clock.
struct ClockWaiters {
    std::mutex mutex;
    std::set<const Socket*> sockets;
    const int follower = platform::followClock([this](Ms) {
        const std::lock_guard lock(mutex);
        for (const auto* socket : sockets)
            socket->wake();
    });
} clockWaiters;

sockaddr_in systemAddress(Address address)
{
    sockaddr_in made{};
    made.sin_family = AF_INET;
    made.sin_port = htons(address.port);
    made.sin_addr.s_addr = htonl(address.host);
    return made;
}

Address addressOf(const void* system)
{
    const auto* address = static_cast<const sockaddr_in*>(system);
    return {ntohl(address->sin_addr.s_addr), ntohs(address->sin_port)};
}

// For bind and connect.
bool callWith(int (*call)(int, const sockaddr*, socklen_t), int descriptor, Address address)
{
    const auto system = systemAddress(address);
    return call(descriptor, reinterpret_cast<const sockaddr*>(&system), sizeof system) == 0;
}

std::uint32_t lookUp(const std::string& name)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    addrinfo* found = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0)
        return 0;
    const auto host = addressOf(found->ai_addr).host;
    freeaddrinfo(found);
    return host;
}

}  // namespace

std::unique_ptr<Socket> Socket::open(std::uint16_t port)
{
    std::array<int, 2> wakePipe{};
    if (pipe2(wakePipe.data(), O_NONBLOCK | O_CLOEXEC) != 0)
        return nullptr;
    const int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    auto made = std::make_unique<Socket>(descriptor, wakePipe);
    const int yes = 1;
    if (setsockopt(descriptor, SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes) != 0)
        return nullptr;
    setsockopt(descriptor, SOL_SOCKET, SO_RCVBUF, &receiveBufferSize, sizeof receiveBufferSize);
    for (int tries = port ? 1 : 1000; tries > 0; --tries) {
        const auto chosen = port ? port : std::uint16_t(QRandomGenerator::global()->bounded(10000, 30000));
        if (callWith(bind, descriptor, {0, chosen}))
            return made;
    }
    return nullptr;
}

Socket::Socket(int descriptor, std::array<int, 2> wakePipe) : descriptor_(descriptor), wakePipe_(wakePipe)
{
    const std::lock_guard lock(clockWaiters.mutex);
    clockWaiters.sockets.insert(this);
}

Socket::~Socket()
{
    const std::lock_guard lock(clockWaiters.mutex);
    clockWaiters.sockets.erase(this);
    for (const int descriptor : {descriptor_, wakePipe_[0], wakePipe_[1]})
        close(descriptor);
}

Address Socket::localAddress() const
{
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(descriptor_, reinterpret_cast<sockaddr*>(&address), &size);
    return addressOf(&address);
}

std::uint32_t Socket::hostTowards(Address remote)
{
    const auto socket = open(0);
    return socket && callWith(connect, socket->descriptor_, remote) ? socket->localAddress().host : 0;
}

void Socket::send(const Message& message, Address to) const
{
    if (to.host == 0)  // a server whose name wasn't found; the system would take 0 for this machine
        return;
    const auto datagram = writeMessage(message);
    const auto address = systemAddress(to);
    sendto(descriptor_, datagram.constData(), size_t(datagram.size()), 0,
           reinterpret_cast<const sockaddr*>(&address), sizeof address);
}

void Socket::broadcast(const Message& message, std::uint16_t port) const
{
    constexpr size_t mostInterfaces = 16;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0)
        return;
    std::set<QByteArray> names;
    for (const auto* each = interfaces; each && names.size() < mostInterfaces; each = each->ifa_next) {
        if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET)
            continue;
        const auto host = addressOf(each->ifa_addr).host;
        if (names.insert(QByteArray(each->ifa_name).split(':').first()).second &&
            (each->ifa_flags & IFF_UP) && host != INADDR_LOOPBACK)
            send(message, {host | 0xFF, port});
    }
    freeifaddrs(interfaces);
}

std::optional<Received> Socket::receive(Ms atMost, int largestBody)
{
    pollfd waits[] = {{descriptor_, POLLIN, 0}, {wakePipe_[0], POLLIN, 0}};
    if (poll(waits, 2, int(std::max(atMost, 0ms).count())) <= 0)
        return std::nullopt;
    char bytes[largestDatagram + 1];
    if (waits[1].revents && read(wakePipe_[0], bytes, sizeof bytes) > 0)
        return std::nullopt;
    sockaddr_in from{};
    socklen_t fromSize = sizeof from;
    const auto size =
        recvfrom(descriptor_, bytes, sizeof bytes, 0, reinterpret_cast<sockaddr*>(&from), &fromSize);
    auto message = size > 0 ? readMessage({bytes, size}, largestBody) : std::nullopt;
    if (!message)
        return std::nullopt;
    return Received{std::move(*message), addressOf(&from)};
}

std::optional<Received> Socket::receiveUntil(Ms time, Ms atMost)
{
    return receive(platform::clockStands() ? atMost : std::min(atMost, time - platform::now()),
                   largestSetUpBody);
}

void Socket::wake() const
{
    [[maybe_unused]] const auto written = write(wakePipe_[1], "", 1);  // a full pipe wakes as well
}

std::vector<std::uint32_t> resolveHosts(const std::vector<std::string>& names, std::stop_token stop)
{
    // The system's look-up can't be interrupted, so each gets a thread that is left to end by itself.
    struct Answers {
        std::mutex mutex;
        std::condition_variable_any came;
        std::vector<std::uint32_t> hosts;
        size_t awaited;
    };
    const auto answers = std::make_shared<Answers>();
    answers->hosts.resize(names.size());
    answers->awaited = names.size();
    for (size_t i = 0; i < names.size(); ++i) {
        std::thread([answers, i, name = names[i]] {
            const auto host = lookUp(name);
            const std::lock_guard lock(answers->mutex);
            answers->hosts[i] = host;
            --answers->awaited;
            answers->came.notify_all();
        }).detach();
    }
    std::unique_lock lock(answers->mutex);
    const auto all = [&] { return answers->awaited == 0; };
    const auto any = [&] { return all() || std::ranges::any_of(answers->hosts, std::identity()); };
    answers->came.wait(lock, stop, any);
    answers->came.wait_for(lock, stop, 2s, all);
    return answers->hosts;
}

}  // namespace p2p
