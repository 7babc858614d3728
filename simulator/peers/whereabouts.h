#pragma once

namespace simulator {

class Simulator;

// Whether the phone has left the home network, for all peers that it can reach only there.
struct Whereabouts {
    explicit Whereabouts(Simulator&) {}
    bool away = false;
};

}  // namespace simulator
