#pragma once

namespace devices::lighting {

// Enters the pages of lights, switches and curtains.
void registerPages();

}  // namespace devices::lighting
