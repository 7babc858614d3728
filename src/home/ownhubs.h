#pragma once

#include "home/zuvomodel.h"

// Which of the hubs on the home network are the user's. Of a hub that was added by its code, the account
// knows only the access id, and hubs tell that only in answer to a hello. Once the hub has told it, its id
// and its name are stored in the account, and it is a hub like the others.
namespace home {

// The user's hub with this id, or with the access id that this one has told; or nothing.
std::shared_ptr<ZuvoModel> ownHub(const QString& gwId);
// Whether this hub may yet turn out to be the user's: it has neither told its access id nor refused the
// password, and either is being asked, or the account has a hub without an id.
bool mayBeOwnHub(const QString& gwId);
// Asks such a hub for its access id, without the user. Answers whether it is asked, and only then calls
// "done".
bool identifyHub(const QString& gwId, platform::Task done);

// Like openHub(), but it goes well only with a record that has an access id. That is remembered.
void openNewHub(const QString& gwId, HubDone done);

}  // namespace home
