#pragma once

#include "devices/base/krdevicevc.h"

// The user hears of an air cleaner's filter when 5 % of its life is left, and when it is used up.
namespace devices::air {

// On its page, by a dialog: each of the two warnings once, until the filter is renewed. A page that isn't
// seen opens no dialog, and leaves the warning for later.
void warnOfFilter(const QString& epId, int filterLife, bool isSeen);

// By pushes: sees to it that the cloud has the two rules, unless the user has switched one of them off.
void linkageInfo(const Device& cleaner);

}  // namespace devices::air
