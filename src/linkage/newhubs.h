#pragma once

#include "cloud/user/automation.h"

#include <QMap>

// A device that has moved to another hub is still named under the old one by the user's rules, modes and
// services: they show as on, and are dead.
namespace linkage {

// The access id that a device's hub has now: by the device's id or the hub's former access id, in lower case.
using NewHubs = QMap<QString, QString>;

// These put the devices' new hubs into a record, and answer whether it named other ones.
bool replaceHub(QString& accessId, const QString& epId, const NewHubs& hubs);
bool replaceHubs(cloud::Rule_Content& rule, const NewHubs& hubs);
bool replaceHubs(cloud::Mode_Content& mode, const NewHubs& hubs);

// This phone has added the device to that hub; later the cloud has seen it there.
void noteAdded(const QString& epId, const QString& gwId);
void noteSeen(const QString& epId, const QString& gwId, const QString& accessId);
// The cloud lists the hub under another access id than before.
void noteAccessId(const QString& former, const QString& gwId, const QString& accessId);
bool isOnItsWay(const QString& epId);  // added in this run, and not yet seen
// The devices that the user has moved in this run, as far as they are known to be at their new hub, those
// that are off line at one hub and on line at another, and the hubs that have got another access id. What was
// read before, or chosen at the former hub, still names the old one.
NewHubs movedDevices();

}  // namespace linkage
