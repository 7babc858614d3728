#pragma once

namespace devices::tap {

// Enters the pages of the tap sensor.
void registerPages();

}  // namespace devices::tap
