#include "mall/pages.h"

namespace mall {

void registerPages()
{
}

}  // namespace mall
