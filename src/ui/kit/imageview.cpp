#include "ui/kit/imageview.h"

namespace ui {

QRectF placeOf(QSizeF picture, const QRectF& room, ContentMode mode)
{
    using enum ContentMode;
    if (mode == Stretch || picture.isEmpty())
        return room;
    if (mode == Fit || mode == Fill)
        picture.scale(room.size(), mode == Fit ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding);
    const QSizeF rest = room.size() - picture;
    const bool left = mode == Left || mode == TopLeft || mode == BottomLeft;
    const bool right = mode == Right || mode == TopRight || mode == BottomRight;
    const bool top = mode == Top || mode == TopLeft || mode == TopRight;
    const bool bottom = mode == Bottom || mode == BottomLeft || mode == BottomRight;
    const double x = left ? 0 : right ? rest.width() : rest.width() / 2;
    const double y = top ? 0 : bottom ? rest.height() : rest.height() / 2;
    return QRectF(room.topLeft() + QPointF(x, y), picture);
}

ImageView::ImageView(const QRectF& frame, const Image& image) : View(frame), image_(image)
{
    setUserInteractionEnabled(false);
}

void ImageView::setImage(const Image& image)
{
    if (image_ == image)
        return;
    image_ = image;
    setNeedsDisplay();
}

void ImageView::setContentMode(ContentMode mode)
{
    mode_ = mode;
    setNeedsDisplay();
}

void ImageView::setDarkened(bool darkened)
{
    if (darkened_ == darkened)
        return;
    darkened_ = darkened;
    setNeedsDisplay();
}

void ImageView::paint(QPainter& painter)
{
    if (image_.isNull())
        return;
    const auto place = placeOf(image_.size(), shownBounds(), mode_);
    (darkened_ ? image_.darkened() : image_).draw(painter, place);
}

}  // namespace ui
