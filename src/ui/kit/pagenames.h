#pragma once

#include <QStringList>

namespace ui {

// All that have been entered, in alphabetical order.
QStringList pageNames();

}  // namespace ui
