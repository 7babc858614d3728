#pragma once

#include "home/device.h"

namespace devices {

// The name that the user gave a device; empty where its id stands in for one.
inline QString givenName(const home::EPDevice& device)
{
    return home::isSameId(device.alias(), device.epId()) ? QString() : device.alias();
}

}  // namespace devices
