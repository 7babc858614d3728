#pragma once

namespace devices::sensors {

// Enters the pages of sensors and appliances.
void registerPages();

}  // namespace devices::sensors
