#include "home/hubrequest.h"

namespace home {

void requestHub(const HubWork& work, const QString& gwId, const std::function<int(KovraConfigSDK&)>& send,
                HubDone done)
{
    auto& sdk = KovraConfigSDK::sharedConfigSDK();
    const auto request = std::make_shared<platform::Owner>();  // held by what it waits for
    const auto end = [=, &sdk](bool ok, int event) {
        sdk.unregisterAllMainControlCallback(request.get());
        platform::cancelAll(request.get());
        const HubAnswer answer{ok, event, ok ? sdk.getGatewayInfoWithId(gwId) : nullptr};
        if (!work.opens)
            sdk.byeGatewayWithId(gwId);
        if (!work.opens || !ok)
            sdk.disconnectGatewayWithId(gwId);
        if (done)
            done(answer);
    };
    if (send(sdk) != 0)
        return platform::post([=] { end(false, work.silent); });
    sdk.registerMainControlCallback(request.get(), [=](const Params& params, int event) {
        if (!isSameId(gwId, params.getGwId()))
            return;
        if (event == work.accepted)
            end(true, event);
        else if (event == work.refused || event == event_status_2 ||
                 (event == event_closed && !work.isReopening))
            end(false, event);
    });
    platform::after(request.get(), work.timeout, [=] { end(false, work.silent); });
}

}  // namespace home
