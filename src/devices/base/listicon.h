#pragma once

#include "home/device.h"
#include "model/devicetypes.h"
#include "ui/kit/image.h"

namespace devices {

// A device's picture in the rows of lists; it tells whether the device is on line.
inline ui::Image listIconOf(const home::EPDevice& device)
{
    return ui::Image::named(model::deviceListIconNameForEpType(device.epType.toInt(), device.online));
}

}  // namespace devices
