#include "ir/pages.h"

namespace ir {

void registerPages()
{
}

}  // namespace ir
