#pragma once

#include "home/zuvomodel.h"

// Keeps the user's rules right when the home changes, even if no page is open. The phone keeps each such job
// for the user who has caused it, across restarts, until it has ended well, and tries ever less often.
namespace linkage {

// After each login, and each start with one: goes on with what is left, and switches off the hidden timers
// whose only run was before yesterday. Their cron texts have no year, so they would run again.
void beginUpkeep();

// This phone has added the end point to that hub: what names it under another one gets the new hub.
void endPointAdded(const QString& epId, const QString& gwId);

// With a new password the hub may have got another access id: what names its devices under the former one
// gets the present one. To be called before the cloud is told, since its answer may be lost. If the cloud
// hasn't heard of it half a minute later, it is told again.
void hubChanged(const QString& formerAccessId, const Gateway& hub);

// The user has renewed this service, or may have: the answer may be lost. Only running services are told when
// a device moves to another hub, so one that had run out is told now.
void serviceRenewed(const QString& billingId);

// For a rule whose only time had passed when it was saved or switched on, and which couldn't be switched off
// then.
void switchOffSpentRule(int ruleId);

// Takes a hub, or a device that is its own, out of the user's account. No page leads to its timers then, so
// they are switched off, and stay so if it comes back.
void deleteHub(const home::ZuvoModel& hub, std::function<void(bool ok)> done);

}  // namespace linkage
