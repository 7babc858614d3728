#pragma once

#include "platform/owner.h"
#include "platform/registration.h"
#include "provisioning/smartconfig/datagramloop.h"

#include <QString>

#include <memory>

namespace provisioning {

// All are told on the main loop, with the object that tells them as sender.
inline constexpr auto SISOSenderStopped = "SISOSenderStopped";
inline constexpr auto SISOSenderFailed = "SISOSenderFailed";  // a datagram couldn't be sent
inline constexpr auto ConfigSenderStopped = "ConfigSenderStopped";

using PacketLengthSender = DatagramLoop;

// Tells the Wi-Fi's name and pass phrase by the lengths of datagrams: each is one value, and the last number
// of its group says which. Two streams of a fixed length beside them show the receiver what the radio adds.
// It rests while the application isn't active.
class SISOSender : public platform::Owner {
public:
    struct Content {
        QString ssid;
        QString password;
        int mode = 0;
        int baseLength = 0;

        bool fits() const;  // there are 256 groups
        bool operator==(const Content&) const = default;
    };

    SISOSender();
    SISOSender(const SISOSender&) = delete;
    SISOSender& operator=(const SISOSender&) = delete;

    // Begins afresh, unless it is sending the same already. Sends nothing when the content doesn't fit.
    bool start(const Content& content);
    // The pass that has begun is sent whole; then SISOSenderStopped is told, unless a start came between.
    void stop();

private:
    struct Transmission;

    void transmit();
    void checkStopAll();
    void handleEnterbackground();
    void handleReactive();

    Content content_;
    bool bContinue_ = false;
    std::shared_ptr<Transmission> transmission_;
    platform::Registration resignation_;
    platform::Registration activation_;
};

// The packet-length sender as the air cleaner and the hub on a Wi-Fi module want it.
class SmartConfigApply {
public:
    SmartConfigApply();

    void setSSID(const QString& ssid, const QString& password, int mode);  // for the next start
    bool apply() { return sisoSender_.start(content_); }
    void stop() { sisoSender_.stop(); }  // ConfigSenderStopped follows

private:
    SISOSender::Content content_;
    SISOSender sisoSender_;
    platform::Registration sisoStopped_;
};

}  // namespace provisioning
