#include "ui/kit/paint.h"

#include "ui/kit/view.h"

namespace ui {
namespace {

constexpr double invisible = 0.004;

// What moves in a straight line goes from pixel to pixel: texts stay sharp, and areas are filled much faster.
QTransform onWholePixels(const QTransform& world, QPointF corner, double density)
{
    const QPointF place = world.map(corner) * density;
    const QPointF by = (QPointF(std::round(place.x()), std::round(place.y())) - place) / density;
    return world * QTransform::fromTranslate(by.x(), by.y());
}

// In the first half of its superview, a thin line takes the pixel at its own beginning, and in the second
// half the one at its end. On the other side, the superview's neighbour could cover it.
bool isInFirstHalf(const View& view)
{
    const auto* above = view.superview();
    return above && (view.width() > view.height() ? view.center().y() < above->height() / 2
                                                  : view.center().x() < above->width() / 2);
}

// From where to where an area or a line goes, in pixels. Areas that met within one would let the ground shine
// through there.
std::pair<double, double> wholePixels(double from, double to, LineAt at)
{
    constexpr double rounding = 1e-6;
    if (to - from >= 1 - rounding)
        return {std::floor(from + 0.5 + rounding), std::floor(to + 0.5 + rounding)};
    const double first = at == LineAt::End ? std::floor(to + rounding) - 1 : std::ceil(from - rounding);
    return {first, first + 1};
}

}  // namespace

void fillRect(QPainter& painter, const QRectF& rect, const QBrush& brush, LineAt at)
{
    const auto pixels = painter.deviceTransform();
    if (rect.isEmpty() || pixels.type() > QTransform::TxScale)
        return painter.fillRect(rect, brush);
    const QRectF place = pixels.mapRect(rect);
    const auto [left, right] = wholePixels(place.left(), place.right(), at);
    const auto [top, bottom] = wholePixels(place.top(), place.bottom(), at);
    painter.fillRect(pixels.inverted().mapRect(QRectF(QPointF(left, top), QPointF(right, bottom))), brush);
}

void Painting::paintTree(View& view, const QTransform& world, const QRectF& clip)
{
    if (view.hidden_)
        return;
    if (!view.runs_.empty())
        view.dropRuns();
    moves_ = moves_ || !view.runs_.empty();  // it may be on its way into sight
    const double alpha = view.shownAlpha();
    if (alpha < invisible)
        return;
    const QRectF bounds = view.shownBounds();
    const bool holds = view.clips_ || view.subviews_.empty();
    if (holds && !world.mapRect(bounds).intersects(clip))
        return;
    if (!view.turns_.empty()) {
        // All it can reach lies in a circle about its centre.
        const QPointF center = world.map(bounds.center()), way = world.map(bounds.topLeft()) - center;
        const double reach = std::hypot(way.x(), way.y()) + 1;
        moves_ = moves_ || !holds;
        turning_ |= QRectF(center - QPointF(reach, reach), QSizeF(2 * reach, 2 * reach));
    }
    const bool glides = !view.runs_.empty() && world.type() <= QTransform::TxScale;
    const auto place =
        glides ? onWholePixels(world, bounds.topLeft(), painter_.device()->devicePixelRatioF()) : world;
    if (alpha < 1 - invisible)
        paintFaded(view, bounds, place, clip, alpha);
    else
        paintContent(view, bounds, place, clip);
}

void Painting::paintFaded(View& view, const QRectF& bounds, const QTransform& world, const QRectF& clip,
                          double alpha)
{
    if (view.subviews_.empty()) {
        const double before = painter_.opacity();
        painter_.setOpacity(before * alpha);
        paintContent(view, bounds, world, clip);
        painter_.setOpacity(before);
        return;
    }
    // What lies inside fades as one picture, not each for itself.
    const QRect area = (view.clips_ ? clip.intersected(world.mapRect(bounds)) : clip).toAlignedRect();
    if (area.isEmpty())
        return;
    const double density = painter_.device()->devicePixelRatioF();
    QImage layer((QSizeF(area.size()) * density).toSize(), QImage::Format_ARGB32_Premultiplied);
    layer.setDevicePixelRatio(density);
    layer.fill(Qt::transparent);
    {
        QPainter painter(&layer);
        painter.setRenderHints(painter_.renderHints());
        Painting inner(painter);
        inner.paintContent(view, bounds, world * QTransform::fromTranslate(-area.x(), -area.y()),
                           QRectF(QPointF(), area.size()));
        moves_ = moves_ || inner.moves_;
        if (!inner.turning_.isEmpty())
            turning_ |= inner.turning_.translated(area.topLeft());
    }
    painter_.save();
    painter_.resetTransform();
    painter_.setOpacity(painter_.opacity() * alpha);
    painter_.drawImage(area.topLeft(), layer);
    painter_.restore();
}

void Painting::paintContent(View& view, const QRectF& bounds, const QTransform& world, const QRectF& clip)
{
    painter_.setWorldTransform(world);
    const bool masked = !view.mask_.isEmpty();
    const bool limits = view.clips_ || masked;
    if (limits)
        painter_.save();
    if (masked)
        painter_.setClipPath(view.mask_, Qt::IntersectClip);
    if (world.mapRect(bounds).intersects(clip))
        paintBackground(view, bounds);
    if (view.clips_) {
        if (view.cornerRadius_ > 0) {
            QPainterPath path;
            path.addRoundedRect(bounds, view.cornerRadius_, view.cornerRadius_);
            painter_.setClipPath(path, Qt::IntersectClip);
        } else {
            painter_.setClipRect(bounds, Qt::IntersectClip);
        }
    }
    view.paint(painter_);
    const QRectF seen = view.clips_ ? clip.intersected(world.mapRect(bounds)) : clip;
    for (size_t i = 0; i < view.subviews_.size(); ++i) {
        auto& child = *view.subviews_[i];
        paintTree(child, child.toSuperview(true) * world, seen);
    }
    if (view.hasPaintOver || view.borderWidth_ > 0) {
        painter_.setWorldTransform(world);
        view.paintOver(painter_);
        if (view.borderWidth_ > 0) {
            const double inset = view.borderWidth_ / 2;
            const double radius = std::max(0.0, view.cornerRadius_ - inset);
            painter_.setPen(QPen(view.borderColor_, view.borderWidth_));
            painter_.setBrush(Qt::NoBrush);
            painter_.drawRoundedRect(bounds.adjusted(inset, inset, -inset, -inset), radius, radius);
        }
    }
    if (limits)
        painter_.restore();
}

void Painting::paintBackground(const View& view, const QRectF& bounds)
{
    const QColor color = view.shownBackground();
    const bool colored = color.isValid() && color.alpha() > 0;
    if (!colored && view.pattern_.isNull())
        return;
    const auto fill = [&](const QBrush& brush) {
        if (view.cornerRadius_ > 0) {
            painter_.setPen(Qt::NoPen);
            painter_.setBrush(brush);
            painter_.drawRoundedRect(bounds, view.cornerRadius_, view.cornerRadius_);
        } else {
            fillRect(painter_, bounds, brush, isInFirstHalf(view) ? LineAt::Begin : LineAt::End);
        }
    };
    if (colored)
        fill(color);
    if (!view.pattern_.isNull()) {
        const QTransform pixels = painter_.deviceTransform();
        const double scale = std::max(1.0, std::hypot(pixels.m11(), pixels.m12()));
        QBrush tile(view.pattern_.pixels(scale));
        tile.setTransform(QTransform::fromScale(1 / scale, 1 / scale) *
                          QTransform::fromTranslate(bounds.x(), bounds.y()));
        fill(tile);
    }
}

}  // namespace ui
