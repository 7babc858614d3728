#pragma once

namespace adding {

// Enters the pages that add Wi-Fi devices and cameras.
void registerDevicePages();

}  // namespace adding
