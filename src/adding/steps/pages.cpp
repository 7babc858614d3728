#include "adding/steps/pages.h"

namespace adding {

void registerStepPages() {}

}  // namespace adding
