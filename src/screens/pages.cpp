#include "screens/pages.h"

namespace screens {

void registerPages() {}

}  // namespace screens
