#pragma once

namespace screens {

// Enters the pages that several rooms open.
void registerPages();

}  // namespace screens
