#pragma once

#include "account/accountpages.h"
#include "adding/devices/pages.h"
#include "adding/gateway/pages.h"
#include "app/appdelegate.h"
#include "camera/ui/pages.h"
#include "devices/air/pages.h"
#include "devices/appliances/pages.h"
#include "devices/base/pages.h"
#include "devices/hubs/pages.h"
#include "devices/lighting/pages.h"
#include "devices/sensors/pages.h"
#include "devices/sockets/pages.h"
#include "devices/tap/pages.h"
#include "ir/pages.h"
#include "linkage/ui/pages.h"
#include "mall/pages.h"
#include "mall/services/pages.h"
#include "screens/pages.h"

// Enters the pages of every room, so that they can be opened by name.
inline void registerAllPages()
{
    app::registerPages();
    account::registerPages();
    devices::base::registerPages();
    devices::lighting::registerPages();
    screens::registerPages();
    devices::hubs::registerPages();
    devices::sockets::registerPages();
    devices::air::registerPages();
    devices::tap::registerPages();
    devices::sensors::registerPages();
    devices::appliances::registerPages();
    ir::registerPages();
    camera::registerPages();
    linkage::registerPages();
    adding::registerGatewayPages();
    adding::registerDevicePages();
    mall::registerPages();
    mall::registerServicePages();
}
