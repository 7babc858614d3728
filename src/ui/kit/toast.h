#pragma once

#include "ui/kit/animation.h"

#include <QString>

namespace ui {

// Told with each toast; its object is the text.
inline constexpr auto toastShown = "toastShown";

enum class ToastPlace { Bottom, Center };

// Shows a short text over a view for a while. There is one toast in the whole application: a new one replaces
// the old. It stands in the window, so it outlives a page that is left at once, and it takes no touches.
// Of a long text it shows the beginning. On a page that is read sideways it is turned, too, and stands at
// what is the lower edge for the reader.
void makeToast(const View& host, const QString& text, ToastPlace place = ToastPlace::Bottom,
               Ms duration = 2700ms);
// The same over the key window.
void makeToast(const QString& text, ToastPlace place = ToastPlace::Bottom, Ms duration = 2700ms);
// The window has been turned, or has another size.
void placeToastAgain();
// Takes the toast away at once.
void hideToast();

}  // namespace ui
