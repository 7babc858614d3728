#pragma once

#include "home/device.h"

namespace home {

// An entry of the cloud's list of the end points of the hub with that access id.
std::shared_ptr<KRDeviceInfo> listedEndPoint(const QString& appId, const QJsonValue& entry);

// To be called when a hub has taken an end point's new name. The hub tells the cloud some seconds later; a
// list that still has the old name is read with the new one.
void keepNewName(const QString& epId, const QString& before, const QString& name);

}  // namespace home
