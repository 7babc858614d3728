#include "ui/kit/image.h"

#include "ui/kit/pictures.h"

namespace ui
{
namespace
{

class Pixels : public Drawing
{
public:
    Pixels(QImage image, double scale) : image_(std::move(image)), scale_(scale) {}

    QSizeF size() const override { return QSizeF(image_.size()) / scale_; }
    void draw(QPainter& painter, const QRectF& rect) const override { painter.drawImage(rect, image_); }

private:
    QImage image_;
    double scale_;
};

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

Image Image::stretchable(const QMarginsF& caps) const
{
    Image image = *this;
    image.caps_ = caps;
    return image;
}

void Image::draw(QPainter& painter, const QRectF& rect) const
{
    if (!drawing_ || rect.isEmpty())
        return;
    if (caps_.isNull())
        return drawing_->draw(painter, rect);
    // Nine pieces: corners as they are, edges and middle stretched. Caps that don't fit shrink together.
    const QSizeF whole = size();
    const double across = std::min(1.0, rect.width() / std::max(1.0, caps_.left() + caps_.right()));
    const double along = std::min(1.0, rect.height() / std::max(1.0, caps_.top() + caps_.bottom()));
    const double fromX[] = {0, caps_.left(), whole.width() - caps_.right(), whole.width()};
    const double fromY[] = {0, caps_.top(), whole.height() - caps_.bottom(), whole.height()};
    const double toX[] = {rect.left(), rect.left() + caps_.left() * across,
                          rect.right() - caps_.right() * across, rect.right()};
    const double toY[] = {rect.top(), rect.top() + caps_.top() * along,
                          rect.bottom() - caps_.bottom() * along, rect.bottom()};
    const double scale =
        std::max(1.0, std::hypot(painter.worldTransform().m11(), painter.worldTransform().m12()));
    const QImage source = pixels(scale);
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
    QImage image((size() * scale).toSize().expandedTo(QSize(1, 1)), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    if (drawing_) {
        QPainter painter(&image);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        painter.scale(scale, scale);
        drawing_->draw(painter, QRectF(QPointF(), size()));
    }
    return image;
}

}  // namespace ui
