#pragma once

namespace platform {

// Who knows that those kept for the next HTTP requests lead nowhere has new ones made.
void forgetConnections();

}  // namespace platform
