#include "devices/tap/pages.h"

#include "ui/kit/pages.h"

namespace devices::tap {

void registerPages()
{
    ui::registerPagesToCome({"PKMainVC"});
}

}  // namespace devices::tap
