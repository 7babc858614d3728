// No page of the application uses this: only provisioning/module does.
#pragma once

#include "platform/owner.h"

#include <QHostAddress>

#include <functional>
#include <memory>

class QSocketNotifier;

namespace platform {

// Asks one IPv4 host whether it is there (ICMP echo), on the main loop, for as long as this lives.
class Ping : public Owner {
public:
    // `answered` is called for each reply, and may end the ping.
    Ping(const QHostAddress& host, std::function<void()> answered);
    Ping(const Ping&) = delete;
    Ping& operator=(const Ping&) = delete;
    ~Ping();

    // Not when the host has no IPv4 address, or the system lets this user send no pings.
    bool isStarted() const { return socket_ >= 0; }
    bool send();  // one request

private:
    void read();

    quint32 host_;
    std::function<void()> answered_;
    int socket_ = -1;
    bool isRaw_ = false;
    quint16 identifier_;
    quint16 sequence_ = 0;
    std::unique_ptr<QSocketNotifier> notifier_;
};

}  // namespace platform
