#pragma once

#include "provisioning/smartconfig/datagramloop.h"
#include "provisioning/smartconfig/groupframe.h"

#include <QString>

#include <memory>
#include <optional>

namespace provisioning {

// Tells the Wi-Fi's name and pass phrase by the groups 234.x.y.z that datagrams are sent to.
class MulticastSender {
public:
    // What differs between the kinds of device that listen.
    struct Options {
        const char* keySetting;  // holds the devices' key in hexadecimal digits
        int longestSsid;
        int preambles;  // in each pass
        std::chrono::microseconds pause;
        std::optional<QByteArrayView> payload;  // else random bytes
        bool finishesPass;                      // after a stop
    };
    static const Options wificast;     // sockets and robots
    static const Options mcastConfig;  // cameras

    enum Version { V1 = 1, V4 = 2 };
    enum Field { AuthMode = 1, Ssid = 2, Password = 3, Custom = 127 };

    // Without a key, that of the settings; without a target, for any device.
    explicit MulticastSender(const Options& options, const QByteArray& key = {},
                             const QByteArray& target = {}, int versions = V1);

    // Refuses what doesn't fit its field, which then stays as it was.
    bool put(int field, const QByteArray& value);
    // Ends what is left of an earlier transmission, and sends until it is stopped or destroyed. False when
    // there is nothing to send: the key is missing, or the custom data are too long.
    bool start();
    void stop();

    std::vector<Datagram> pass() const;

private:
    Options options_;
    int versions_;
    FrameContent content_;
    std::unique_ptr<DatagramLoop> loop_;
};

// "AA:bb:0C:dd:EE:01" as its six bytes; any other text means any device.
QByteArray targetOf(const QString& text);

}  // namespace provisioning
