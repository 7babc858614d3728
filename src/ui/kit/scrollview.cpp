#include "ui/kit/scrollview.h"

#include "ui/kit/label.h"
#include "ui/kit/touches.h"

namespace ui {
namespace {

constexpr double fading = 0.5;      // seconds in which a glide loses most of its speed
constexpr double stiffness = 11;    // of the spring that pulls back, per second
constexpr double restSpeed = 15;    // points a second that no one sees
constexpr double flickSpeed = 250;  // enough to turn a page
constexpr double fastest = 6000;

double seconds(Ms time)
{
    return double(time.count()) / 1000;
}

// Beyond the ends the content follows the finger half as far.
double pulled(double offset, double by, double low, double high)
{
    const double end = std::clamp(offset, low, high);
    const double finger = end + (offset - end) * 2 - by;
    const double newEnd = std::clamp(finger, low, high);
    return newEnd + (finger - newEnd) / 2;
}

double along(QPointF point, Qt::Orientation direction)
{
    return direction == Qt::Horizontal ? point.x() : point.y();
}

QPointF clamped(QPointF point, QPointF low, QPointF high)
{
    return {std::clamp(point.x(), low.x(), high.x()), std::clamp(point.y(), low.y(), high.y())};
}

// Takes a touch that doesn't become a drag from the view under it.
class LostTouch : public Gesture {
public:
    using Gesture::Gesture;

protected:
    void ended() override
    {
        if (claim())
            report(State::Ended);
    }
};

// What is read in a view, without what lies beside it.
QString wordsIn(const View& view)
{
    const auto* label = dynamic_cast<const Label*>(&view);
    QString words = label ? label->text() + '\n' : QString();
    for (const auto& child : view.subviews()) {
        if (!child->isHidden() && child->frame().intersects(view.bounds()))
            words += wordsIn(*child);
    }
    return words;
}

}  // namespace

double ScrollView::Way::at(Ms time) const
{
    const double t = seconds(time - start);
    if (!spring)
        return from + speed * fading * (1 - std::exp(-t / fading));
    const double away = from - rest;
    return rest + (away + (speed + stiffness * away) * t) * std::exp(-stiffness * t);
}

double ScrollView::Way::speedAt(Ms time) const
{
    const double t = seconds(time - start);
    if (!spring)
        return speed * std::exp(-t / fading);
    const double push = speed + stiffness * (from - rest);
    return (speed - stiffness * push * t) * std::exp(-stiffness * t);
}

bool ScrollView::Way::isOver(Ms time) const
{
    return std::abs(speedAt(time)) < restSpeed && (!spring || std::abs(at(time) - rest) < 0.5);
}

ScrollView::ScrollView(const QRectF& frame) : View(frame)
{
    setClipsToBounds(true);
    hasPaintOver = true;
    pan_ = recognise<PanGesture>([this](Gesture&) { panned(); });
    pan_->shouldBegin = [this](Gesture& pan) {
        const auto toHere = toWindow().inverted();
        return takesDrag(toHere.map(pan.touch().position) - toHere.map(pan.touch().start));
    };
    const auto lost = recognise<LostTouch>([this](Gesture& touch) {
        if (std::abs((touch.touch().position - touch.touch().start).x()) > 20)
            vainSwipe_ = platform::now();
    });
    // Who has swiped a row in vain taps next where its button would be, and then where the question would.
    lost->shouldReceive = [this](const Touch& touch) {
        return hasJustMoved(touch.location(*this)) ||
               (platform::now() - vainSwipe_ < 1500ms && !hasOpenRow());
    };
}

void ScrollView::addFollower(Delegate<ScrollDelegate> follower)
{
    std::erase_if(followers_, [](const auto& old) { return !old; });
    followers_.push_back(follower);
}

void ScrollView::tell(const std::function<void(ScrollDelegate&)>& what)
{
    const auto self = weak_from_this().lock();
    const auto followers = followers_;
    if (auto* delegate = delegate_.get())
        what(*delegate);
    for (const auto& follower : followers) {
        if (auto* listener = follower.get())
            what(*listener);
    }
}

// Content and place

void ScrollView::setContentSize(QSizeF size)
{
    if (size == contentSize_)
        return;
    contentSize_ = size;
    limitsChanged(minimumOffset());
}

void ScrollView::setContentInset(const QMarginsF& inset)
{
    if (inset == inset_)
        return;
    const QPointF old = minimumOffset();
    inset_ = inset;
    limitsChanged(old);
}

QPointF ScrollView::minimumOffset() const
{
    return {-inset_.left(), -inset_.top()};
}

QPointF ScrollView::maximumOffset() const
{
    return {std::max(-inset_.left(), contentSize_.width() + inset_.right() - width()),
            std::max(-inset_.top(), contentSize_.height() + inset_.bottom() - height())};
}

void ScrollView::limitsChanged(QPointF oldMinimum)
{
    setNeedsDisplay();
    keepInside(oldMinimum);
    tell([this](ScrollDelegate& delegate) { delegate.didChangeContent(*this); });
}

void ScrollView::keepInside(QPointF oldMinimum)
{
    if (dragging_ || caught_)
        return;  // the end of the touch brings it inside
    if (glide_)
        return startGlide(glideSpeed());
    if (animation_)
        return;
    QPointF offset = contentOffset();
    if (offset.x() == oldMinimum.x())
        offset.setX(minimumOffset().x());  // what stood at the top stays there
    if (offset.y() == oldMinimum.y())
        offset.setY(minimumOffset().y());
    moveTo(clamped(offset, minimumOffset(), maximumOffset()));
}

void ScrollView::boundsChanged(const QRectF& old)
{
    View::boundsChanged(old);
    const auto self = weak_from_this().lock();
    if (old.topLeft() != bounds().topLeft())
        tell([this](ScrollDelegate& delegate) { delegate.didScroll(*this); });
    if (old.size() != bounds().size())
        limitsChanged(minimumOffset());
}

void ScrollView::moveTo(QPointF offset)
{
    setBounds(QRectF(offset, bounds().size()));
}

void ScrollView::setContentOffset(QPointF offset, bool animated)
{
    const auto self = weak_from_this().lock();
    stop();
    platform::cancel(std::exchange(animation_, 0));  // one that a listener has just begun
    platform::cancel(std::exchange(wheelRest_, 0));
    if (!animated)
        return moveTo(offset);
    showBars();
    const QPointF from = contentOffset();
    const bool isInside = offset == clamped(offset, minimumOffset(), maximumOffset());
    animation_ = tween(
        this, 300ms, [this, from, offset](double t) { moveTo(t < 1 ? from + (offset - from) * t : offset); },
        [this, isInside] {
            const auto self = weak_from_this().lock();
            animation_ = 0;
            if (isInside)  // but the content may be smaller now
                moveTo(clamped(contentOffset(), minimumOffset(), maximumOffset()));
            fadeBars();
            tell([this](ScrollDelegate& delegate) { delegate.didEndScrollingAnimation(*this); });
        });
}

void ScrollView::scrollToRect(const QRectF& rect, bool animated)
{
    const QRectF seen = bounds().marginsRemoved(inset_);
    const auto nearest = [](double from, double to, double low, double high) {
        if (low >= from && high <= to)
            return 0.0;
        return std::abs(low - from) < std::abs(high - to) ? low - from : high - to;
    };
    const QPointF by(nearest(seen.left(), seen.right(), rect.left(), rect.right()),
                     nearest(seen.top(), seen.bottom(), rect.top(), rect.bottom()));
    const QPointF offset = clamped(contentOffset() + by, minimumOffset(), maximumOffset());
    if (offset != contentOffset())
        setContentOffset(offset, animated);
}

// Dragging

void ScrollView::setScrollEnabled(bool enabled)
{
    pan_->setEnabled(enabled);
    if (!enabled)
        release({});
}

bool ScrollView::canScroll(Qt::Orientation direction) const
{
    if (!isScrollEnabled())
        return false;
    if (bounces_ && alwaysVertical_ && direction == Qt::Vertical)
        return true;
    return along(maximumOffset() - minimumOffset(), direction) > 0.5;
}

// The drag of a finger that went this way. At its end a scroll view leaves it to one further out.
bool ScrollView::takesDrag(QPointF way) const
{
    const auto direction = std::abs(way.x()) > std::abs(way.y()) ? Qt::Horizontal : Qt::Vertical;
    if (!canScroll(direction))
        return false;
    const double offset = along(contentOffset(), direction);
    const bool atEnd = along(way, direction) > 0 ? offset <= along(minimumOffset(), direction)
                                                 : offset >= along(maximumOffset(), direction);
    if (!atEnd)
        return true;
    for (auto* view = superview(); view; view = view->superview()) {
        const auto* outer = dynamic_cast<ScrollView*>(view);
        if (outer && outer->takesDrag(way))
            return false;
    }
    return true;
}

void ScrollView::panned()
{
    const auto self = weak_from_this().lock();
    switch (pan_->state()) {
        case Gesture::State::Began: {
            const auto toHere = toWindow().inverted();
            const QPointF way = toHere.map(pan_->touch().position) - toHere.map(pan_->touch().start);
            axis_ = std::abs(way.x()) > std::abs(way.y()) ? Qt::Horizontal : Qt::Vertical;
            stop();
            platform::cancel(std::exchange(animation_, 0));
            platform::cancel(std::exchange(wheelRest_, 0));
            caught_ = false;
            dragging_ = true;
            dragStart_ = contentOffset();
            showBars();
            tell([this](ScrollDelegate& delegate) { delegate.willBeginDragging(*this); });
            break;
        }
        case Gesture::State::Changed: {
            const QPointF by = pan_->translation(*this);
            pan_->setTranslation({}, *this);
            const QPointF low = minimumOffset(), high = maximumOffset();
            QPointF offset = contentOffset();
            if (axis_ == Qt::Horizontal)
                offset.setX(pulled(offset.x(), by.x(), low.x(), high.x()));
            else
                offset.setY(pulled(offset.y(), by.y(), low.y(), high.y()));
            moveTo(bounces_ ? offset : clamped(offset, low, high));
            break;
        }
        case Gesture::State::Ended:
            release(-pan_->velocity(*this));
            break;
        case Gesture::State::Cancelled:
            release({});
            break;
        default:
            break;
    }
}

void ScrollView::release(QPointF speed)
{
    if (!std::exchange(dragging_, false))
        return;
    const auto self = weak_from_this().lock();
    axis_ == Qt::Horizontal ? speed.setY(0) : speed.setX(0);
    startGlide(clamped(speed, {-fastest, -fastest}, {fastest, fastest}));
    // What the listener changes now, like the inset, already steers the glide.
    tell([this, glides = isDecelerating()](ScrollDelegate& delegate) {
        delegate.didEndDragging(*this, glides);
    });
    if (!isDecelerating())
        fadeBars();
}

// Coming to rest

ScrollView::Way ScrollView::wayFrom(double offset, double speed, Qt::Orientation direction) const
{
    const double low = along(minimumOffset(), direction), high = along(maximumOffset(), direction);
    Way way{offset, speed, std::clamp(offset, low, high), platform::now(), offset < low || offset > high};
    const double page = direction == Qt::Horizontal ? width() : height();
    if (!paging_ || page <= 0 || high <= low)
        return way;
    double target = std::round(offset / page);
    if (std::abs(speed) > flickSpeed)
        target = speed > 0 ? std::floor(offset / page) + 1 : std::ceil(offset / page) - 1;
    const double start = std::round(along(dragStart_, direction) / page);
    way.rest = std::clamp(std::clamp(target, start - 1, start + 1) * page, low, high);
    way.spring = way.rest != offset;
    const double away = way.rest - offset;  // a page comes to rest without swinging past
    way.speed = std::clamp(speed, std::min(0.0, away * stiffness), std::max(0.0, away * stiffness));
    return way;
}

void ScrollView::startGlide(QPointF speed)
{
    const QPointF offset = contentOffset();
    across_ = wayFrom(offset.x(), speed.x(), Qt::Horizontal);
    along_ = wayFrom(offset.y(), speed.y(), Qt::Vertical);
    const auto now = platform::now();
    if (!glide_ && !(across_.isOver(now) && along_.isOver(now)))
        glide_ = platform::every(this, 16ms, [this] { glideStep(); });
}

QPointF ScrollView::glideSpeed() const
{
    const auto now = platform::now();
    return glide_ ? QPointF(across_.speedAt(now), along_.speedAt(now)) : QPointF();
}

// Where the glide is now. One that reaches the end swings back from there, or stops.
double ScrollView::follow(Way& way, Qt::Orientation direction) const
{
    const auto now = platform::now();
    const double low = along(minimumOffset(), direction), high = along(maximumOffset(), direction);
    const double offset = way.at(now);
    if (!way.spring && (offset < low || offset > high)) {
        const double end = std::clamp(offset, low, high);
        way = {end, bounces_ ? way.speedAt(now) : 0, end, now, true};
        return end;
    }
    if (way.isOver(now))
        return way.spring ? way.rest : std::round(offset * 2) / 2;
    return std::round(offset * 2) / 2;  // whole pixels where a point has two: texts stay sharp
}

void ScrollView::glideStep()
{
    const auto self = weak_from_this().lock();
    const double x = follow(across_, Qt::Horizontal), y = follow(along_, Qt::Vertical);
    const auto now = platform::now();
    const bool over = across_.isOver(now) && along_.isOver(now);
    moveTo({x, y});
    if (over && glide_)  // else the listener has already sent it elsewhere
        stop();
}

void ScrollView::stop()
{
    const auto self = weak_from_this().lock();
    if (animation_) {
        platform::cancel(std::exchange(animation_, 0));
        fadeBars();
        tell([this](ScrollDelegate& delegate) { delegate.didEndScrollingAnimation(*this); });
    }
    if (glide_) {
        platform::cancel(std::exchange(glide_, 0));
        fadeBars();
        tell([this](ScrollDelegate& delegate) { delegate.didEndDecelerating(*this); });
    }
}

// After a finger that only stopped the glide.
void ScrollView::settle()
{
    if (!std::exchange(caught_, false) || dragging_)
        return;
    dragStart_ = contentOffset();
    startGlide({});
}

// A touch on a moving list stops it and presses nothing. One that was meant for another row only scrolls.
std::shared_ptr<View> ScrollView::hitTest(QPointF point)
{
    auto hit = View::hitTest(point);
    const QPointF speed = glideSpeed();
    const bool isMoving = std::hypot(speed.x(), speed.y()) > 3 * restSpeed;
    return hit && (isMoving || isMeantForAnother(point)) ? shared_from_this() : hit;
}

void ScrollView::rowsWillMove()
{
    if (platform::now() >= firstAim_) {  // else a finger may have been aimed before the last change, too
        before_.clear();
        for (const auto& row : subviews())
            before_.emplace(wordsIn(*row), row->frame().translated(-contentOffset()));
    }
    firstAim_ = firstAim();
}

// The list knows its rows as the user does, by their words. Of two that read the same either may have moved.
bool ScrollView::hasJustMoved(QPointF point)
{
    const auto hit = platform::now() < firstAim_ ? View::hitTest(point) : nullptr;
    if (!hit || hit.get() == this)
        return false;
    const View* row = hit.get();
    while (row->superview() != this)
        row = row->superview();
    const auto [old, end] = before_.equal_range(wordsIn(*row));
    return std::distance(old, end) != 1 || !old->second.contains(point - contentOffset());
}

// Who swipes where a row was deleted means the one that comes after it.
bool ScrollView::isMeantForAnother(QPointF point)
{
    const auto isThere = [&](const auto& old) {
        return old.second.contains(point - contentOffset()) &&
               std::ranges::any_of(subviews(), [&](const auto& row) {
                   return row->isUserInteractionEnabled() && wordsIn(*row) == old.first;  // others fade out
               });
    };
    return hasJustMoved(point) && std::ranges::any_of(before_, isThere);
}

// Touches that reach a scroll view climb no further.
void ScrollView::touchesBegan(Touch& touch)
{
    if (!glide_)
        return;
    if (touch.view().get() == this)
        touch.taps = 0;  // it only stops the list; the next one is the first
    caught_ = true;
    stop();
}

void ScrollView::touchesEnded(Touch&)
{
    settle();
}

void ScrollView::touchesCancelled(Touch&)
{
    platform::post(this, [this] { settle(); });  // by then dragging_ says whether the drag is our own
}

bool ScrollView::wheel(QPointF delta, QPointF)
{
    const auto self = weak_from_this().lock();
    if (!canScroll(std::abs(delta.x()) > std::abs(delta.y()) ? Qt::Horizontal : Qt::Vertical))
        return false;  // also while it turns a page the other way
    if (paging_ && glide_)
        return true;  // the page is turning already
    QPointF low = minimumOffset(), high = maximumOffset();
    if (wheelRest_) {  // no further than to the next page
        const QPointF page(width(), height());
        low = clamped(dragStart_ - page, low, high);
        high = clamped(dragStart_ + page, low, high);
    }
    const QPointF offset = clamped(contentOffset() - delta, low, high);
    if (dragging_ || (offset == contentOffset() && !wheelRest_))
        return false;
    if (paging_) {
        if (!wheelRest_)
            dragStart_ = contentOffset();
        platform::cancel(wheelRest_);
        wheelRest_ = platform::after(this, 150ms, [this] { turnPage(contentOffset() - dragStart_); });
    }
    stop();
    showBars();
    wheeling_ = true;
    moveTo(offset);
    wheeling_ = false;
    fadeBars();
    return true;
}

// Once the wheel rests, the page slides in that it was turned towards.
void ScrollView::turnPage(QPointF way)
{
    const auto self = weak_from_this().lock();
    wheelRest_ = 0;
    if (dragging_)
        return;
    const auto speed = [](double by) { return std::abs(by) < 1 ? 0 : std::copysign(2 * flickSpeed, by); };
    startGlide({speed(way.x()), speed(way.y())});
    if (!glide_)
        tell([this](ScrollDelegate& delegate) { delegate.didEndDecelerating(*this); });
}

// Indicators

void ScrollView::showBars()
{
    platform::cancel(std::exchange(fade_, 0));
    barAlpha_ = 1;
    setNeedsDisplay();
}

void ScrollView::fadeBars()
{
    platform::cancel(fade_);
    fade_ = platform::after(this, 400ms, [this] {
        fade_ = tween(this, 250ms, [this](double t) {
            barAlpha_ = 1 - t;
            setNeedsDisplay();
        });
    });
}

void ScrollView::paintOver(QPainter& painter)
{
    if (barAlpha_ <= 0)
        return;
    const QRectF shown = shownBounds(), room = shown.marginsRemoved(inset_).adjusted(2, 2, -2, -2);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, int(90 * barAlpha_)));
    // Length and place of a bar; pulled past the end it is pressed together.
    const auto part = [](double offset, double size, double content, double length) {
        const double past = std::max(0.0, -offset) + std::max(0.0, offset + size - content);
        const double bar = std::max(8.0, std::max(30.0, length * size / content) - past);
        const double way = std::clamp(offset / std::max(1.0, content - size), 0.0, 1.0);
        return std::pair(way * (length - bar), bar);
    };
    if (verticalBar_ && contentSize_.height() > room.height() + 4) {
        const auto [at, length] =
            part(shown.y() + inset_.top(), room.height() + 4, contentSize_.height(), room.height());
        painter.drawRoundedRect(QRectF(shown.right() - 4.5, room.top() + at, 2.5, length), 1.25, 1.25);
    }
    if (horizontalBar_ && contentSize_.width() > room.width() + 4) {
        const auto [at, length] =
            part(shown.x() + inset_.left(), room.width() + 4, contentSize_.width(), room.width());
        painter.drawRoundedRect(QRectF(room.left() + at, shown.bottom() - 4.5, length, 2.5), 1.25, 1.25);
    }
}

}  // namespace ui
