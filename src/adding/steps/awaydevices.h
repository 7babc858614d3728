#pragma once

#include "home/zuvomodel.h"

namespace adding {

// Hubs and Wi-Fi devices that the account has already, though the user is about to add them. Some weren't at
// home when a new device was to be told the Wi-Fi, as after a change of the router. Of others the binding was
// carried out, but its answer was lost. One flow may bring several home, so each is kept for later flows,
// until it is dropped or half an hour has passed.
class AwayDevices {
public:
    // Reads the user's hubs from the cloud again, and who is on line: some time before note() needs to know,
    // and when a search can't tell yet which devices are the user's.
    static void refresh();
    // Adds those that are away now. Both the home network and the cloud are asked, since either may miss one.
    static void note();
    // Adds one that is being bound. Until its kind is known, it counts as any kind.
    static void noteBinding(const QString& accessId);
    // Its binding has succeeded. It is kept until the next flow begins: a user who has gone back meanwhile
    // may search for it again.
    static void noteBound(const QString& accessId);
    static void dropBound();
    // The user has been told that it is back.
    static void drop(const QString& accessId);
    // Whether it was noted since then, and is as far as is known of one of these types. Without types any
    // will do.
    static bool contain(const home::ZuvoModel& device, const QList<int>& types, platform::Ms since);
};

}  // namespace adding
