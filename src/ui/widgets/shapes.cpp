#include "ui/widgets/shapes.h"

#include "ui/kit/imageview.h"

#include <QLinearGradient>
#include <QRadialGradient>

#include <numbers>

namespace ui {
namespace {

QPointF onCircle(QPointF center, double radius, double degrees)
{
    const double angle = degrees * std::numbers::pi / 180;
    return center + radius * QPointF(std::cos(angle), std::sin(angle));
}

QRectF square(QPointF center, double radius)
{
    return QRectF(center.x() - radius, center.y() - radius, 2 * radius, 2 * radius);
}

}  // namespace

void STShapeView::place(const QPainterPath& path, const QRectF& box)
{
    setFrame(box.adjusted(-margin, -margin, margin, margin));
    setPath(path.translated(QPointF(margin, margin) - box.topLeft()));
}

void STShapeView::setGradient(const QGradientStops& colors, QPointF start, QPointF end, bool radial)
{
    gradientStart_ = start;
    gradientEnd_ = end;
    radial_ = radial;
    set(gradient_, colors);
}

bool STShapeView::pointInside(QPointF point) const
{
    auto path = path_;
    path.setFillRule(Qt::OddEvenFill);
    return path.contains(point);
}

void STShapeView::paint(QPainter& painter)
{
    if (path_.isEmpty())
        return;
    auto path = path_;
    path.setFillRule(Qt::WindingFill);
    const auto inBounds = [this](QPointF part) { return QPointF(part.x() * width(), part.y() * height()); };
    QBrush brush(fillColor_);
    if (gradient_.size() >= 2 && image_.isNull()) {
        const QPointF start = inBounds(gradientStart_), end = inBounds(gradientEnd_);
        QLinearGradient linear(start, end);
        QRadialGradient around(start, QLineF(start, end).length());
        QGradient& gradient = radial_ ? static_cast<QGradient&>(around) : linear;
        gradient.setStops(gradient_);
        brush = gradient;
    }
    painter.setBrush(brush);
    painter.setPen(strokeWidth_ > 0 ? QPen(strokeColor_, strokeWidth_) : QPen(Qt::NoPen));
    painter.drawPath(path);
    image_.draw(painter, bounds().adjusted(margin, margin, -margin, -margin));
}

STFanView::STFanView(QPointF center, double radius, double startAngle, double endAngle)
{
    const QRectF circle = square(center, radius);
    double sweep = endAngle - startAngle;
    if (std::abs(sweep) >= 360)
        sweep = 360;
    else if (sweep < 0)
        sweep += 360;
    QPainterPath path(onCircle(center, radius, startAngle));
    path.arcTo(circle, -startAngle, -sweep);
    path.lineTo(center);
    path.lineTo(onCircle(center, radius, startAngle));
    place(path, circle);
}

STRoundRectView::STRoundRectView(const QRectF& frame, double radius)
{
    // Each corner is a quarter of a circle about a point inside the rectangle, or about the corner itself.
    const double r = std::abs(radius);
    const QRectF centers = radius < 0 ? frame : frame.adjusted(r, r, -r, -r);
    const double sweep = radius < 0 ? 90 : -90;
    const std::pair<QPointF, double> corners[] = {{centers.topRight(), radius < 0 ? 180 : 90},
                                                  {centers.bottomRight(), radius < 0 ? 90 : 0},
                                                  {centers.bottomLeft(), radius < 0 ? 0 : 270},
                                                  {centers.topLeft(), radius < 0 ? 270 : 180}};
    QPainterPath path(frame.topLeft() + QPointF(r, 0));
    for (const auto& [center, start] : corners) {
        if (r > 0)
            path.arcTo(square(center, r), start, sweep);
        else
            path.lineTo(center);  // an arc of no size adds nothing
    }
    path.closeSubpath();
    place(path, frame);
    setBackgroundColor(Qt::white);
}

STEllipseView::STEllipseView(const QRectF& frame)
{
    QPainterPath path;
    path.addEllipse(frame);
    place(path, frame);
}

STPolygonView::STPolygonView(const QPolygonF& vertexs) : vertices_(vertexs)
{
    if (vertexs.isEmpty())
        return;
    QPainterPath path;
    path.addPolygon(vertexs);
    path.lineTo(vertexs.first());
    place(path, vertexs.boundingRect());
}

STRGLPolygonView::STRGLPolygonView(QPointF center, double length, double angle, int sides)
    : STPolygonView([&] {
          QPolygonF corners;
          for (int i = 0; i < sides; ++i)
              corners << onCircle(center, length / (2 * std::sin(std::numbers::pi / sides)),
                                  angle + 360.0 * i / sides);
          return corners;
      }())
{
}

STDiamondView::STDiamondView(const QRectF& frame, double rotation)
    : STPolygonView([&] {
          const double a = frame.width() / 2, b = frame.height() / 2;
          return QTransform()
              .translate(frame.center().x(), frame.center().y())
              .rotate(-rotation)
              .map(QPolygonF({{-a, 0}, {0, -b}, {a, 0}, {0, b}}));
      }())
{
}

STRingView::STRingView(QPointF center, double innerRadius, double outerRadius)
{
    QPainterPath hole;
    hole.addEllipse(center, innerRadius, innerRadius);
    QPainterPath path;
    path.addEllipse(center, outerRadius, outerRadius);
    path.addPath(hole.toReversed());
    place(path, square(center, outerRadius));
    innerPathRef_ = hole.translated(ringCenter() - center);
}

// CircleSlider

CircleSlider::CircleSlider(QPointF center, double innerRadius, double outerRadius)
    : STRingView(center, innerRadius, outerRadius)
{
    knob_ =
        add<ImageView>(QRectF(0, 0, 40, 40), Image::named(QStringLiteral("S【设备控制】空调-滑动块.png")));
    setPosition(0);
}

QPointF CircleSlider::placeOf(int position) const
{
    return onCircle(ringCenter(), inndrRadious(), 180 - 45 * position);
}

void CircleSlider::setPosition(int position)
{
    position_ = std::clamp(position, 0, 4);
    knob_->setCenter(placeOf(position_));
}

bool CircleSlider::pointInside(QPointF point) const
{
    return knob_->frame().contains(point) || STShapeView::pointInside(point);
}

void CircleSlider::touchesBegan(Touch& touch)
{
    const QPointF place = touch.location(*this);
    dragging_ = pointInside(place);
    if (dragging_ && !knob_->frame().contains(place))
        knob_->setCenter(place);
}

void CircleSlider::touchesMoved(Touch& touch)
{
    const QPointF way = touch.location(*this) - ringCenter();
    const double length = std::hypot(way.x(), way.y());
    if (dragging_ && length > 0)  // the middle of the ring is no direction
        knob_->setCenter(ringCenter() + way * inndrRadious() / length);
}

int CircleSlider::findTheNearestPosition(QPointF point) const
{
    int nearest = point.x() > ringCenter().x() ? 4 : 0;  // in the upper half only the two ends count
    for (int i = 1; i < 4 && point.y() >= ringCenter().y(); ++i) {
        if (QLineF(point, placeOf(i)).length() < QLineF(point, placeOf(nearest)).length())
            nearest = i;
    }
    return nearest;
}

void CircleSlider::touchesEnded(Touch&)
{
    if (!std::exchange(dragging_, false))
        return;
    const int nearest = findTheNearestPosition(knob_->center());
    const bool changes = nearest != position_;
    animate(200ms, [&] { setPosition(nearest); });
    if (changes)
        send(Event::ValueChanged);
}

void CircleSlider::touchesCancelled(Touch&)
{
    if (std::exchange(dragging_, false))
        animate(200ms, [&] { setPosition(position_); });
}

}  // namespace ui
