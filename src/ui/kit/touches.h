#pragma once

#include "platform/mainloop.h"

// What is known of the user's touches beside the one that is under way.
namespace ui {

class View;

// The notice that a finger has landed, before that does anything. The object is the view under it, if any.
inline constexpr auto touchLanded = "touchLanded";

// To be called by whatever comes up over a page, each time it does. It takes no touch for a moment: one that
// was meant for the page, or the second half of a double tap, mustn't answer a question nobody has read.
void popupOpened(const View& popup);
// Whether this view lies in a popup that came up a moment ago. That is longer in the place of a touch that
// has just been, for slow double taps; who aims elsewhere has seen the popup. A control that needs a calm tap
// takes no slow double tap wherever it lies.
bool isTooEarlyFor(const View& view, bool isSamePlace = true);

// The window tells when it is touched. Typing counts, too: on a phone the keyboard lies on the window.
void touchBegan(const View& window);
void touchGoesOn();

// A touch has done what it does, which may have taken a while. One that lands soon after makes a double tap.
void touchDone();
bool isSoonAfterTouch();
// From when on a finger that lands has been aimed at what changes now. For the second half of a slow double
// tap that is later.
platform::Ms firstAim();

}  // namespace ui
