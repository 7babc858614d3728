#pragma once

#include <QStringList>

namespace stranger {

// The classes of the application's pages, without those that others are derived from.
QStringList pageClasses();

}  // namespace stranger
