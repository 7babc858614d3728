#pragma once

#include "ui/kit/controller.h"

// What MyZuvoVC and MyZuvoEditVC have in common.
namespace devices {

// Back to the page that it was told to return to, or else to the one before it. A page that isn't seen stays.
void leave(ui::Controller& page);

}  // namespace devices
