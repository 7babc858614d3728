#include "devices/sockets/pages.h"

namespace devices::sockets {

void registerPages()
{
}

}  // namespace devices::sockets
