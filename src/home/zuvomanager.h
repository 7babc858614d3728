#pragma once

#include "cloud/user/usersdk.h"
#include "home/zuvomodel.h"

namespace home {

using Broadcasts = QList<std::shared_ptr<Broadcast>>;

// Finds the user's hubs: in the cloud and on the home network.
class ZuvoManager {
public:
    // The hubs in the cloud, each with its status.
    static void searchMyZuvo(cloud::Found<Hubs> done);
    // Marks those of the data cache that were heard on the home network, and answers them.
    static Hubs searchMyZuvoEX();
    // Searches the home network, which takes some seconds; nothing when it can't be searched.
    static void searchLocalZuvo(std::function<void(const std::optional<Broadcasts>& heard)> done);
};

}  // namespace home
