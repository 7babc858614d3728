#pragma once

#include "devices/sensors/hotshakervc.h"
#include "ui/pages/krpagetabbarcontroller.h"

// What a shaker opens on: its own page, its messages and the shop, as tabs.
namespace devices::HotTabShow {

// "InCentre" begins with the security centre of all these shakers. The other pages are about the last of
// them.
std::shared_ptr<ui::KRPageTabBarController> initWithType(HotShakerVC::Type type,
                                                         const home::Devices& deviceInfo);

}  // namespace devices::HotTabShow
