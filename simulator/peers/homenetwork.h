#pragma once

#include "simulator/peers/lanhub.h"

namespace simulator {

struct Wifi {
    QString name;
    QString password;

    bool operator==(const Wifi&) const = default;
};

// The home's own network: its Wi-Fi, and the hubs and Wi-Fi devices that are on it.
class HomeNetwork {
public:
    explicit HomeNetwork(Simulator& home);

    Wifi wifi;
    std::vector<std::unique_ptr<LanHub>> hubs;

    int room() const;       // for so many more
    LanHub& add(Hub& hub);  // gives it the next address
    void bringPhoneHome();

private:
    Simulator& home_;
};

}  // namespace simulator
