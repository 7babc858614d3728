#pragma once

#include "cloud/data/datasdk.h"
#include "home/inturn.h"

// Commands leave in their turn (see home/inturn.h), and take the way that the device's hub has then.
namespace home {

// Sends the command of a device on the shortest way: as a datagram or over HTTP on the home network, else
// through the cloud.
void route(const KRDeviceInfo& device, cloud::Done done, platform::Task leaves = {});

// Sends a command, which may be bytes, over HTTP: to the hub when that is heard, else to the cloud.
void routeByHttp(const EPDevice& device, int dpId, const cloud::Publish& command, cloud::Done done);

}  // namespace home
