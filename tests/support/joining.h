#pragma once

#include "linkage/upkeep.h"
#include "support/home.h"
#include "support/loop.h"

#include <gtest/gtest.h>

namespace testing_support {

// This phone adds the device to that hub, which must have been heard. Its old hub still lists it.
inline void addToHub(SimulatedHome& home, const ::home::EPDevice& device, const QString& gwId)
{
    home.call("bringEndPoint", {{"hub", gwId},
                                {"id", device.epId().toUpper()},
                                {"type", device.epType.toInt()},
                                {"alias", device.alias()}});
    const auto add = [&](KovraConfigSDK& hubs) {
        return hubs.addEndPointWithId(gwId, device.epId(), device.alias());
    };
    std::optional<bool> isAdded;
    ::home::visitHub(gwId, {event_endpoint_added, event_endpoint_add_refused}, add,
                     [&](const ::home::HubAnswer& answer) { isAdded = answer.ok; });
    EXPECT_TRUE(until([&] { return isAdded.has_value(); }) && *isAdded);
    linkage::endPointAdded(device.epId().toUpper(), gwId);
}

}  // namespace testing_support

using testing_support::addToHub;
