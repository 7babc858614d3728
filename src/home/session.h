#pragma once

#include <functional>

namespace home {

// Ends the user's session: everything of the user is dropped and the login page comes back. Forced when the
// cloud ended it, not the user. The application's shell says what is to be done.
void endSession(bool forced = false);
void setSessionEnd(std::function<void(bool forced)> end);

}  // namespace home
