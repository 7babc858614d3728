#pragma once

namespace devices::sensors {

// Enters the pages of sensors.
void registerPages();

}  // namespace devices::sensors
