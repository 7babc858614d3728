#pragma once

namespace linkage {

// Enters the pages of scenes and linkages.
void registerPages();

}  // namespace linkage
