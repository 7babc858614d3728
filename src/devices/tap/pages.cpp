#include "devices/tap/pages.h"

namespace devices::tap {

void registerPages()
{
}

}  // namespace devices::tap
