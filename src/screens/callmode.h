#pragma once

#include "model/mode.h"
#include "ui/kit/controller.h"

namespace screens {

// Runs a scene, with the page covered meanwhile, and tells the user how that has ended. The page is kept
// until then. An answer to a login that is over counts as failed, and isn't told.
void callMode(ui::Controller& page, const model::KRMode& mode, std::function<void(bool ok)> done);

}  // namespace screens
