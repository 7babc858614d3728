#pragma once

namespace devices::base {

// Enters the pages that devices of all kinds share.
void registerPages();

}  // namespace devices::base
