#include "ui/kit/touches.h"

#include "ui/kit/control.h"
#include "ui/kit/window.h"

namespace ui {
namespace {

constexpr Ms doubleTap = 350ms, slowDoubleTap = 500ms;

Ms began{-10000}, done{-10000};
Ms held{0};  // how long the finger was down then

struct LastTouch {
    std::weak_ptr<const View> window;
    std::shared_ptr<Ms> time;  // when it was last heard of, which changes while the finger is down
} last;

struct Opening {
    std::weak_ptr<const View> popup;
    std::shared_ptr<const Ms> touch;  // the one after which it came up, if any
    Ms time = platform::now();

    bool isYoungerThan(Ms age) const
    {
        return platform::now() - (touch ? std::max(time, *touch) : time) < age;
    }
};
std::vector<Opening> openings;

}  // namespace

void popupOpened(const View& popup)
{
    std::erase_if(openings, [](const Opening& opening) { return !opening.isYoungerThan(slowDoubleTap); });
    const auto window = last.window.lock();
    openings.push_back(
        {popup.weak_from_this(), window && window.get() == popup.window() ? last.time : nullptr});
}

bool isTooEarlyFor(const View& view, bool isSamePlace)
{
    const bool isSlowDouble = isSamePlace && platform::now() - done < slowDoubleTap;
    const auto* control = dynamic_cast<const Control*>(&view);
    if (isSlowDouble && control && control->needsCalmTap())
        return true;
    const auto limit = isSlowDouble ? slowDoubleTap : doubleTap;
    return std::ranges::any_of(openings, [&](const Opening& opening) {
        const auto popup = opening.popup.lock();
        return popup && view.isInside(*popup) && opening.isYoungerThan(limit);
    });
}

void touchBegan(const View& window)
{
    began = platform::now();
    last = {window.weak_from_this(), std::make_shared<Ms>(began)};
}

void touchGoesOn()
{
    if (last.time)
        *last.time = platform::now();
}

void touchDone()
{
    done = platform::now();
    held = last.time ? *last.time - began : 0ms;
}

bool isSoonAfterTouch()
{
    // The time runs from landing to landing, as on desktops, so that calm clicks don't make a double one.
    return platform::now() - done <= std::max(100ms, doubleTap - held);
}

Ms firstAim()
{
    return std::max(platform::now() + doubleTap, began + slowDoubleTap);
}

}  // namespace ui
