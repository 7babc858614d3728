#include "ui/kit/pagedots.h"

namespace ui {
namespace {

constexpr double dot = 7;
constexpr double step = 16;

}  // namespace

void PageDots::setNumberOfPages(int pages)
{
    pages_ = std::max(0, pages);
    setCurrentPage(current_);
}

void PageDots::setCurrentPage(int page)
{
    current_ = std::clamp(page, 0, std::max(0, pages_ - 1));
    setNeedsDisplay();
}

void PageDots::setCurrentColor(const QColor& color)
{
    currentColor_ = color;
    setNeedsDisplay();
}

void PageDots::setOtherColor(const QColor& color)
{
    otherColor_ = color;
    setNeedsDisplay();
}

QSizeF PageDots::sizeThatFits(QSizeF) const
{
    return QSizeF(std::max(0, pages_ - 1) * step + dot, 37);
}

void PageDots::paint(QPainter& painter)
{
    painter.setPen(Qt::NoPen);
    const double first = width() / 2 - (pages_ - 1) * step / 2;
    for (int page = 0; page < pages_; ++page) {
        painter.setBrush(page == current_ ? currentColor_ : otherColor_);
        painter.drawEllipse(QPointF(first + page * step, height() / 2), dot / 2, dot / 2);
    }
}

void PageDots::touchesEnded(Touch& touch)
{
    const int old = current_;
    if (isEnabled())
        setCurrentPage(current_ + (touch.location(*this).x() > width() / 2 ? 1 : -1));
    if (current_ != old)
        send(Event::ValueChanged);
    Control::touchesEnded(touch);
}

}  // namespace ui
