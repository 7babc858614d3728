#include "mall/services/pages.h"

namespace mall {

void registerServicePages() {}

}  // namespace mall
