#pragma once

#include <functional>

namespace testing_support {

// Runs the main loop until the condition holds, for at most 5 real seconds, while a hand-moved clock stands.
// Answers whether it came to hold.
bool until(const std::function<bool()>& condition);

}  // namespace testing_support

using testing_support::until;
