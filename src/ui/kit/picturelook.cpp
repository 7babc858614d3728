#include "ui/kit/picturelook.h"

#include "ui/kit/icons.h"
#include "ui/kit/paint.h"

namespace ui {
namespace {

void drawShape(QPainter& painter, const PictureLook& look, LineAt at)
{
    if (!look.fill.isValid() && !look.border.isValid())
        return;
    const double line = look.border.isValid() ? look.borderWidth : 0;
    const double inset = look.inset + line / 2;
    const QRectF place = QRectF(QPointF(), look.size).adjusted(inset, inset, -inset, -inset);
    const double radius = std::min({look.radius, place.width() / 2, place.height() / 2});
    QBrush brush(look.fill.isValid() ? QBrush(look.fill) : QBrush(Qt::NoBrush));
    if (look.fillTo.isValid()) {
        QLinearGradient gradient(place.topLeft(), place.bottomLeft());
        gradient.setColorAt(0, look.fill);
        gradient.setColorAt(1, look.fillTo);
        brush = gradient;
    }
    if (line == 0 && std::min(place.width(), place.height()) <= 1)
        return fillRect(painter, place, brush, at);
    painter.setBrush(brush);
    painter.setPen(line > 0 ? QPen(look.border, line) : QPen(Qt::NoPen));
    painter.drawRoundedRect(place, radius, radius);
}

void drawGlyph(QPainter& painter, const PictureLook& look)
{
    if (look.glyph.isEmpty())
        return;
    QTransform place = QTransform::fromTranslate(-0.5, -0.5);
    place *= QTransform::fromScale(look.glyphSize, look.glyphSize);
    place *= QTransform().rotate(look.turn);
    place *= QTransform::fromTranslate(look.size.width() / 2, look.size.height() / 2);
    painter.fillPath(place.map(icons::outline(look.glyph)), look.color);
}

void drawIllustration(QPainter& painter, const PictureLook& look)
{
    if (!look.svg)
        return;
    const QSizeF size = look.svg->size().scaled(look.size, Qt::KeepAspectRatio);
    painter.save();
    painter.translate(look.size.width() / 2, look.size.height() / 2);
    painter.rotate(look.turn);
    look.svg->draw(painter, QRectF(QPointF(-size.width() / 2, -size.height() / 2), size));
    painter.restore();
}

void drawLook(QPainter& painter, const PictureLook& look, LineAt at = LineAt::End)
{
    drawShape(painter, look, at);
    drawIllustration(painter, look);
    drawGlyph(painter, look);
    for (const auto& part : look.parts) {
        const QPointF middle = QRectF(part.corner, part.size).center();
        const bool isInFirstHalf = part.size.width() > part.size.height()
                                       ? middle.y() < look.size.height() / 2
                                       : middle.x() < look.size.width() / 2;
        painter.translate(part.corner);
        drawLook(painter, part, isInFirstHalf ? LineAt::Begin : LineAt::End);
        painter.translate(-part.corner);
    }
}

bool isOneColor(const PictureLook& look)
{
    return !look.fillTo.isValid() && !look.border.isValid() && !look.svg && look.glyph.isEmpty();
}

class DrawnPicture : public Drawing {
public:
    explicit DrawnPicture(const PictureLook& look) : look_(look) {}

    QSizeF size() const override { return look_.size; }
    void draw(QPainter& painter, const QRectF& rect) const override
    {
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(rect.topLeft());
        painter.scale(rect.width() / look_.size.width(), rect.height() / look_.size.height());
        drawLook(painter, look_);
        painter.restore();
    }
    bool isFlat() const override
    {
        const auto isArea = [](const PictureLook& part) { return isOneColor(part) && part.parts.empty(); };
        return isOneColor(look_) && look_.parts.size() <= 3 && std::ranges::all_of(look_.parts, isArea);
    }

private:
    PictureLook look_;
};

}  // namespace

Image pictureOf(const PictureLook& look)
{
    return Image(std::make_shared<DrawnPicture>(look));
}

}  // namespace ui
