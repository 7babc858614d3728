#pragma once

namespace devices::sockets {

// Enters the pages of sockets and plugs.
void registerPages();

}  // namespace devices::sockets
