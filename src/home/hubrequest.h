#pragma once

#include "gateway/models.h"

#include <functional>

namespace home {

// How a piece of work with a hub on the home network ended.
struct HubAnswer {
    bool ok = false;
    int event = 0;                       // of the hub library, that ended it; 0: the hub was silent
    std::shared_ptr<Gateway> gateway{};  // what the hub said of itself, where that was asked for
};

// Called exactly once, in a later turn of the main loop.
using HubDone = std::function<void(const HubAnswer&)>;

}  // namespace home
