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

// Of all threads.
std::optional<Line> bestLine();

// Ours towards another one, by default any of the internet's; none without a way there.
QHostAddress outwardAddress(const QHostAddress& other = QHostAddress("192.0.2.1"));

}  // namespace platform
