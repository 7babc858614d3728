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
};

// Of all threads.
std::optional<Line> bestLine();

}  // namespace platform
