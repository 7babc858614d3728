#pragma once

#include "platform/display.h"

namespace ui {

// The key window, for the rooms that know no views.
const platform::Display& keyDisplay();

}  // namespace ui
