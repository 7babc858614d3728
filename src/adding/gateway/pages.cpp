#include "adding/gateway/pages.h"

#include "adding/gateway/codesteps.h"
#include "adding/gateway/epconfigvc.h"
#include "adding/gateway/hubsheet.h"
#include "adding/gateway/hubsteps.h"
#include "adding/gateway/miniguide.h"
#include "adding/gateway/onekeywaitingvc.h"
#include "adding/gateway/preparegatewayvc.h"
#include "home/commonhandle.h"
#include "ui/kit/pages.h"

namespace adding {

void registerGatewayPages()
{
    registerHubSteps();
    ui::registerPages<QRScannVC, SNInPutVC, EPConfigVC, ZuvoMiniGWStep1VC, PrepareGatewayVC>();
    ui::registerPagesWith<QString, OneKeyWaitingVC>();
    home::KRCommonHandle::sharedClient().setPopup(ZuvoGateWayView::offer);
}

}  // namespace adding
