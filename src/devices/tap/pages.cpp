#include "devices/tap/pages.h"

#include "devices/tap/pkmainvc.h"
#include "ui/kit/pages.h"

namespace devices::tap {

void registerPages()
{
    ui::registerPagesWith<Device, PKMainVC>();
}

}  // namespace devices::tap
