#pragma once

namespace devices::hubs {

// Enters the pages of the hubs and their firmware.
void registerPages();

}  // namespace devices::hubs
