#include "adding/gateway/pages.h"

#include "adding/gateway/hubsteps.h"
#include "ui/kit/pages.h"

namespace adding {

void registerGatewayPages()
{
    registerHubSteps();
    ui::registerPagesToCome({"QRScannVC", "SNInPutVC", "EPConfigVC", "OneKeyWaitingVC"});
}

}  // namespace adding
