#include "ui/kit/view.h"

#include "ui/kit/controller.h"
#include "ui/kit/gesture.h"
#include "ui/kit/paint.h"
#include "ui/kit/window.h"

namespace ui {

using motion::Property;

View::View(const QRectF& frame) : bounds_(QPointF(), frame.size()), center_(frame.center()) {}

View::~View()
{
    for (const auto& child : subviews_)
        child->superview_ = nullptr;
    for (const auto& gesture : gestures_)
        gesture->view_ = nullptr;
    for (auto& run : runs_)
        motion::end(run, false);
}

// Geometry

QRectF View::frame() const
{
    if (transform_.isIdentity())
        return QRectF(center_ - QPointF(bounds_.width() / 2, bounds_.height() / 2), bounds_.size());
    const QRectF around(-bounds_.width() / 2, -bounds_.height() / 2, bounds_.width(), bounds_.height());
    return transform_.mapRect(around).translated(center_);
}

void View::setFrame(const QRectF& frame)
{
    QSizeF size = frame.size();
    if (!transform_.isIdentity()) {
        // The size that gives this frame when turned; exact for quarter turns and scales.
        const QRectF around(-size.width() / 2, -size.height() / 2, size.width(), size.height());
        size = transform_.inverted().mapRect(around).size();
    }
    setBounds(QRectF(bounds_.topLeft(), size));
    setCenter(frame.center());
}

void View::setBounds(const QRectF& bounds)
{
    const QRectF old = bounds_;
    change(Property::Bounds, bounds_, bounds, shownBounds());
    if (old == bounds)
        return;
    if (old.size() != bounds.size()) {
        setNeedsLayout();
        growChildren(bounds.size() - old.size());
    }
    boundsChanged(old);
}

void View::growChildren(QSizeF by)
{
    for (const auto& child : subviews_) {
        if (child->growsWithParent_) {
            child->setBounds(QRectF(child->bounds_.topLeft(), child->bounds_.size() + by));
            child->setCenter(child->center_ + QPointF(by.width(), by.height()) / 2);
        } else if (child->staysAtBottom_) {
            child->setCenter(child->center_ + QPointF(0, by.height()));
        }
    }
}

void View::setCenter(QPointF center)
{
    change(Property::Center, center_, center, shownCenter());
}

void View::setTransform(const QTransform& transform)
{
    change(Property::Transform, transform_, transform, shownTransform());
}

QTransform View::toSuperview(bool shown) const
{
    const QRectF bounds = shown ? shownBounds() : bounds_;
    const QPointF center = shown ? shownCenter() : center_;
    const QTransform transform = shown ? shownTransform() : transform_;
    const QPointF middle = bounds.center();
    if (transform.isIdentity())
        return QTransform::fromTranslate(center.x() - middle.x(), center.y() - middle.y());
    return QTransform::fromTranslate(-middle.x(), -middle.y()) * transform *
           QTransform::fromTranslate(center.x(), center.y());
}

QTransform View::toWindow() const
{
    QTransform all;
    for (auto* view = this; view->superview_; view = view->superview_)
        all *= view->toSuperview(false);
    return all;
}

QPointF View::convertTo(const View& other, QPointF point) const
{
    return other.toWindow().inverted().map(toWindow().map(point));
}

QRectF View::convertTo(const View& other, const QRectF& rect) const
{
    return other.toWindow().inverted().mapRect(toWindow().mapRect(rect));
}

// Look

void View::setAlpha(double alpha)
{
    change(Property::Alpha, alpha_, std::clamp(alpha, 0.0, 1.0), shownAlpha());
}

void View::setBackgroundColor(const QColor& color)
{
    change(Property::Background, background_, color, shownBackground());
}

void View::setBackgroundPattern(const Image& tile)
{
    pattern_ = tile;
    setNeedsDisplay();
}

void View::setHidden(bool hidden)
{
    hidden_ = hidden;
    setNeedsDisplay();
}

void View::setClipsToBounds(bool clips)
{
    clips_ = clips;
    setNeedsDisplay();
}

void View::setCornerRadius(double radius)
{
    cornerRadius_ = radius;
    setNeedsDisplay();
}

void View::setBorder(double width, const QColor& color)
{
    borderWidth_ = width;
    borderColor_ = color;
    setNeedsDisplay();
}

void View::setMask(const QPainterPath& path)
{
    mask_ = path;
    setNeedsDisplay();
}

void View::setNeedsDisplay()
{
    if (auto* shownIn = window())
        shownIn->update();
}

QImage View::snapshot(double scale)
{
    QImage image((bounds_.size() * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    if (image.isNull())
        return image;
    image.fill(Qt::transparent);
    layoutIfNeeded();
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    const auto world =
        QTransform::fromTranslate(-bounds_.x(), -bounds_.y()) * QTransform::fromScale(scale, scale);
    Painting(painter).paintTree(*this, world, image.rect());
    return image;
}

// Layout

void View::setNeedsLayout()
{
    needsLayout_ = true;
    for (auto* view = superview_; view && !view->layoutBelow_; view = view->superview_)
        view->layoutBelow_ = true;
    setNeedsDisplay();
}

void View::layoutIfNeeded()
{
    const auto self = weak_from_this().lock();
    for (int pass = 0; needsLayout_ && pass < 4;
         ++pass) {  // a layout that asks for another one may not go on for ever
        needsLayout_ = false;
        layoutSubviews();
    }
    if (!layoutBelow_ && !std::ranges::any_of(subviews_, [](const auto& v) { return v->needsLayout_; }))
        return;
    layoutBelow_ = false;
    const auto children = subviews_;
    for (const auto& child : children) {
        if (child->superview_ == this)
            child->layoutIfNeeded();
    }
}

void View::setNeedsAnimationWhenLayout(bool moves, int depth)
{
    movesInLayout_ = moves;
    if (depth < 1)
        return;
    for (const auto& child : subviews_)
        child->setNeedsAnimationWhenLayout(moves, depth - 1);
}

QSizeF View::sizeThatFits(QSizeF) const
{
    return bounds_.size();
}

// Touches

bool View::pointInside(QPointF point) const
{
    return bounds_.marginsAdded(touchMargins_).contains(point);
}

std::shared_ptr<View> View::hitTest(QPointF point)
{
    if (!interaction_ || hidden_ || alpha_ < 0.01 || !pointInside(point))
        return nullptr;
    for (auto i = subviews_.size(); i-- > 0;) {
        const auto& child = subviews_[i];
        bool hasArea = false;  // a view that is shrunk to nothing has no place to touch
        const auto toChild = child->toSuperview(false).inverted(&hasArea);
        if (auto hit = hasArea ? child->hitTest(toChild.map(point)) : nullptr)
            return hit;
    }
    return shared_from_this();
}

Responder* View::nextResponder() const
{
    if (controller_)
        return controller_;
    return superview_;
}

void View::addGesture(const std::shared_ptr<Gesture>& gesture)
{
    gesture->view_ = this;
    gestures_.push_back(gesture);
}

void View::removeGesture(const std::shared_ptr<Gesture>& gesture)
{
    if (std::erase(gestures_, gesture))
        gesture->view_ = nullptr;
}

// Focus

bool View::becomeFirstResponder()
{
    auto* shownIn = window();
    if (!shownIn || !canBecomeFirstResponder())
        return false;
    shownIn->setFirstResponder(shared_from_this());
    return true;
}

void View::resignFirstResponder()
{
    if (isFirstResponder())
        window()->setFirstResponder(nullptr);
}

bool View::isFirstResponder() const
{
    auto* shownIn = window();
    return shownIn && shownIn->firstResponder() == this;
}

void View::endEditing()
{
    auto* shownIn = window();
    if (auto* focus = shownIn ? shownIn->firstResponder() : nullptr; focus && focus->isInside(*this))
        focus->resignFirstResponder();
}

// Movement

template <class T>
void View::change(Property property, T& value, const T& to, const T& shown)
{
    const auto running = std::ranges::find(runs_, property, &motion::Run::property);
    if (value == to && (running == runs_.end() || motion::isOpen()))
        return;  // it is there already, or on its way
    auto run = window() ? motion::begin(property, motion::Value(shown), motion::Value(to)) : std::nullopt;
    value = to;
    if (running != runs_.end()) {
        auto old = std::move(*running);
        runs_.erase(running);
        motion::end(old, !run);
    }
    if (run)
        runs_.push_back(std::move(*run));
    setNeedsDisplay();
}

template <class T>
T View::shownValue(Property property, const T& value) const
{
    if (runs_.empty())
        return value;
    const auto running = std::ranges::find(runs_, property, &motion::Run::property);
    return running == runs_.end() ? value : std::get<T>(running->at(platform::now()));
}

QRectF View::shownBounds() const
{
    return shownValue(Property::Bounds, bounds_);
}

QPointF View::shownCenter() const
{
    return shownValue(Property::Center, center_);
}

QTransform View::shownTransform() const
{
    auto transform = shownValue(Property::Transform, transform_);
    for (const auto& turn : turns_) {
        const auto time = std::abs(turn.time.count());
        const double part = double((platform::now() - turn.start).count() % time) / double(time);
        transform = QTransform().rotate(turn.time.count() < 0 ? -360 * part : 360 * part) * transform;
    }
    return transform;
}

double View::shownAlpha() const
{
    return shownValue(Property::Alpha, alpha_);
}

QColor View::shownBackground() const
{
    return shownValue(Property::Background, background_);
}

bool View::isMoving() const
{
    const auto time = platform::now();
    return std::ranges::any_of(runs_, [time](const motion::Run& run) { return !run.isOver(time); });
}

void View::dropRuns()
{
    const auto time = platform::now();
    std::vector<motion::Run> ended;
    std::ranges::copy_if(runs_, std::back_inserter(ended),
                         [time](const auto& run) { return run.isOver(time); });
    std::erase_if(runs_, [time](const auto& run) { return run.isOver(time); });
    for (auto& run : ended)
        motion::end(run, true);
}

void View::endMotion()
{
    auto runs = std::move(runs_);
    runs_.clear();
    for (auto& run : runs)
        motion::end(run, false);
}

void View::turnEndlessly(const QString& key, Ms turn)
{
    stopTurning(key);
    if (turn == 0ms)
        return;
    turns_.push_back({key, platform::now(), turn});
    motion::keepPainting();
}

void View::stopTurning(const QString& key)
{
    if (std::erase_if(turns_, [&](const Turn& turn) { return turn.key == key; }))
        setNeedsDisplay();
}

bool View::isTurning(const QString& key) const
{
    return std::ranges::any_of(turns_, [&](const Turn& turn) { return turn.key == key; });
}

}  // namespace ui
