#pragma once

#include "platform/json.h"

namespace devices {

// A value that a socket reports.
struct SocketPoint {
    int dpId = 0;  // 0 for one that it doesn't have
    const char* key = "";
    double perUnit = 1;  // steps of the value in a kWh, volt, milliampere or watt; of a leakage, in an ampere
    int decimals = 2;

    qint64 raw(const QJsonObject& value) const { return platform::integerOf(value[key]); }
};

// All in which the metering sockets differ.
struct SocketBrand {
    SocketPoint relay{}, energy{}, voltage{}, current{};
    SocketPoint power{};  // without it, power is voltage times current
    SocketPoint leakage{};
    SocketPoint measuring{};  // the socket reports its readings only when it is asked here
    bool canBeDeleted = true;
    const char* resetKey = "";  // of the preference with each socket's counter at its last reset
    struct Pictures {
        const char *offLine, *off, *idle, *loaded, *leaking;
    } pictures{};
};

inline constexpr SocketBrand kplSocket{
    .relay = {1, "Relay_Switch"},
    .energy = {2, "hps", 100},
    .voltage = {6, "cv", 10},
    .current = {7, "ca", 0.1},
    .power = {8, "cw", 10},
    .measuring = {3, "Request_Power_Size"},
    .canBeDeleted = false,
    .resetKey = "resetElectric",
    .pictures = {"K【凯普乐插座】图示在离线", "K【凯普乐插座】图示在线关闭", "K【凯普乐插座】图示在线未负载",
                 "K【凯普乐插座】图示在线负载", ""}};

inline constexpr SocketBrand pcSocket{
    .relay = {3, "switch"},
    .energy = {4, "electricity", 10},
    .voltage = {1, "voltage", 10, 1},
    .current = {2, "current", 10},
    .leakage = {5, "leakage", 100000},
    .resetKey = "pcResetElectric",
    .pictures = {"墙面插座1", "墙面插座5", "墙面插座2", "墙面插座3", "墙面插座4"}};

// "3.45kWh", or "--kWh" for what isn't known.
inline QString figure(std::optional<double> value, const QString& unit, int decimals = 2)
{
    return (value ? QString::number(*value, 'f', decimals) : QStringLiteral("--")) + unit;
}

}  // namespace devices
