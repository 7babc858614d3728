#pragma once

namespace adding {

// Enters the pages that all flows of adding share.
void registerStepPages();

}  // namespace adding
