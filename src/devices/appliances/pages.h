#pragma once

namespace devices::appliances {

// Enters the pages of appliances.
void registerPages();

}  // namespace devices::appliances
