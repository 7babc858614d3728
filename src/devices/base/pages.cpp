#include "devices/base/pages.h"

#include "devices/base/krcommoncontroller.h"
#include "ui/kit/pages.h"

namespace devices::base {

void registerPages()
{
    ui::registerPagesWith<Device, KRDeviceVC, KRCommonController>();
    ui::registerPagesToCome({"KRDevSettingVC"});
}

}  // namespace devices::base
