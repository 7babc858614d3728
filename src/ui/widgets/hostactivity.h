#pragma once

#include "ui/kit/view.h"

// A turning sign over a whole view, which it dims. A view has at most one.
namespace ui::KRActivity {

void showToastActivity(View& host);
void hideToastActivity(View& host);
void addHideTimeinterval(double seconds, View& host);

}  // namespace ui::KRActivity
