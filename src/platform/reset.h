#pragma once

#include <functional>

// Tests start the application many times in one process. Whatever lives as long as the process and remembers
// something says here, once, how it forgets:
//     Badge::Badge() { platform::atReset([this] { upgradeNum_ = 0; }); }
namespace platform {

void atReset(std::function<void()> forget);
void resetAll();  // the latest first

}  // namespace platform
