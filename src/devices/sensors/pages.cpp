#include "devices/sensors/pages.h"

namespace devices::sensors {

void registerPages()
{
}

}  // namespace devices::sensors
