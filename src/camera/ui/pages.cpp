#include "camera/ui/pages.h"

namespace camera {

void registerPages()
{
}

}  // namespace camera
