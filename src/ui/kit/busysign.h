#pragma once

namespace ui {

class View;

// Shows on a button, or on its picture, that the work it has begun is under way: after 0.7 seconds a small
// sign turns in its corner, until all such work has ended. The sign takes no touches. Several works on one
// view are told apart by `work`, which may be any address; beginning the same one twice changes nothing.
void showBusy(View& on, bool isBusy, const void* work = nullptr);

}  // namespace ui
