#pragma once

#include "camera/p2p/wire.h"
#include "platform/mainloop.h"

#include <memory>

namespace p2p {

using platform::Ms;
using namespace std::chrono_literals;
using RealClock = std::chrono::steady_clock;

struct Received {
    Message message;
    Address from;
};

// A UDP socket for which one thread waits, and from which any may send.
class Socket {
public:
    // Bound to the port, or for 0 to a random one; none when that fails.
    static std::unique_ptr<Socket> open(std::uint16_t port);
    Socket(int descriptor, std::array<int, 2> wakePipe);
    Socket(const Socket&) = delete;
    ~Socket();

    int descriptor() const { return descriptor_; }
    Address localAddress() const;
    // The own address by which the system would reach a host; 0 when it has no way there.
    static std::uint32_t hostTowards(Address remote);

    // What can't be sent counts as lost on the way.
    void send(const Message& message, Address to) const;
    void broadcast(const Message& message, std::uint16_t port) const;

    // Waits in real time. Answers nothing after that time, after a wake(), or for a datagram that is no
    // message.
    std::optional<Received> receive(Ms atMost, int largestBody = largestDatagram - headerSize);
    // The same for a message of the set-up. The wait also ends at `time` of the application's clock, and when
    // a test moves that clock.
    std::optional<Received> receiveUntil(Ms time, Ms atMost = 200ms);
    void wake() const;

private:
    int descriptor_;
    std::array<int, 2> wakePipe_;
};

// The IPv4 addresses of hosts, or 0 for one without. All are looked up at once. When the first is found, the
// others get two more seconds: a name that is gone costs no more than that.
std::vector<std::uint32_t> resolveHosts(const std::vector<std::string>& names, std::stop_token stop);

}  // namespace p2p
