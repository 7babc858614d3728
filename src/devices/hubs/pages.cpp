#include "devices/hubs/pages.h"

#include "devices/hubs/epeditvc.h"
#include "devices/hubs/krdeviceupdatevc.h"
#include "devices/hubs/myzuvoeditvc.h"
#include "devices/hubs/myzuvovc.h"
#include "ui/kit/pages.h"

namespace devices::hubs {

void registerPages()
{
    ui::registerPages<MyZuvoVC, KRDeviceUpdateVC>();
    ui::registerPagesWith<Hub, MyZuvoEditVC>();
    ui::registerPagesWith<EndPoint, EPEditVC>();
}

}  // namespace devices::hubs
