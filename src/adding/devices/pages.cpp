#include "adding/devices/pages.h"

#include "ui/kit/pages.h"

namespace adding {

void registerDevicePages()
{
    ui::registerPagesToCome({"KROneKeyVC", "KRGuideHelloVC"});
}

}  // namespace adding
