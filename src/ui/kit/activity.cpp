#include "ui/kit/activity.h"

#include "ui/kit/look.h"

#include <QConicalGradient>

namespace ui {
namespace {

const QString turn = QStringLiteral("activity");

}  // namespace

ActivitySign::ActivitySign(const QRectF& frame) : View(frame), color_(look::blue)
{
    setUserInteractionEnabled(false);
    if (frame.isEmpty())
        setFrame(QRectF(frame.topLeft(), sizeThatFits({})));
    setHidden(true);
}

void ActivitySign::startAnimating()
{
    setHidden(false);
    if (!isTurning(turn))
        turnEndlessly(turn, 1000ms);
}

void ActivitySign::stopAnimating()
{
    stopTurning(turn);
    setHidden(true);
}

bool ActivitySign::isAnimating() const
{
    return isTurning(turn);
}

void ActivitySign::setColor(const QColor& color)
{
    color_ = color;
    setNeedsDisplay();
}

void ActivitySign::paint(QPainter& painter)
{
    const double size = std::min(width(), height());
    const double line = std::max(1.5, size / 9);
    QRectF circle(0, 0, size - line, size - line);
    circle.moveCenter(bounds().center());
    // A tail that fades behind the head, which points upwards.
    QConicalGradient tail(circle.center(), 90);
    QColor clear = color_;
    clear.setAlpha(0);
    tail.setColorAt(0, color_);
    tail.setColorAt(0.85, clear);
    tail.setColorAt(1, clear);
    painter.setPen(QPen(QBrush(tail), line, Qt::SolidLine, Qt::FlatCap));
    painter.setBrush(Qt::NoBrush);
    painter.drawArc(circle, 90 * 16, 300 * 16);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color_);
    painter.drawEllipse(QPointF(circle.center().x(), circle.top()), line / 2, line / 2);
}

}  // namespace ui
