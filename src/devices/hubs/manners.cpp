#include "devices/hubs/manners.h"

#include "ui/kit/navigationcontroller.h"

namespace devices {

void leave(ui::Controller& page)
{
    if (page.isOnTop() && page.supperViewController())
        page.navigationController()->popTo(*page.supperViewController());
    else
        page.popPage();
}

}  // namespace devices
