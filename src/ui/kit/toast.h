#pragma once

#include "ui/kit/animation.h"

#include <QString>

namespace ui {

// Told with each toast; its object is the text.
inline constexpr auto toastShown = "toastShown";

enum class ToastPlace { Bottom, Center, Left };
enum class ToastTurn { Upright, Sideways };  // a quarter clockwise, for pages that are read sideways

// Shows a short text over a view for a while. There is one toast in the whole application: a new one replaces
// the old. It stands in the window, so it outlives a page that is left at once, and it takes no touches.
// Of a long text it shows the beginning.
void makeToast(const View& host, const QString& text, ToastPlace place = ToastPlace::Bottom,
               Ms duration = 2700ms, ToastTurn turn = ToastTurn::Upright);
// The same over the key window.
void makeToast(const QString& text, ToastPlace place = ToastPlace::Bottom, Ms duration = 2700ms);
// Takes the toast away at once.
void hideToast();

}  // namespace ui
