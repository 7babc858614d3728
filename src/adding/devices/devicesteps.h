#pragma once

namespace adding {

// The shared steps as the Wi-Fi devices, the cameras and the motion sensor have them.
void registerDeviceSteps();

}  // namespace adding
