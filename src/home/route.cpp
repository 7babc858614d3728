#include "home/route.h"

#include "cloud/data/udpackhandler.h"
#include "home/commonhandle.h"
#include "model/login.h"

namespace home {
namespace {

void sendNow(const KRDeviceInfo& device, cloud::Done done)
{
    const auto token = model::Login::atWork().token;
    const auto hub = KRCommonHandle::localBroadcastWithGwId(device.gwId);
    if (hub && hub->gwAbility & takesCoap) {
        const cloud::WBUdpMsgHead head{token, device.appId, device.epId(), QString::number(device.dpid),
                                       device.dpCommand};
        return cloud::UdpACKHandler::sharedClient().sendMsg(
            {.msgHead = head, .ip = hub->gwIp, .port = hub->gwCtlPort}, std::move(done));
    }
    // With an address the command leaves at once. Without one it would wait until the cloud has described the
    // data point, and the next command could overtake it.
    cloud::Publish command{.url = KRCommonHandle::localUrlWithGwId(device.gwId)};
    if (const auto json = platform::parseJson(device.dpCommand); json.isObject())
        command.data = json.toObject();
    // Hubs don't ask who commands them at home, so the token stays away from the home network.
    cloud::ZuvoDataSDK::sharedDataSDK().publishDatapointWithToken(
        hub ? QString() : token, device.appId, device.epId(), device.dpid, command, std::move(done));
}

}  // namespace

void route(const KRDeviceInfo& device, cloud::Done done, platform::Task leaves)
{
    const auto send = [given = device](cloud::Done answered) { sendNow(given, std::move(answered)); };
    sendInTurn(device, device.dpid, send, std::move(done), std::move(leaves));
}

void routeByHttp(const EPDevice& device, int dpId, const cloud::Publish& command, cloud::Done done)
{
    const auto send = [=, to = device](const cloud::Done& answered) {
        auto posted = command;
        posted.url = KRCommonHandle::localUrlWithGwId(to.gwId);
        cloud::ZuvoDataSDK::sharedDataSDK().publishDatapoint(to.appId, to.epId(), dpId, posted, answered);
    };
    const auto* code = std::get_if<QByteArray>(&command.data);
    sendInTurn(device, dpId, send, std::move(done), {}, code ? *code : QByteArray());
}

}  // namespace home
