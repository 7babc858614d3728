#pragma once

#include "platform/guard.h"
#include "platform/owner.h"

#include <QPointF>

#include <chrono>
#include <memory>

namespace ui {

class View;

// One finger on the canvas, from its landing until it leaves.
class Touch {
public:
    enum class Phase { Began, Moved, Ended, Cancelled };

    Phase phase = Phase::Began;
    std::chrono::milliseconds time{0};
    QPointF position;  // in the window
    QPointF previous;  // where it was before, in the window
    QPointF start;     // where it landed, in the window
    int taps = 1;      // how many times it landed near the same place in a row
    std::weak_ptr<View> target;

    // The view where the touch began; none when that has gone.
    std::shared_ptr<View> view() const { return target.lock(); }
    QPointF location(const View& in) const;
    QPointF previousLocation(const View& in) const;
};

// Views and controllers. What one doesn't take climbs to the next: override an operation to take the touch,
// call the base to let it climb on.
class Responder : public platform::Owner {
public:
    virtual ~Responder() = default;

    virtual Responder* nextResponder() const { return nullptr; }

    // The completion of every request: it keeps this page or view alive until the answer has been handled.
    // With a ticket of a platform::Newest it does nothing once a newer request has been made.
    template <class Function>
    auto guard(Function function)
    {
        return platform::guard(this, std::move(function));
    }
    template <class Function>
    auto guard(platform::Newest::Ticket ticket, Function function)
    {
        return platform::guard(this, std::move(ticket), std::move(function));
    }
    // For what popups, rows and animations store: it ends with this page or view.
    template <class Function>
    auto whileAlive(Function function)
    {
        return platform::whileAlive(this, std::move(function));
    }
    // Keeps this page or view alive for as long as the result is held; null while it is being constructed.
    virtual std::shared_ptr<const void> hold() const { return nullptr; }

    virtual void touchesBegan(Touch& touch) { pass(&Responder::touchesBegan, touch); }
    virtual void touchesMoved(Touch& touch) { pass(&Responder::touchesMoved, touch); }
    virtual void touchesEnded(Touch& touch) { pass(&Responder::touchesEnded, touch); }
    virtual void touchesCancelled(Touch& touch) { pass(&Responder::touchesCancelled, touch); }

private:
    void pass(void (Responder::*event)(Touch&), Touch& touch)
    {
        if (auto* next = nextResponder())
            (next->*event)(touch);
    }
};

}  // namespace ui
