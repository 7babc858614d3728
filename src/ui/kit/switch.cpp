#include "ui/kit/switch.h"

#include "ui/kit/look.h"

namespace ui {

Switch::Switch(const QRectF& frame) : Control(frame)
{
    if (frame.isEmpty())
        setFrame(QRectF(frame.topLeft(), sizeThatFits({})));
}

void Switch::setOn(bool on, bool animated)
{
    if (animated)
        setSelected(on);
    else
        act([=, this] { setSelected(on); });  // it is filled in, and turns for nobody
    platform::cancel(moving_);
    const double to = on ? 1 : 0;
    const auto show = [this](double place) {
        shown_ = place;
        setNeedsDisplay();
    };
    if (!animated || !window())
        return show(to);
    moving_ = tween(this, 200ms, [=, from = shown_](double t) { show(from + (to - from) * t); });
}

void Switch::paint(QPainter& painter)
{
    // Always of the same shape, as large as fits.
    const double high = std::min(height(), width() * 31 / 51);
    const double wide = high * 51 / 31;
    const QRectF body((width() - wide) / 2, (height() - high) / 2, wide, high);
    const double opacity = painter.opacity();
    if (!isEnabled())
        painter.setOpacity(opacity * look::disabledOpacity);
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::track);
    painter.drawRoundedRect(body, high / 2, high / 2);
    QColor color = look::blue;
    color.setAlphaF(float(shown_ * color.alphaF()));
    painter.setBrush(color);
    painter.drawRoundedRect(body, high / 2, high / 2);
    painter.setOpacity(opacity);
    const double edge = high * 2 / 31;
    const double size = high - 2 * edge;
    look::drawKnob(painter, QRectF(body.x() + edge + shown_ * (wide - high), body.y() + edge, size, size));
}

void Switch::touchesBegan(Touch& touch)
{
    before_ = isOn();
    dragged_ = false;
    Control::touchesBegan(touch);
}

void Switch::touchesMoved(Touch& touch)
{
    if (isEnabled() && !isRetagged()) {
        dragged_ = dragged_ || std::abs(touch.position.x() - touch.start.x()) > 8;
        const bool on = touch.location(*this).x() > width() / 2;
        if (dragged_ && on != isOn())
            act([=, this] { setOn(on, true); });
    }
    Control::touchesMoved(touch);
}

void Switch::touchesEnded(Touch& touch)
{
    const bool wasOn = wasSelected();
    Control::touchesEnded(touch);
    if (!isEnabled() || isRetagged())
        return;
    if (!dragged_)
        act([=, this] { setOn(!wasOn, true); });
    if (!dragged_ || isOn() != before_)
        send(Event::ValueChanged);
    if (isOn() == wasOn)  // a page that waits for the answer has turned it back
        noteEnd();
}

void Switch::touchesCancelled(Touch& touch)
{
    Control::touchesCancelled(touch);
    if (isEnabled() && !isRetagged() && dragged_ && isOn() != before_)
        act([this] { setOn(before_, true); });
}

}  // namespace ui
