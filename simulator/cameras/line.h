#pragma once

#include "camera/p2p/transfer.h"
#include "platform/mainloop.h"

#include <QUdpSocket>

#include <random>

namespace simulator {

// What happens to datagrams between the phone and everything of the cameras, each way.
class Line {
public:
    struct Faults {
        platform::Ms delay{0};
        double loss = 0;  // these three in per cent of the datagrams
        double doubling = 0;
        double reordering = 0;  // such a datagram is overtaken by those of the next 25 ms
    };

    void set(const Faults& faults) { faults_ = faults; }
    void carry(const platform::Owner* owner, const platform::Task& arrive);

private:
    bool happens(double perCent) { return std::uniform_real_distribution(0., 100.)(random_) < perCent; }

    Faults faults_;
    std::mt19937 random_;
};

// A UDP port that speaks the camera link. What passes between it and the phone goes over the line.
class LinkPort : public platform::Owner {
public:
    using Listener = std::function<void(const p2p::Message&, p2p::Address from)>;
    LinkPort(Line& line, p2p::Address address, Listener listener);  // port 0: any free one

    p2p::Address address() const { return {socket_.localAddress().toIPv4Address(), socket_.localPort()}; }
    void send(const p2p::Message& message, p2p::Address to);

private:
    void pass(p2p::Address peer, const platform::Task& arrive);

    Line& line_;
    Listener listener_;
    QUdpSocket socket_;
};

// A camera's end of a session.
class DeviceEnd {
public:
    DeviceEnd(LinkPort& port, p2p::Address remote);

    p2p::Transfer& streams() { return streams_; }
    void take(const p2p::Message& message);
    void cycle();  // every 10 ms
    void close();
    bool isOpen() const { return open_; }
    bool isInUse() const { return open_ && heard_; }  // the phone has taken the way that was offered

private:
    std::function<void(const p2p::Message&)> send_;
    p2p::Transfer streams_{send_};
    bool open_ = true;
    bool heard_ = false;
    platform::Ms lastHeard_ = platform::now();
    platform::Ms nextAlive_ = platform::now();
    bool asksAfterData_ = false;
};

std::uint32_t hostOf(const QString& address);
bool isPhone(p2p::Address address);

}  // namespace simulator
