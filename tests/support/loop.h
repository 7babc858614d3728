#pragma once

#include <chrono>
#include <functional>

namespace testing_support {

// Runs the main loop until the condition holds, while a hand-moved clock stands. Answers whether it came to
// hold. Who waits for another process's work needs more real time on a busy machine.
bool until(const std::function<bool()>& condition, std::chrono::seconds atMost = std::chrono::seconds(5));

}  // namespace testing_support

using testing_support::until;
