#include "ui/kit/slider.h"

#include "ui/kit/look.h"

namespace ui {

Slider::Slider(const QRectF& frame) : Control(frame) {}

void Slider::setShown(double value)
{
    shown_ = value;
    setNeedsDisplay();
}

void Slider::setValue(double value, bool animated)
{
    if (std::isnan(value))
        return;
    if (held_)
        told_ = value;
    else
        moveTo(value, animated);
}

void Slider::moveTo(double value, bool animated)
{
    value_ = std::clamp(value, minimum_, std::max(minimum_, maximum_));
    platform::cancel(moving_);
    if (!animated || !window())
        return setShown(value_);
    moving_ = tween(this, 200ms,
                    [this, from = shown_, to = value_](double t) { setShown(from + (to - from) * t); });
}

void Slider::setMinimumValue(double minimum)
{
    minimum_ = minimum;
    maximum_ = std::max(minimum, maximum_);
    moveTo(value_);
}

void Slider::setMaximumValue(double maximum)
{
    maximum_ = maximum;
    minimum_ = std::min(minimum_, maximum);
    moveTo(value_);
}

void Slider::setThumbImage(const Image& image)
{
    thumb_ = image;
    setNeedsDisplay();
}

void Slider::setMinimumTrackImage(const Image& image)
{
    minimumTrack_ = image;
    setNeedsDisplay();
}

void Slider::setMaximumTrackImage(const Image& image)
{
    maximumTrack_ = image;
    setNeedsDisplay();
}

QSizeF Slider::thumbSize() const
{
    return thumb_.isNull() ? QSizeF(24, 24) : thumb_.size();
}

QRectF Slider::thumbRect() const
{
    const QSizeF size = thumbSize();
    const double part = maximum_ > minimum_ ? (shown_ - minimum_) / (maximum_ - minimum_) : 0;
    return QRectF(part * (width() - size.width()), (height() - size.height()) / 2, size.width(),
                  size.height());
}

void Slider::paint(QPainter& painter)
{
    if (!isEnabled())
        painter.setOpacity(painter.opacity() * look::disabledOpacity);
    const QRectF thumb = thumbRect();
    const auto track = [&](const Image& image, const QColor& color, double from, double to) {
        const double thick = image.isNull() ? 4 : std::min(height(), image.size().height());
        const QRectF rect(from, (height() - thick) / 2, to - from, thick);
        if (!image.isNull())
            return image.draw(painter, rect);
        painter.setPen(Qt::NoPen);
        painter.setBrush(color);
        painter.drawRoundedRect(rect, thick / 2, thick / 2);
    };
    track(maximumTrack_, look::track, 1, width() - 1);
    track(minimumTrack_, look::blue, 1, thumb.center().x());
    if (!isEnabled())
        painter.setOpacity(painter.opacity() / look::disabledOpacity);
    if (thumb_.isNull())
        look::drawKnob(painter, thumb);
    else
        thumb_.draw(painter, thumb);
}

void Slider::touchesBegan(Touch& touch)
{
    if (isEnabled()) {
        held_ = true;
        told_ = before_ = value_;
        grip_ = touch.location(*this).x() - thumbRect().center().x();  // where it is seen, even on its way
        moveTo(value_);
    }
    Control::touchesBegan(touch);
}

void Slider::touchesMoved(Touch& touch)
{
    const double room = width() - thumbSize().width();
    if (held_ && isEnabled() && room > 0) {
        const double part = (touch.location(*this).x() - grip_ - thumbSize().width() / 2) / room;
        const double old = value_;
        moveTo(minimum_ + part * (maximum_ - minimum_));
        if (continuous_ && value_ != old)
            send(Event::ValueChanged);
    }
    Control::touchesMoved(touch);
}

void Slider::touchesEnded(Touch& touch)
{
    if (std::exchange(held_, false)) {
        if (value_ == before_)
            moveTo(told_);
        else if (!continuous_)
            send(Event::ValueChanged);
    }
    // A quick finger goes on past the end that it wants, even off the screen.
    const QPointF place = touch.location(*this);
    Touch lifted = touch;
    lifted.position = toWindow().map(QPointF(std::clamp(place.x(), 0.0, width()), place.y()));
    Control::touchesEnded(lifted);
}

// The drag was a scroll after all: what it did to the value is undone.
void Slider::touchesCancelled(Touch& touch)
{
    if (std::exchange(held_, false) && value_ != told_) {
        moveTo(told_);
        if (continuous_)
            send(Event::ValueChanged);
    }
    Control::touchesCancelled(touch);
}

bool Slider::keepsDrag(QPointF way) const
{
    if (!isEnabled())
        return false;
    const auto world = toWindow();  // it may be turned
    const QPointF along = world.map(QPointF(1, 0)) - world.map(QPointF());
    return std::abs(way.x() * along.x() + way.y() * along.y()) >=
           std::abs(way.x() * along.y() - way.y() * along.x());
}

}  // namespace ui
