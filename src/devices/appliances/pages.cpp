#include "devices/appliances/pages.h"

#include "devices/appliances/heatervc.h"
#include "devices/appliances/krmusicvc.h"
#include "devices/appliances/sweeprobotvc.h"
#include "ui/kit/pages.h"

namespace devices::appliances {

void registerPages()
{
    ui::registerPagesWith<Device, SweepRobotVC, KRMusicVC, HeaterVC>();
}

}  // namespace devices::appliances
