#include "ui/kit/dialog.h"

#include "ui/kit/look.h"
#include "ui/kit/touches.h"
#include "ui/kit/window.h"

namespace ui {

Dialog::Dialog()
{
    setBackgroundColor(look::dimming);
    setGrowsWithParent(true);
}

void Dialog::open()
{
    auto* window = Window::key();
    if (!window)
        return;
    window->endEditing();
    window->cancelTouches();
    setFrame(window->bounds());
    window->addSubview(shared_from_this());
    popupOpened(*this);
    withoutAnimation([&] { setAlpha(0); });
    animate(200ms, [&] { setAlpha(1); });
}

void Dialog::answer(int index)
{
    if (std::exchange(answered_, true))
        return;
    const auto self = shared_from_this();
    endEditing();
    // It keeps taking touches until it is gone, so that a second tap doesn't reach the page.
    animate(200ms, [&] { setAlpha(0.01); }, whileAlive([this](bool) { removeFromSuperview(); }));
    answered(index);
}

}  // namespace ui
