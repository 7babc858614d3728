#include "adding/devices/pages.h"

namespace adding {

void registerDevicePages()
{
}

}  // namespace adding
