#include "devices/base/pages.h"

#include "devices/base/krdevicevc.h"
#include "ui/kit/pages.h"

namespace devices::base {

void registerPages()
{
    ui::registerPagesWith<std::shared_ptr<home::KRDeviceInfo>, KRDeviceVC>();
    ui::registerPagesToCome({"KRDevSettingVC", "KRCommonController"});
}

}  // namespace devices::base
