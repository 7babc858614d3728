#include "adding/devices/pages.h"

#include "adding/devices/camerasteps.h"
#include "adding/devices/ccconfigcameravc.h"
#include "adding/devices/devicesteps.h"
#include "adding/devices/krguidvc.h"
#include "ui/kit/pages.h"

namespace adding {

void registerDevicePages()
{
    ui::registerPages<KRGuideHelloVC, KRCamConfigSuccessVC>();
    ui::registerPagesWith<bool, KROneKeyVC>();
    ui::registerPagesWith<int, CCConfigCameraVC>();
    registerDeviceSteps();
}

}  // namespace adding
