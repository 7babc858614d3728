#include "devices/hubs/pages.h"

namespace devices::hubs {

void registerPages()
{
}

}  // namespace devices::hubs
