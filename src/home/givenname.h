#pragma once

#include "home/device.h"

namespace home {

// The name that the user gave a device; empty where its id stands in for one.
inline QString givenName(const EPDevice& device)
{
    return isSameId(device.alias(), device.epId()) ? QString() : device.alias();
}

}  // namespace home
