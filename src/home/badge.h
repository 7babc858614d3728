#pragma once

#include "platform/owner.h"

#include <functional>

namespace home {

class ZuvoModel;

bool announcesUpgrade(const ZuvoModel& hub);  // on the home network

// Whether one of the user's hubs on the home network announces an upgrade: 1, or else 0. Counted anew every
// few searches of the home network.
class Badge : public platform::Owner {
public:
    static int getUpgradeNum() { return shared().upgradeNum_; }
    // Hears of each change, in the place of the one who listened before.
    static void getUpgradeNum(std::function<void(int number)> block) { shared().block_ = std::move(block); }

private:
    Badge();
    static Badge& shared();
    void count();

    std::function<void(int)> block_;
    int upgradeNum_ = 0;
    int cycleNum_ = 3;  // hub lists since the last count
};

}  // namespace home
