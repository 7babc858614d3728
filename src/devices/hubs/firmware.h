#pragma once

#include "devices/hubs/rows.h"
#include "home/badge.h"
#include "screens/hubvisit.h"

// Firmware, as hubs on the home network tell of it and upgrade it. An entry is an end point with its
// "version".
namespace devices {

// Answers with the versions in "gateway". Only a hub that announces an upgrade tells them.
void readVersions(const QString& gwId, home::HubDone done);
// Tells the hub to upgrade this entry, and the user how that went.
void upgradeFirmware(ui::Controller& page, const EndPoint& entry, screens::HubVisited done);

}  // namespace devices
