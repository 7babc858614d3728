#pragma once

#include "ui/kit/textfield.h"

// Names of hubs, devices, modes and linkages may be 14 wide; a Chinese character counts twice.
namespace screens {

// Cuts a name that is too wide, and says so. False when it had to.
bool limitName(ui::TextField& field);
// The same whenever the editing of this field ends.
void keepNameLimit(ui::TextField& field);

}  // namespace screens
