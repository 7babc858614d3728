#include "home/listedendpoint.h"

#include "platform/json.h"

namespace home {

std::shared_ptr<KRDeviceInfo> listedEndPoint(const QString& appId, const QJsonValue& entry)
{
    const auto device = std::make_shared<KRDeviceInfo>();
    device->appId = appId;
    device->setEpId(entry["ep_id"].toString());
    device->epType = platform::textOf(entry["ep_type"]);
    const auto status = entry["ep_status"];
    device->setAlias(status["alias"].toString());
    device->battery = int(platform::integerOf(status["battery"]));
    device->signal = int(platform::integerOf(status["signal"]));
    device->online = platform::boolOf(status["online"]);
    return device;
}

}  // namespace home
