#include "ui/kit/image.h"

#include "ui/kit/pictures.h"
#include "ui/kit/view.h"

#include <QCache>

namespace ui {
namespace {

constexpr int cacheLimit = 24 << 20;  // bytes
constexpr int backdropPixels = 150'000;
const QColor shade(0, 0, 0, 80);

QImage withFastFormat(const QImage& image)
{
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                         : QImage::Format_RGB32);
}

QImage emptyPixels(QSize size)
{
    QImage image(size.expandedTo(QSize(1, 1)), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    return image;
}

class Pixels : public Drawing {
public:
    Pixels(const QImage& image, double scale) : image_(withFastFormat(image)), scale_(scale) {}

    QSizeF size() const override { return QSizeF(image_.size()) / scale_; }
    void draw(QPainter& painter, const QRectF& rect) const override { painter.drawImage(rect, image_); }
    const QImage* pixels() const override { return &image_; }

private:
    QImage image_;
    double scale_;
};

// Pictures as they were drawn last, each for its size in pixels.
struct DrawnKey {
    const Drawing* drawing;
    QMarginsF caps;
    QSize size;
    double scale;
    bool darkened;

    friend bool operator==(const DrawnKey&, const DrawnKey&) = default;
    friend size_t qHash(const DrawnKey& key, size_t seed = 0)
    {
        return qHashMulti(seed, key.drawing, key.size.width(), key.size.height(), key.darkened);
    }
};

struct Drawn {
    std::weak_ptr<const Drawing> drawing;  // another one may come to stand at the same address
    QImage pixels;
};

QCache<DrawnKey, Drawn>& drawnPictures()
{
    static QCache<DrawnKey, Drawn> cache(cacheLimit);
    return cache;
}

}  // namespace

Image::Image(const QImage& pixels, double scale)
{
    if (!pixels.isNull())
        drawing_ = std::make_shared<Pixels>(pixels, scale);
}

Image Image::named(const QString& name)
{
    return pictureNamed(name);
}

bool Image::exists(const QString& name)
{
    return hasPicture(name);
}

Image Image::filled(const QColor& color)
{
    if (!color.isValid())
        return {};
    QImage point(1, 1, QImage::Format_ARGB32_Premultiplied);
    point.fill(color);
    return Image(point);
}

Image Image::of(View& view, double scale)
{
    return Image(view.snapshot(scale), scale);
}

Image Image::stretchable(const QMarginsF& caps) const
{
    Image image = *this;
    image.caps_ = caps;
    return image;
}

Image Image::stretchable() const
{
    const double x = std::max(0.0, size().width() / 2 - 0.5);
    const double y = std::max(0.0, size().height() / 2 - 0.5);
    return stretchable(QMarginsF(x, y, x, y));
}

Image Image::scaledTo(QSizeF size) const
{
    if (isNull() || size.isEmpty())
        return {};
    constexpr double scale = 2;
    QImage image = emptyPixels((size * scale).toSize());
    QPainter painter(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(scale, scale);
    draw(painter, QRectF(QPointF(), size));
    painter.end();
    return Image(image, scale);
}

Image Image::darkened() const
{
    Image image = *this;
    image.darkened_ = true;
    return image;
}

// A picture that stands upright is drawn once for its size and then only copied, pixel for pixel. A flat
// backdrop is filled as fast as it is copied, and isn't kept.
void Image::draw(QPainter& painter, const QRectF& rect) const
{
    if (!drawing_ || rect.isEmpty())
        return;
    const QTransform before = painter.worldTransform();
    const double density = painter.device()->devicePixelRatioF();
    const QTransform world = before * QTransform::fromScale(density, density);  // to real pixels
    const double scale = std::hypot(world.m11(), world.m12());
    const auto* own = darkened_ ? nullptr : drawing_->pixels();
    if (own && own->size() == QSize(1, 1))
        return painter.fillRect(rect, own->pixelColor(0, 0));
    const QRectF place = world.mapRect(rect);
    // The edges of a flat picture are rounded, not its size, so that one ends exactly where the next begins.
    // If they overlapped, the next would cover a line along the end of the first.
    const QRect between(place.topLeft().toPoint(), place.bottomRight().toPoint() - QPoint(1, 1));
    const QSize size = (drawing_->isFlat() ? between.size() : place.size().toSize()).expandedTo(QSize(1, 1));
    const bool upright = world.type() <= QTransform::TxScale && world.m11() > 0 && world.m22() > 0;
    if (!upright || 4.0 * size.width() * size.height() > cacheLimit / 2.0)
        return drawPlain(painter, rect, scale);

    const auto copy = [&](const QImage& pixels) {
        painter.setWorldTransform(QTransform::fromScale(1 / density, 1 / density));
        painter.drawImage(place.topLeft().toPoint(), pixels);
        painter.setWorldTransform(before);
    };
    if (own && caps_.isNull() && own->size() == size)
        return copy(*own);
    if (size.width() * size.height() >= backdropPixels && drawing_->isFlat() && caps_.isNull() &&
        !darkened_ && painter.opacity() == 1) {
        const QRect pixels(place.topLeft().toPoint(), size);
        painter.save();
        painter.setWorldTransform(QTransform::fromScale(1 / density, 1 / density));
        painter.setClipRect(pixels, Qt::IntersectClip);
        drawing_->draw(painter, pixels);
        return painter.restore();
    }
    const DrawnKey key{drawing_.get(), caps_, size, scale, darkened_};
    if (const auto* drawn = drawnPictures().object(key); drawn && !drawn->drawing.expired())
        return copy(drawn->pixels);
    QImage pixels = emptyPixels(size);
    QPainter inner(&pixels);
    inner.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    inner.scale(size.width() / rect.width(), size.height() / rect.height());
    drawPlain(inner, QRectF(QPointF(), rect.size()), scale);
    inner.end();
    copy(pixels);
    drawnPictures().insert(key, new Drawn{drawing_, pixels}, int(pixels.sizeInBytes()));
}

void Image::drawPlain(QPainter& painter, const QRectF& rect, double scale) const
{
    if (darkened_) {
        Image plain = *this;
        plain.darkened_ = false;
        QImage layer = emptyPixels((rect.size() * scale).toSize());
        QPainter inner(&layer);
        inner.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        inner.scale(layer.width() / rect.width(), layer.height() / rect.height());
        plain.drawPlain(inner, QRectF(QPointF(), rect.size()), scale);
        inner.setCompositionMode(QPainter::CompositionMode_SourceAtop);
        inner.fillRect(QRectF(QPointF(), rect.size()), shade);
        inner.end();
        painter.drawImage(rect, layer);
    } else if (caps_.isNull()) {
        drawing_->draw(painter, rect);
    } else {
        drawPieces(painter, rect, std::max(1.0, scale));
    }
}

// Nine pieces: corners as they are, edges and middle stretched. Caps that don't fit shrink together.
void Image::drawPieces(QPainter& painter, const QRectF& rect, double scale) const
{
    const QSizeF whole = size();
    const double across = std::min(1.0, rect.width() / std::max(1.0, caps_.left() + caps_.right()));
    const double along = std::min(1.0, rect.height() / std::max(1.0, caps_.top() + caps_.bottom()));
    const double fromX[] = {0, caps_.left(), whole.width() - caps_.right(), whole.width()};
    const double fromY[] = {0, caps_.top(), whole.height() - caps_.bottom(), whole.height()};
    // Pieces that met within a pixel would let the ground shine through there.
    const QTransform world = painter.worldTransform();
    const auto onPixel = [](double value, double scale, double shift) {
        return scale > 0 ? (std::round(value * scale + shift) - shift) / scale : value;
    };
    const auto atX = [&](double x) { return onPixel(x, world.m11(), world.dx()); };
    const auto atY = [&](double y) { return onPixel(y, world.m22(), world.dy()); };
    const double toX[] = {rect.left(), atX(rect.left() + caps_.left() * across),
                          atX(rect.right() - caps_.right() * across), rect.right()};
    const double toY[] = {rect.top(), atY(rect.top() + caps_.top() * along),
                          atY(rect.bottom() - caps_.bottom() * along), rect.bottom()};
    Image plain = *this;
    plain.caps_ = {};
    const QImage source = plain.pixels(scale);
    for (int y = 0; y < 3; ++y) {
        for (int x = 0; x < 3; ++x) {
            const QRectF to(QPointF(toX[x], toY[y]), QPointF(toX[x + 1], toY[y + 1]));
            // A middle of no width still has one pixel to stretch.
            const QRectF from(QPointF(fromX[x], fromY[y]) * scale,
                              QPointF(fromX[x + 1], fromY[y + 1]) * scale);
            if (!to.isEmpty())
                painter.drawImage(to, source, QRectF(from.topLeft(), from.size().expandedTo(QSizeF(1, 1))));
        }
    }
}

QImage Image::pixels(double scale) const
{
    QImage image = emptyPixels((size() * scale).toSize());
    if (drawing_) {
        QPainter painter(&image);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        painter.scale(scale, scale);
        drawPlain(painter, QRectF(QPointF(), size()), scale);
    }
    return image;
}

}  // namespace ui
