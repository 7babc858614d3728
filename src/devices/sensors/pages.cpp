#include "devices/sensors/pages.h"

#include "ui/kit/pages.h"

namespace devices::sensors {

void registerPages()
{
    ui::registerPagesToCome({"HotTabShow", "GateMagnetismVC", "KPLIRAlertVC", "KPLSmogAlarmVC",
                             "KPLGasAlarmVC", "GasAlarmVC", "THInfraredVC", "SweepRobotVC", "KRMusicVC"});
}

}  // namespace devices::sensors
