#pragma once

namespace mall {

// Enters the pages of the bought services.
void registerServicePages();

}  // namespace mall
