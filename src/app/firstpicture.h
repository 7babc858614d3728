#pragma once

namespace app {

// Launches the application and shows its window. What the launch asks of the cloud goes out as soon as the
// first picture is there, so that the picture doesn't wait for the network's libraries.
void launchAndShow();

}  // namespace app
