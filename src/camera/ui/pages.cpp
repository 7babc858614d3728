#include "camera/ui/pages.h"

#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/videolist/krvideolistvc.h"
#include "ui/kit/pages.h"

namespace camera {

void registerPages()
{
    ui::registerPagesWith<devices::Device, CMEventListVC, KRVideoListVC>();
}

}  // namespace camera
