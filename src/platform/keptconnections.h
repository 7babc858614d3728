#pragma once

namespace platform {

// Makes the next HTTP requests open new connections. To be called by whoever notices that the kept ones lead
// nowhere.
void forgetConnections();

}  // namespace platform
