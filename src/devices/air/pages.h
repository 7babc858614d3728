#pragma once

namespace devices::air {

// Enters the pages of the air cleaner and the air station.
void registerPages();

}  // namespace devices::air
