#include "ui/kit/plot.h"

#include "ui/kit/look.h"

#include <QLinearGradient>

namespace ui {

CurvePlot::CurvePlot(const QRectF& frame) : View(frame), top_(look::blue), bottom_(0xd8, 0xf2, 0xfd)
{
    setUserInteractionEnabled(false);
}

void CurvePlot::setValues(std::vector<double> values)
{
    for (double& value : values)
        value = std::isfinite(value) ? std::max(0.0, value) : 0;
    values_ = std::move(values);
    setNeedsDisplay();
}

void CurvePlot::setFillColors(const QColor& top, const QColor& bottom)
{
    top_ = top;
    bottom_ = bottom;
    setNeedsDisplay();
}

void CurvePlot::setLineColor(const QColor& color)
{
    line_ = color;
    setNeedsDisplay();
}

QPointF CurvePlot::place(int i) const
{
    const double largest = *std::ranges::max_element(values_);
    const double part = largest > 0 ? values_[size_t(i)] / largest : 0;
    return QPointF(width() * i / double(values_.size() + 1), height() * (1 - part));
}

QPainterPath CurvePlot::curve() const
{
    std::vector<QPointF> points;
    for (size_t i = 0; i < values_.size(); ++i)
        points.push_back(place(int(i)));
    QPainterPath path(points.front());
    // The tangent is flat where the values turn, so that the curve never leaves the range of its values.
    const auto slope = [&](size_t i) {
        if (i == 0 || i + 1 == points.size())
            return 0.0;
        const double before = points[i].y() - points[i - 1].y(), after = points[i + 1].y() - points[i].y();
        return before * after > 0 ? 2 * before * after / (before + after) : 0.0;
    };
    for (size_t i = 1; i < points.size(); ++i) {
        const double third = (points[i].x() - points[i - 1].x()) / 3;
        path.cubicTo(points[i - 1] + QPointF(third, slope(i - 1) / 3),
                     points[i] - QPointF(third, slope(i) / 3), points[i]);
    }
    return path;
}

void CurvePlot::paint(QPainter& painter)
{
    if (values_.empty())
        return;
    const QPainterPath line = curve();
    QPainterPath area = line;
    area.lineTo(line.currentPosition().x(), height());
    area.lineTo(0, height());
    area.closeSubpath();
    QLinearGradient fill(0, 0, 0, height());
    fill.setColorAt(0, top_);
    fill.setColorAt(1, bottom_);
    painter.fillPath(area, fill);
    if (line_.alpha() > 0)
        painter.strokePath(line, QPen(line_, 1.5));
}

}  // namespace ui
