#include "devices/air/pages.h"

#include "devices/air/aircleanervc.h"
#include "devices/air/airstationvc.h"
#include "ui/kit/pages.h"

namespace devices::air {

void registerPages()
{
    ui::registerPagesWith<Device, AirCleanerMainViewController, AirStationVC>();
}

}  // namespace devices::air
