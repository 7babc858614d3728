#include "home/route.h"

#include "cloud/data/datasdk.h"
#include "cloud/data/udpackhandler.h"
#include "home/commonhandle.h"
#include "model/userdefault.h"

namespace home {

void route(const KRDeviceInfo& device, cloud::Done done)
{
    const auto token = model::ZDUserDefault::sharedDefault().userToken();
    const auto hub = KRCommonHandle::localBroadcastWithGwId(device.gwId);
    const auto end = [done = std::move(done)](cloud::Answer answer) {
        answer.ok = answer.isAccepted();
        if (done)
            done(answer);
    };
    if (hub && hub->gwAbility & takesCoap) {
        const cloud::WBUdpMsgHead head{token, device.appId, device.epId(), QString::number(device.dpid),
                                       device.dpCommand};
        return cloud::UdpACKHandler::sharedClient().sendMsg(
            {.msgHead = head, .ip = hub->gwIp, .port = hub->gwCtlPort}, end);
    }
    cloud::Publish command;
    if (const auto json = platform::parseJson(device.dpCommand); json.isObject())
        command.data = json.toObject();
    if (hub)
        command.url = KRCommonHandle::localUrlWithGwId(device.gwId);
    // Hubs don't ask who commands them at home, so the token stays away from the home network.
    cloud::ZuvoDataSDK::sharedDataSDK().publishDatapointWithToken(hub ? QString() : token, device.appId,
                                                                  device.epId(), device.dpid, command, end);
}

}  // namespace home
