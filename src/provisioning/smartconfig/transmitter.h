#pragma once

#include <QString>

#include <memory>

namespace provisioning {

class MulticastSender;
class SmartConfigApply;

// Tells a new device the home's Wi-Fi, in the way that its kind listens. A page owns one; when that goes, the
// sending ends at once.
class Transmitter {
public:
    enum Way {
        Cable,          // nothing is sent
        PacketLengths,  // the air cleaner, the hub on a Wi-Fi module
        Wificast,       // the socket, the robot
        Camera,
    };

    explicit Transmitter(Way way);
    ~Transmitter();

    // Whether the way has room for them.
    static bool fits(Way way, const QString& ssid, const QString& password);

    // Takes the place of an earlier transmission, and sends until it is stopped. False when it can't send.
    bool start(const QString& ssid, const QString& password);
    void stop();

private:
    Way way_;
    std::unique_ptr<SmartConfigApply> lengths_;
    std::unique_ptr<MulticastSender> groups_;
};

}  // namespace provisioning
