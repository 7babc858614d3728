#pragma once

#include <QByteArray>

#include <atomic>
#include <chrono>
#include <functional>
#include <thread>
#include <vector>

namespace provisioning {

// A device that is in no network yet can't read what a datagram holds. It sees only where it goes and how
// long it is.
struct Datagram {
    quint32 group;  // 234.18.18.18 is 0xea121212
    QByteArray payload;
    std::chrono::microseconds pause;  // after it
};

constexpr quint32 groupOf(quint8 first, quint8 second, quint8 third, quint8 fourth)
{
    return quint32(first) << 24 | second << 16 | third << 8 | fourth;
}

// Sends the same datagrams again and again, on a thread of its own. Its pauses are the radio's and don't
// follow the application's clock. Destroyed, it ends at once.
class DatagramLoop {
public:
    // Both are called on the thread.
    struct Listener {
        std::function<void(const Datagram&)> failed = {};  // for the first one of each pass
        std::function<void()> finished = {};
    };

    DatagramLoop(std::vector<Datagram> pass, quint16 port, Listener listener);

    void finish() { goesOn_ = false; }  // with the pass that has begun

private:
    std::atomic<bool> goesOn_ = true;
    std::jthread thread_;
};

}  // namespace provisioning
