#pragma once

#include <QString>

#include <functional>

namespace platform {

// Says that the program itself is wrong, where it can go on all the same: it asks for a page that nobody has
// entered, say. That is logged, and it fails the test that runs.
void mistake(const QString& what);
void setMistakeHandler(std::function<void(const QString& what)> handler);

}  // namespace platform
