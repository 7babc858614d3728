#include "devices/sensors/pages.h"

#include "devices/sensors/gasalarmvc.h"
#include "devices/sensors/gatemagnetismvc.h"
#include "devices/sensors/hotshakervc.h"
#include "devices/sensors/hottabshow.h"
#include "devices/sensors/kickquiltvc.h"
#include "devices/sensors/kpliralertvc.h"
#include "devices/sensors/multihotshakervc.h"
#include "devices/sensors/shakecountervc.h"
#include "devices/sensors/thinfraredvc.h"
#include "ui/kit/pages.h"

namespace devices::sensors {

void registerPages()
{
    ui::registerPagesWith<Device, GateMagnetismVC, GasAlarmVC, THInfraredVC, KickQuiltVC, ShakeCounterVC>();
    ui::registerPagesWith<home::Devices, MultiHotShakerVC>();
    ui::registerPageWith<home::Devices>("HotTabShow", [](const home::Devices& shakers) {
        return HotTabShow::initWithType(HotShakerVC::Tab, shakers);
    });

    const std::pair<const char*, const char*> alarms[] = {
        {"KPLIRAlertVC", "%1红外警报"}, {"KPLSmogAlarmVC", "%1烟雾警报"}, {"KPLGasAlarmVC", "%1燃气警报"}};
    for (const auto& [name, push] : alarms) {
        ui::registerPageWith<Device>(name, [push = push](const Device& sensor) {
            return std::make_shared<KPLIRAlertVC>(sensor, push);
        });
    }
}

}  // namespace devices::sensors
