#pragma once

#include "home/zuvomodel.h"

// Which of the hubs on the home network are the user's. The account knows a hub that was added by its code by
// its access id only, and a hub tells that only to who says hello. Once it has, it gets its id and its name
// in the account, and is a hub like the others.
namespace home {

// The user's hub with this id, or with the access id that this one has told; or nothing.
std::shared_ptr<ZuvoModel> ownHub(const QString& gwId);
// Whether it hasn't told yet, and is being asked or the account has a hub without an id.
bool mayBeOwnHub(const QString& gwId);
// Finds that out, without the user. Answers whether the hub is asked, and only then calls "done".
bool identifyHub(const QString& gwId, platform::Task done);

// Like openHub(), but it goes well only with a record that has an access id. That is remembered.
void openNewHub(const QString& gwId, HubDone done);

}  // namespace home
