#pragma once

// What is known of the user's touches beside the one that is under way.
namespace ui {

class View;

// The notice that a finger has landed, before that does anything. The object is the view under it, if any.
inline constexpr auto touchLanded = "touchLanded";

// Whatever comes up over a page tells it here, each time. The second half of the double tap that has opened
// it is lost on it then, and doesn't answer a question that nobody has read.
void popupOpened(const View& popup);
// Whether this view lies in a popup that was opened by a touch of a moment ago.
bool isTooEarlyFor(const View& view);

// The window tells where and when it is touched. On a phone, the keyboard lies on the window, too.
void touchBegan(const View& window);
void touchGoesOn();

// A touch has done what it does, which may have taken a while. One that lands soon after makes a double tap.
void touchDone();
bool isSoonAfterTouch();

}  // namespace ui
