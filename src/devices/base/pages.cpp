#include "devices/base/pages.h"

#include "devices/base/krcommoncontroller.h"
#include "ui/kit/pages.h"
#include "devices/base/krdevsettingvc.h"

namespace devices::base {

void registerPages()
{
    ui::registerPagesWith<Device, KRDeviceVC, KRCommonController, KRDevSettingVC>();
}

}  // namespace devices::base
