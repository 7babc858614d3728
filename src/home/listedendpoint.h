#pragma once

#include "home/device.h"

namespace home {

// An entry of the cloud's list of the end points of the hub with that access id.
std::shared_ptr<KRDeviceInfo> listedEndPoint(const QString& appId, const QJsonValue& entry);

// Its hub has taken the new name, and tells the cloud some seconds later: lists don't bring back the one
// before.
void keepNewName(const QString& epId, const QString& before, const QString& name);

}  // namespace home
