#pragma once

#include "home/zuvomodel.h"

namespace adding {

// The hubs and Wi-Fi devices that the account has already, though the user is about to add them: those that
// weren't at home when a new one was to be told the Wi-Fi, as after a change of the router, and those whose
// binding was taken without an answer. One flow may bring several home. So each is kept for later flows,
// until it is dropped or half an hour has passed.
class AwayDevices {
public:
    // Has the cloud asked who is on line, some time before the next.
    static void refresh();
    // Adds those that are away now. Both the home network and the cloud are asked, since either may miss one.
    static void note();
    // One that is being bound. Until its kind is known, any will do.
    static void noteBinding(const QString& accessId);
    // Its binding was taken. Who has gone back meanwhile may search for it again, until the next flow begins.
    static void noteBound(const QString& accessId);
    static void dropBound();
    // The user has been told that it is back.
    static void drop(const QString& accessId);
    // Whether it was noted since then, and is as far as is known of one of these types. Without types any
    // will do.
    static bool contain(const home::ZuvoModel& device, const QList<int>& types, platform::Ms since);
};

}  // namespace adding
