#pragma once

#include "ui/kit/pages.h"

namespace home {
class KRDeviceInfo;
}

namespace screens {

// The page of a device, for the home page (mode 0) or for the editors of scenes and linkages (mode 1). A type
// without a page of its own gets the generic one.
std::shared_ptr<ui::Controller> pageOfDevice(const std::shared_ptr<home::KRDeviceInfo>& device, int mode = 0);

// Opens the list of the devices that can be added, over whatever page is seen.
void openAddingList();

}  // namespace screens
