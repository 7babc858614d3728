#pragma once

#include <QNetworkInterface>

#include <optional>

namespace platform {

// What leads out of this machine, the best first.
enum class LineKind { Wireless, Wired, Mobile, Tunnel };

struct Line {
    LineKind kind;
    int interface;
    QNetworkAddressEntry address;  // IPv4

    bool leadsHome() const { return kind == LineKind::Wireless || kind == LineKind::Wired; }
    QString wifiName() const;  // none on a cable, or where the system doesn't tell
};

// From any thread.
std::optional<Line> bestLine();

// The way to the internet: our own address on it, null without a way, and the router.
std::pair<QHostAddress, QHostAddress> wayOut();

}  // namespace platform
