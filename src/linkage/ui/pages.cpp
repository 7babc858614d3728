#include "linkage/ui/pages.h"

namespace linkage {

void registerPages()
{
}

}  // namespace linkage
