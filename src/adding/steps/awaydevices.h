#pragma once

#include "home/zuvomodel.h"

#include <QSet>

namespace adding {

// The hubs and Wi-Fi devices of the account that weren't at home when a new one was to be told the Wi-Fi.
// After a change of the router they are what the user has before him, and the account has them already.
class AwayDevices {
public:
    // Has the cloud asked who is on line, some time before the next.
    static void refresh();
    // Adds those of now. Both the home network and the cloud are asked, since either may miss one.
    void note();
    bool contains(const home::ZuvoModel& device) const { return ids_->contains(device.appId); }

private:
    // By access id: one that was added by its code may have no other yet.
    std::shared_ptr<QSet<QString>> ids_ = std::make_shared<QSet<QString>>();  // shared with the request
};

}  // namespace adding
