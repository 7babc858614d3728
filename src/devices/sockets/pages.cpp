#include "devices/sockets/pages.h"

#include "ui/kit/pages.h"

namespace devices::sockets {

void registerPages()
{
    ui::registerPagesToCome(
        {"SmartPlugVC", "KPLSmartPlugVC", "KPLSocketVC", "KPLWifiSocketVC", "PCSocketVC"});
}

}  // namespace devices::sockets
