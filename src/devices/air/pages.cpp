#include "devices/air/pages.h"

namespace devices::air {

void registerPages()
{
}

}  // namespace devices::air
