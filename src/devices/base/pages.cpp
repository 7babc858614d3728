#include "devices/base/pages.h"

#include "devices/base/krcommoncontroller.h"
#include "devices/base/krdevsettingvc.h"
#include "ui/kit/pages.h"

namespace devices::base {

void registerPages()
{
    ui::registerPagesWith<Device, KRDeviceVC, KRCommonController, KRDevSettingVC>();
}

}  // namespace devices::base
