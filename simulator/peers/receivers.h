#pragma once

#include "simulator/peers/homenetwork.h"

#include <QSocketNotifier>

#include <optional>

// How a device that is in no network yet learns the home's Wi-Fi from what goes through the air.
namespace simulator {

// All that it can tell of somebody else's datagram.
struct Overheard {
    std::array<quint8, 4> group;
    int length;  // with what the radio adds
};

// Listens to all multicast datagrams on the home network's cable, as a radio does.
class Antenna {
public:
    explicit Antenna(std::function<void(const Overheard&)> hear);
    ~Antenna();

    void listen();  // to what has come so far

private:
    std::function<void(const Overheard&)> hear_;
    QSocketNotifier notifier_;
};

// Numbered pieces that come in any order and again and again. One that has changed begins a new message.
class Pieces {
public:
    void take(int number, int value);
    // The values of the first so many, once all of these are there.
    std::optional<std::vector<int>> first(int count) const;
    void clear() { values_.clear(); }

private:
    std::map<int, int> values_;
};

// Each length is a value, and its group says which.
class LengthReceiver {
public:
    std::optional<Wifi> hear(const Overheard& datagram);

private:
    std::array<int, 2> markers_{};
    Pieces pieces_;
};

// Each group holds two bytes of a frame, which is encrypted.
class GroupReceiver {
public:
    explicit GroupReceiver(QByteArray key) : key_(std::move(key)) {}
    std::optional<Wifi> hear(const Overheard& datagram);

private:
    std::optional<Wifi> open(const QByteArray& frame) const;

    QByteArray key_;
    std::array<int, 3> preamble_{};
    Pieces pieces_;
    QByteArray lastFrame_;  // opening one takes longer than sending it
    std::optional<Wifi> lastWifi_;
};

}  // namespace simulator
