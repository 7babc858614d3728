#pragma once

#include "home/device.h"

namespace home {

// An entry of the cloud's list of the end points of the hub with that access id.
std::shared_ptr<KRDeviceInfo> listedEndPoint(const QString& appId, const QJsonValue& entry);

// Its hub has taken this name, and tells the cloud some seconds later. Lists don't bring the old one back.
void keepNewName(const QString& epId, const QString& name);

}  // namespace home
