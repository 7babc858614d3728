#pragma once

#include "account/accountpages.h"
#include "app/appdelegate.h"
#include "devices/base/pages.h"
#include "devices/lighting/pages.h"

// Enters the pages of every room, so that they can be opened by name.
inline void registerAllPages()
{
    app::registerPages();
    account::registerPages();
    devices::base::registerPages();
    devices::lighting::registerPages();
}
