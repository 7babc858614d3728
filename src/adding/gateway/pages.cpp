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
    auto& lan = home::KRCommonHandle::sharedClient();
    lan.setPopup([&lan](ui::View& host, home::Broadcasts offers) {
        if (!lan.hasHeardAll() && ZuvoGateWayView::existInView(host))
            return;  // the Wi-Fi was gone, perhaps only for a moment
        offers.removeIf([](const auto& hub) { return isJustBound(hub->gwId); });
        const bool isHomePage = &host == lan.rootView().get();
        isHomePage ? ZuvoGateWayView::offer(host, offers) : ZuvoGateWayView::showInView(host, offers);
    });
}

}  // namespace adding
