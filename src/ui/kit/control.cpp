#include "ui/kit/control.h"

#include "ui/kit/window.h"

#include <QScopeGuard>

namespace ui {
namespace {

std::weak_ptr<View> actor;

constexpr Ms aiming = 350ms;  // no finger comes down sooner on what has just been seen

}  // namespace

void Control::addAction(Action action)
{
    std::erase_if(actions_, [](const Action& old) { return old.life.expired(); });
    const bool named = action.operation != decltype(action.operation){};
    const auto same = [&](const Action& old) {
        return old.event == action.event && old.owner == action.owner && old.operation == action.operation;
    };
    if (!named || std::ranges::none_of(actions_, same))
        actions_.push_back(std::move(action));
}

void Control::removeActions(const platform::Owner* owner)
{
    std::erase_if(actions_, [owner](const Action& action) { return action.owner == owner; });
}

void Control::send(Event event)
{
    const auto self = weak_from_this().lock();  // an action may remove the control
    const auto actions = actions_;
    for (const auto& action : actions) {
        if (action.event == event && !action.life.expired())
            act([&] { action.call(*this); });
    }
    if (event == Event::UpInside)
        noteEnd();
}

void Control::act(const std::function<void()>& action)
{
    const auto before = std::exchange(actor, weak_from_this());
    action();
    actor = before;
}

std::shared_ptr<View> Control::acting()
{
    return actor.lock();
}

bool Control::isHeard(Event event) const
{
    return std::ranges::any_of(
        actions_, [event](const Action& action) { return action.event == event && !action.life.expired(); });
}

void Control::set(bool& value, bool to)
{
    if (value == to)
        return;
    value = to;
    stateChanged();
}

void Control::setSelected(bool selected)
{
    if (const auto row = std::exchange(selectedTag_, tag()); row && *row != tag())
        seen_ = asked_ = never;  // it stands for another row now, which hasn't turned
    else if (selected != selected_)
        noteTurn();
    set(selected_, selected);
}

void Control::noteTurn()
{
    if (!hasJustTurned())
        before_ = selected_;
    const auto now = platform::now(), asked = std::exchange(asked_, never);
    if (acting().get() == this || !isInSight())  // only a finger that is on it was meant for what it was
        seen_ = isTouched_ ? landed_ + 1ms : never;
    else  // an answer that follows on his tap at once is expected
        seen_ = now - asked < 220ms ? asked + 1ms : now + aiming;
}

void Control::noteEnd()
{
    // Of several taps the first is answered first, on a slow line after seconds. One that wants what is so
    // already has no answer.
    if (!isTurnedAlready() && platform::now() - asked_ > 5s)
        asked_ = platform::now();
}

// Whether a finger would reach it. A device's page takes no touches until its first values have come: what it
// shows before tells nothing.
bool Control::isInSight() const
{
    auto* shownIn = window();
    const auto top = shownIn ? shownIn->hitTest(toWindow().map(bounds().center())) : nullptr;
    return top && top->isInside(*this);
}

bool Control::hasJustTurned() const
{
    return (isTouched_ ? landed_ : platform::now()) < seen_;
}

void Control::disableFor(Ms time)
{
    setEnabled(false);
    platform::after(this, time, [this] { setEnabled(true); });
}

// A finger may slip a little off a control that it has pressed.
bool Control::isNear(const Touch& touch) const
{
    const QPointF place = touch.location(*this);
    return pointInside(place) || bounds().adjusted(-40, -40, 40, 40).contains(place);
}

void Control::touchesBegan(Touch& touch)
{
    isTouched_ = true;      // also while disabled, which may end meanwhile
    if (touch.taps == 1) {  // a second tap is meant for what the first was on
        landed_ = platform::now();
        touchedTag_ = tag();
    }
    if (!enabled_)
        return;
    setHighlighted(true);
    send(Event::Down);
}

void Control::touchesMoved(Touch& touch)
{
    if (!enabled_)
        return;
    const bool inside = isNear(touch);
    setHighlighted(inside);
    send(inside ? Event::DragInside : Event::DragOutside);
}

void Control::touchesEnded(Touch& touch)
{
    const auto end = qScopeGuard([this] { isTouched_ = false; });
    if (!enabled_)
        return setHighlighted(false);
    setHighlighted(false);
    send(isNear(touch) && !isRetagged() ? Event::UpInside : Event::UpOutside);
}

void Control::touchesCancelled(Touch&)
{
    isTouched_ = false;
    setHighlighted(false);
    if (enabled_)
        send(Event::Cancel);
}

}  // namespace ui
