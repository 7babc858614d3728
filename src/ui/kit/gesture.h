#pragma once

#include "platform/mainloop.h"
#include "ui/kit/responder.h"

#include <functional>
#include <optional>
#include <vector>

// Recognisers watch the touches of a view and of everything in it. The first that recognises its gesture has
// the touch for itself: the press under it is cancelled and the others give up.
namespace ui {

class TouchSession;

class Gesture : public platform::Owner {
public:
    enum class State { Possible, Began, Changed, Ended, Cancelled, Failed };

    explicit Gesture(std::function<void(Gesture&)> action) : action_(std::move(action)) {}
    virtual ~Gesture() = default;

    State state() const { return state_; }
    View* view() const { return view_; }
    QPointF location(const View& in) const;
    const Touch& touch() const { return touch_; }
    bool isEnabled() const { return enabled_; }
    void setEnabled(bool enabled) { enabled_ = enabled; }

    // Asked when the gesture is about to be recognised; after a no a drag asks again as it goes on.
    std::function<bool(Gesture&)> shouldBegin;
    // Asked when a touch lands: false leaves it alone.
    std::function<bool(const Touch&)> shouldReceive;
    // False lets the touched view go on with its touch.
    bool cancelsTouches = true;

protected:
    virtual void began() {}
    virtual void moved() {}
    virtual void ended() { fail(); }

    // Takes the touch; false when another has it or shouldBegin refuses.
    bool claim();
    void report(State state);
    void fail() { state_ = State::Failed; }

private:
    friend class View;
    friend class TouchSession;

    void handle(const Touch& touch);
    void giveUp();

    std::function<void(Gesture&)> action_;
    View* view_ = nullptr;
    TouchSession* session_ = nullptr;
    Touch touch_;
    State state_ = State::Possible;
    bool enabled_ = true;
};

// A quick tap. A tap on a control inside the view is the control's.
class TapGesture : public Gesture {
public:
    using Gesture::Gesture;

protected:
    void began() override;
    void moved() override;
    void ended() override;
};

// A drag, once it has moved some points; it may be bound to one direction.
class PanGesture : public Gesture {
public:
    enum class Axis { Any, Horizontal, Vertical };

    explicit PanGesture(std::function<void(Gesture&)> action, Axis axis = Axis::Any)
        : Gesture(std::move(action)), axis(axis)
    {
    }
    QPointF translation(const View& in) const;
    void setTranslation(QPointF translation, const View& in);
    QPointF velocity(const View& in) const;  // points a second

    Axis axis;

protected:
    void began() override;
    void moved() override;
    void ended() override;

private:
    void note();

    double needed_ = 0;  // points to go before it may begin
    QPointF origin_;
    std::vector<std::pair<platform::Ms, QPointF>> trail_;
};

// A quick stroke in one direction.
class SwipeGesture : public Gesture {
public:
    enum class Direction { Left, Right, Up, Down };

    SwipeGesture(Direction direction, std::function<void(Gesture&)> action)
        : Gesture(std::move(action)), direction_(direction)
    {
    }

protected:
    void moved() override;

private:
    Direction direction_;
};

// A finger that rests: began after the time, then changed and ended.
class LongPressGesture : public Gesture {
public:
    explicit LongPressGesture(std::function<void(Gesture&)> action, platform::Ms time = platform::Ms(500))
        : Gesture(std::move(action)), time_(time)
    {
    }

protected:
    void began() override;
    void moved() override;
    void ended() override;

private:
    platform::Ms time_;
    platform::TimerId timer_ = 0;
};

// One touch from landing to lifting: the view under it, and the recognisers of that view and of those around
// it. Used by Window alone.
class TouchSession : public std::enable_shared_from_this<TouchSession> {
public:
    TouchSession(const std::shared_ptr<View>& target, Touch touch);
    ~TouchSession();

    void handle(Touch::Phase phase, QPointF position);
    // Takes the touch away from everyone.
    void cancel();
    const Touch& touch() const { return touch_; }

private:
    friend class Gesture;
    void cancelView();
    void deliver();

    Touch touch_;
    std::vector<std::shared_ptr<Gesture>> gestures_;
    std::weak_ptr<Gesture> active_;
    bool viewHasTouch_ = true;
};

}  // namespace ui
