#pragma once

#include "home/device.h"

namespace home {

// An entry of the cloud's list of the end points of the hub with that access id.
std::shared_ptr<KRDeviceInfo> listedEndPoint(const QString& appId, const QJsonValue& entry);

}  // namespace home
