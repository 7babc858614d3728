#include "camera/ui/pages.h"

#include "ui/kit/pages.h"

namespace camera {

void registerPages()
{
    ui::registerPagesToCome({"CMEventListVC", "KRVideoListVC"});
}

}  // namespace camera
