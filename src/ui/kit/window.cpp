#include "ui/kit/window.h"

#include "platform/notifications.h"
#include "ui/kit/canvas.h"
#include "ui/kit/control.h"
#include "ui/kit/controller.h"
#include "ui/kit/display.h"
#include "ui/kit/keyboard.h"
#include "ui/kit/paint.h"
#include "ui/kit/stage.h"
#include "ui/kit/touches.h"

#include <QWidget>

namespace ui {
namespace {

Window* keyWindow = nullptr;

bool isBeside(const Touch& last, QPointF position)
{
    return QLineF(last.start, position).length() < 20;
}

// Whether a touch that lands here now makes a double tap with the last one.
bool makesDoubleTap(const Touch& last, QPointF position)
{
    const double moved = QLineF(last.start, last.position).length();
    return last.taps > 0 && moved < 8 && isBeside(last, position) && isSoonAfterTouch();
}

}  // namespace

Window::Window(QSizeF size) : View(QRectF(QPointF(), size))
{
    setBackgroundColor(Qt::white);
}

Window::~Window()
{
    session_.reset();
    keyboardForgets(*this);
    if (keyWindow == this)
        keyWindow = nullptr;
}

Window* Window::key()
{
    return keyWindow;
}

void Window::makeKeyAndVisible()
{
    platform::Display::fillIn(keyDisplay());
    keyWindow = this;
    update();
}

Stage& Window::stage()
{
    if (!stage_) {
        stage_ = std::make_shared<Stage>(bounds());
        insertSubview(stage_, 0);
    }
    return *stage_;
}

void Window::setRootController(const std::shared_ptr<Controller>& controller)
{
    cancelTouches();
    const auto old = std::exchange(pages_, {});  // the pages live until they have heard that they are gone
    if (controller)
        pages_.push_back(controller);
    stage().show(controller);
    platform::post([old] {});  // keeps a page that asked for this until its function has ended
}

int Window::levelOf(const Controller& page) const
{
    auto* top = &page;
    while (top->parent())
        top = top->parent();
    const auto found = std::ranges::find(pages_, top, &std::shared_ptr<Controller>::get);
    return found == pages_.end() ? -1 : int(found - pages_.begin());
}

void Window::present(const std::shared_ptr<Controller>& page, bool animated, platform::Task done)
{
    if (levelOf(*page) < 0)
        pages_.push_back(page);
    stage().show(pages_.back(), animated ? Stage::Slide::Up : Stage::Slide::None, std::move(done));
}

void Window::dismissAbove(int level, bool animated, platform::Task done)
{
    const auto old = pages_;
    pages_.resize(size_t(level) + 1);
    stage().show(pages_.back(), animated ? Stage::Slide::Down : Stage::Slide::None, std::move(done));
    platform::post([old] {});  // as above
}

void Window::showOnlyRootPage()
{
    cancelTouches();
    setFirstResponder(nullptr);
    if (pages_.size() > 1)
        dismissAbove(0, false, {});
    const auto children = subviews();
    for (const auto& child : children) {
        if (child != stage_)
            child->removeFromSuperview();
    }
}

void Window::touch(Touch::Phase phase, QPointF position)
{
    const auto self = shared_from_this();
    phase == Touch::Phase::Began ? touchBegan(*this) : touchGoesOn();
    if (phase == Touch::Phase::Began) {
        cancelTouches();
        layoutIfNeeded();
        platform::notify(touchLanded, hitTest(position));
        layoutIfNeeded();  // who heard of it may have filled the page anew
        const auto target = hitTest(position);
        if (!target)
            return;
        Touch touch;
        touch.time = platform::now();
        touch.position = touch.previous = touch.start = position;
        if (last_ && makesDoubleTap(*last_, position)) {
            // The second half is meant for what the first was on. By now something else may lie there:
            // another page, what a popup had covered, or the row after a deleted one. Then the tap is
            // dropped, as are further ones in a quick row, unless that leads back through several pages.
            const auto first = last_->view();
            const auto* control = dynamic_cast<const Control*>(target.get());
            const bool goesOn = last_->taps > 1 && control && control->takesQuickRow();
            if (!goesOn && (!first || hitTest(last_->start) != first)) {
                last_->taps = 2;
                return touchDone();
            }
            touch.taps = target == first ? last_->taps + 1 : 1;
        }
        if (dynamic_cast<const Stage*>(target.get()))
            touch.taps = 0;  // while pages slide, a touch does nothing, nor does it begin a double tap
        if (isTooEarlyFor(*target, last_ && isBeside(*last_, position)))
            return;
        session_ = std::make_shared<TouchSession>(target, touch);
    }
    if (!session_)
        return;
    const bool last = phase == Touch::Phase::Ended || phase == Touch::Phase::Cancelled;
    if (phase == Touch::Phase::Cancelled)
        return cancelTouches();
    const auto session = session_;  // what a touch does may begin another one
    session->handle(phase, position);
    last_ = session->touch();
    touchDone();
    if (last && session_ == session)
        session_.reset();
}

void Window::cancelTouches()
{
    if (const auto session = std::exchange(session_, nullptr)) {
        last_.reset();  // it has done nothing
        session->cancel();
    }
}

void Window::cancelTouches(const View& inside)
{
    const auto touched = session_ ? session_->touch().view() : nullptr;
    if (touched && touched->isInside(inside))
        cancelTouches();
}

void Window::layoutSubviews()
{
    if (stage_)
        stage_->setFrame(bounds());
}

void Window::turnWheel(QPointF position, QPointF delta)
{
    for (auto* view = hitTest(position).get(); view; view = view->superview()) {
        if (view->wheel(delta, position))
            return;
    }
}

void Window::setFirstResponder(const std::shared_ptr<View>& view)
{
    const auto old = focus_.lock();
    if (old == view)
        return;
    focus_ = view;
    if (old)
        old->didResignFirstResponder();
    if (view && focus_.lock() == view)
        view->didBecomeFirstResponder();
    if (focus_.lock() == view)
        keyboardFollows(*this);
}

void Window::render(QPainter& painter, const QRectF& part)
{
    const bool isWhole = part.isEmpty() || updating_;
    updating_ = false;
    layoutIfNeeded();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    Painting painting(painter);
    const auto world = painter.worldTransform();
    const QRectF seen = isWhole ? world.mapRect(bounds()) : part;
    painting.paintTree(*this, world, seen);
    painter.setWorldTransform(world);
    if (!isWhole)
        return;  // what is outside hasn't been looked at
    animates_ = painting.anythingMoves();
    turning_ = painting.turning();
    if (animates_ || !turning_.isEmpty())
        motion::followWithPictures();
}

void Window::setStatusBar(StatusBar style)
{
    statusBar_ = style;
    update();
}

void Window::setSideways(bool sideways)
{
    if (std::exchange(isSideways_, sideways) != sideways && canvas_)
        turnCanvas(*canvas_);
}

QWidget& Window::canvas()
{
    if (!canvas_)
        canvas_ = makeCanvas(*this);
    return *canvas_;
}

bool Window::updateMotion()
{
    if (!canvas_ || updating_)
        return false;  // nobody paints, as while the window is hidden; the next picture takes it up again
    if (animates_)
        update();
    else
        canvas_->update(turning_.toAlignedRect());
    return animates_ || !turning_.isEmpty();
}

void Window::update()
{
    if (canvas_ && !std::exchange(updating_, true))
        canvas_->update();
}

}  // namespace ui
