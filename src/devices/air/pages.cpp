#include "devices/air/pages.h"

#include "ui/kit/pages.h"

namespace devices::air {

void registerPages()
{
    ui::registerPagesToCome({"AirCleanerMainViewController", "AirStationVC"});
}

}  // namespace devices::air
