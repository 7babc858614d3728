#include "devices/lighting/pages.h"

#include "devices/lighting/curtainvc.h"
#include "devices/lighting/jlmcurtainvc.h"
#include "devices/lighting/zslightvc.h"
#include "devices/lighting/zsswitchvc.h"
#include "ui/kit/pages.h"

namespace devices::lighting {

void registerPages()
{
    ui::registerPagesWith<std::shared_ptr<home::KRDeviceInfo>, ZSSwitchVC, ZSLightVC, CurtainVC,
                          JLMCurtainVC>();
}

}  // namespace devices::lighting
