#pragma once

#include "ui/kit/controller.h"

namespace demo {

// The list of everything the view kit has, each entry a page to look at and to touch.
std::shared_ptr<ui::Controller> makeList();
QStringList names();
std::shared_ptr<ui::Controller> makePage(const QString& name);

}  // namespace demo
