#pragma once

namespace camera {

// Enters the pages of the cameras.
void registerPages();

}  // namespace camera
