#pragma once

namespace ui {

class View;

// Tells on a button, or on its picture, that what it has begun is under way: after 0.7 seconds a small sign
// turns in its corner, until all of that has ended. It takes no touches. What may go on side by side on one
// view is told apart by any address; telling the same again changes nothing.
void showBusy(View& on, bool isBusy, const void* work = nullptr);

}  // namespace ui
