#pragma once

#include "simulator/cameras/line.h"

namespace simulator {

class Camera;

// The three servers at which cameras are asked for, and the relay.
class Rendezvous {
public:
    Rendezvous(Line& line, const std::vector<std::unique_ptr<Camera>>& cameras);

private:
    // Two who show the same word at the relay are joined.
    struct Meeting {
        p2p::st_P2P_DeviceId id;
        std::array<p2p::Address, 2> ends;  // by role
    };

    void serve(LinkPort& server, const p2p::Message& message, p2p::Address from);
    void offerRelay(const p2p::Message& message, p2p::Address from);
    LinkPort& openMeeting(std::uint32_t magicWord);
    Camera* cameraWith(const p2p::st_P2P_DeviceId& id) const;
    p2p::RequestResult resultFor(const p2p::st_P2P_DeviceId& id) const;

    Line& line_;
    const std::vector<std::unique_ptr<Camera>>& cameras_;
    std::array<std::unique_ptr<LinkPort>, 3> servers_;
    LinkPort relay_;
    std::map<std::uint32_t, std::unique_ptr<LinkPort>> meetings_;  // by magic word
    std::uint32_t lastWord_ = 0x52000000;
};

}  // namespace simulator
