#pragma once

namespace screens {

// Opens the maker's shop in the phone's browser, or says that it can't.
void gotoTmall();

}  // namespace screens
