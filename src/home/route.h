#pragma once

#include "home/device.h"

namespace home {

// Sends the command of a device on the shortest way that its hub has now: as a datagram or over HTTP on the
// home network, else through the cloud. Answers once: ok when the hub or the cloud has taken the command.
void route(const KRDeviceInfo& device, cloud::Done done);

}  // namespace home
