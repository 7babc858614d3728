#include "ui/kit/ring.h"

#include "ui/kit/look.h"

namespace ui {

ProgressRing::ProgressRing(const QRectF& frame)
    : View(frame), trackColor_(look::track), progressColor_(look::blue)
{
    setUserInteractionEnabled(false);
}

void ProgressRing::setProgress(double progress, bool animated)
{
    progress_ = progress > 0 ? std::min(progress, 1.0) : 0;
    platform::cancel(moving_);
    const auto show = [this](double part) {
        shown_ = part;
        setNeedsDisplay();
    };
    if (!animated || !window())
        return show(progress_);
    moving_ =
        tween(this, 300ms, [=, from = shown_, to = progress_](double t) { show(from + (to - from) * t); });
}

void ProgressRing::setTrackColor(const QColor& color)
{
    trackColor_ = color;
    setNeedsDisplay();
}

void ProgressRing::setProgressColor(const QColor& color)
{
    progressColor_ = color;
    setNeedsDisplay();
}

void ProgressRing::setLineWidth(double width)
{
    line_ = width;
    setNeedsDisplay();
}

void ProgressRing::paint(QPainter& painter)
{
    const double size = std::min(width(), height()) - line_;
    if (size <= 0)
        return;
    QRectF circle(0, 0, size, size);
    circle.moveCenter(bounds().center());
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(trackColor_, line_));
    painter.drawEllipse(circle);
    if (shown_ <= 0)
        return;
    painter.setPen(QPen(progressColor_, line_, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(circle, 90 * 16, int(std::lround(-360 * 16 * shown_)));
}

}  // namespace ui
