#include "devices/hubs/pages.h"

#include "ui/kit/pages.h"

namespace devices::hubs {

void registerPages()
{
    ui::registerPagesToCome({"MyZuvoVC", "KRDeviceUpdateVC", "EPEditVC"});
}

}  // namespace devices::hubs
