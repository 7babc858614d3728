#include "ui/kit/gesture.h"

#include "ui/kit/control.h"
#include "ui/kit/view.h"

namespace ui {
namespace {

constexpr double slack = 8;  // points a finger may move and still tap
// Points after which a drag that was refused may begin after all. A tap on a button that slips ends sooner.
constexpr double wayRound = 20;

double distance(QPointF a, QPointF b)
{
    return std::hypot(a.x() - b.x(), a.y() - b.y());
}

// Holds a view and those around it while it is told of a touch: it may take them out of the tree.
std::vector<std::shared_ptr<View>> withParents(View* view)
{
    std::vector<std::shared_ptr<View>> views;
    for (; view; view = view->superview())
        views.push_back(view->weak_from_this().lock());
    return views;
}

}  // namespace

QPointF Touch::location(const View& in) const
{
    return in.toWindow().inverted().map(position);
}

QPointF Touch::previousLocation(const View& in) const
{
    return in.toWindow().inverted().map(previous);
}

// Gesture

QPointF Gesture::location(const View& in) const
{
    return touch_.location(in);
}

void Gesture::handle(const Touch& touch)
{
    touch_ = touch;
    switch (touch.phase) {
        case Touch::Phase::Began:
            state_ = State::Possible;
            began();
            break;
        case Touch::Phase::Moved:
            moved();
            break;
        case Touch::Phase::Ended:
            ended();
            break;
        case Touch::Phase::Cancelled:
            giveUp();
            break;
    }
}

bool Gesture::claim()
{
    if (!session_ || (session_->active_.lock() && session_->active_.lock().get() != this) ||
        (shouldBegin && !shouldBegin(*this)))
        return false;
    const auto session = session_->shared_from_this();
    const auto others = session->gestures_;
    for (const auto& gesture : others) {
        if (gesture.get() == this)
            session->active_ = gesture;
        else if (gesture->state_ == State::Possible)
            gesture->giveUp();
    }
    if (cancelsTouches)
        session->cancelView();
    return state_ != State::Failed;  // the view that lost its press may have ended the whole touch
}

void Gesture::report(State state)
{
    state_ = state;
    if (action_ && view_) {  // a view that went during the touch hears no more of it
        const auto alive = withParents(view_);
        const auto action = action_;  // it may remove the gesture
        action(*this);
    }
}

void Gesture::giveUp()
{
    if (state_ == State::Began || state_ == State::Changed)
        report(State::Cancelled);
    else
        fail();
}

// TapGesture

void TapGesture::began()
{
    for (auto* view = touch().view().get(); view && view != this->view(); view = view->superview()) {
        if (dynamic_cast<Control*>(view) && view->isUserInteractionEnabled())
            return fail();
    }
}

void TapGesture::moved()
{
    if (distance(touch().start, touch().position) > slack)
        fail();
}

void TapGesture::ended()
{
    if (!claim())
        return;
    report(State::Ended);
}

// PanGesture

void PanGesture::note()
{
    trail_.emplace_back(touch().time, touch().position);
    while (trail_.size() > 2 && trail_.front().first < touch().time - platform::Ms(100))
        trail_.erase(trail_.begin());
}

void PanGesture::began()
{
    trail_.clear();
    needed_ = slack;
    note();
}

void PanGesture::moved()
{
    note();
    if (state() != State::Possible)
        return report(State::Changed);
    if (!view())
        return fail();
    const QPointF way = touch().location(*view()) - view()->toWindow().inverted().map(touch().start);
    const double across = std::abs(way.x()), along = std::abs(way.y());
    if (std::max(across, along) < needed_)
        return;
    needed_ = wayRound;
    if ((axis == Axis::Horizontal && across <= along) || (axis == Axis::Vertical && along < across))
        return;  // a thumb that sets out askew may come round
    for (auto* under = touch().view().get(); under && under != view(); under = under->superview()) {
        if (under->keepsDrag(way))
            return fail();
    }
    if (!claim())
        return;
    origin_ = touch().position;
    report(State::Began);
}

void PanGesture::ended()
{
    if (state() == State::Possible)
        return fail();
    note();
    report(State::Ended);
}

QPointF PanGesture::translation(const View& in) const
{
    const auto inverse = in.toWindow().inverted();
    return inverse.map(touch().position) - inverse.map(origin_);
}

void PanGesture::setTranslation(QPointF translation, const View& in)
{
    const auto world = in.toWindow();
    origin_ = touch().position - (world.map(translation) - world.map(QPointF()));
}

QPointF PanGesture::velocity(const View& in) const
{
    if (trail_.size() < 2)
        return {};
    const auto& [oldTime, oldPlace] = trail_.front();
    const auto& [time, place] = trail_.back();
    const double seconds = double((time - oldTime).count()) / 1000;
    if (seconds < 0.001)
        return {};
    const auto inverse = in.toWindow().inverted();
    return (inverse.map(place) - inverse.map(oldPlace)) / seconds;
}

// SwipeGesture

void SwipeGesture::moved()
{
    if (state() != State::Possible || !view())
        return;
    const QPointF way = touch().location(*view()) - view()->toWindow().inverted().map(touch().start);
    double along = way.x(), across = std::abs(way.y());
    if (direction_ == Direction::Up || direction_ == Direction::Down) {
        along = way.y();
        across = std::abs(way.x());
    }
    if (direction_ == Direction::Left || direction_ == Direction::Up)
        along = -along;
    if (across > 20 || along < -slack)
        return fail();
    if (along > 30 && claim())
        report(State::Ended);
}

// LongPressGesture

void LongPressGesture::began()
{
    platform::cancel(timer_);
    timer_ = platform::after(this, time_, [this] {
        if (state() == State::Possible && claim())
            report(State::Began);
    });
}

void LongPressGesture::moved()
{
    if (state() != State::Possible)
        report(State::Changed);
    else if (distance(touch().start, touch().position) > slack) {
        platform::cancel(timer_);
        fail();
    }
}

void LongPressGesture::ended()
{
    platform::cancel(timer_);
    if (state() == State::Possible)
        fail();
    else
        report(State::Ended);
}

// TouchSession

TouchSession::TouchSession(const std::shared_ptr<View>& target, Touch touch) : touch_(std::move(touch))
{
    touch_.target = target;
    for (auto* view = target.get(); view; view = view->superview()) {
        for (const auto& gesture : view->gestures()) {
            if (gesture->isEnabled() && (!gesture->shouldReceive || gesture->shouldReceive(touch_)))
                gestures_.push_back(gesture);
        }
    }
    for (const auto& gesture : gestures_)
        gesture->session_ = this;
}

TouchSession::~TouchSession()
{
    for (const auto& gesture : gestures_) {
        if (gesture->session_ == this)
            gesture->session_ = nullptr;
    }
}

void TouchSession::handle(Touch::Phase phase, QPointF position)
{
    touch_.phase = phase;
    touch_.previous = touch_.position;
    touch_.position = position;
    touch_.time = platform::now();
    const auto gestures = gestures_;
    for (const auto& gesture : gestures) {
        const bool isUnderWay = gesture->state_ <= Gesture::State::Changed || phase == Touch::Phase::Began;
        if (isUnderWay && !gesture->enabled_)
            gesture->giveUp();  // switched off meanwhile
        else if (isUnderWay)
            gesture->handle(touch_);
    }
    if (!viewHasTouch_)
        return;
    viewHasTouch_ = phase == Touch::Phase::Began || phase == Touch::Phase::Moved;
    deliver();
}

void TouchSession::deliver()
{
    const auto view = touch_.view();
    if (!view)
        return;
    const auto alive = withParents(view.get());
    switch (touch_.phase) {
        case Touch::Phase::Began:
            return view->touchesBegan(touch_);
        case Touch::Phase::Moved:
            return view->touchesMoved(touch_);
        case Touch::Phase::Ended:
            return view->touchesEnded(touch_);
        case Touch::Phase::Cancelled:
            return view->touchesCancelled(touch_);
    }
}

void TouchSession::cancelView()
{
    if (!std::exchange(viewHasTouch_, false))
        return;
    const auto phase = std::exchange(touch_.phase, Touch::Phase::Cancelled);
    deliver();
    touch_.phase = phase;
}

void TouchSession::cancel()
{
    const auto gestures = gestures_;
    for (const auto& gesture : gestures)
        gesture->giveUp();
    cancelView();
}

}  // namespace ui
