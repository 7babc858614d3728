#pragma once

#include "cloud/user/automation.h"

#include <QMap>

// A device that has moved to another hub is still named under the old one by the user's rules, modes and
// services: they show as on, and are dead.
namespace linkage {

// The access id of the hub that a device has now, by the device's id in lower case.
using NewHubs = QMap<QString, QString>;

// These answer whether such a device was named under another hub, and change nothing but the hub.
bool replaceHub(QString& accessId, const QString& epId, const NewHubs& hubs);
bool replaceHubs(cloud::Rule_Content& rule, const NewHubs& hubs);
bool replaceHubs(cloud::Mode_Content& mode, const NewHubs& hubs);

// This phone has added the device to that hub; later the cloud has seen it there.
void noteAdded(const QString& epId, const QString& gwId);
void noteSeen(const QString& epId, const QString& gwId, const QString& accessId);
bool isOnItsWay(const QString& epId);  // added in this run, and not yet seen
// The devices that the user has moved in this run, for what was read before that. One that is on line at
// another hub by now isn't among them.
NewHubs movedDevices();

}  // namespace linkage
