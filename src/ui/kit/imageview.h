#pragma once

#include "ui/kit/image.h"
#include "ui/kit/view.h"

namespace ui {

// How a picture lies in its place: stretched to it, whole inside, filling it, or as large as it is.
enum class ContentMode {
    Stretch,
    Fit,
    Fill,
    Center,
    Top,
    Bottom,
    Left,
    Right,
    TopLeft,
    TopRight,
    BottomLeft,
    BottomRight
};

QRectF placeOf(QSizeF picture, const QRectF& room, ContentMode mode);

// Shows a picture. It takes no touches.
class ImageView : public View {
public:
    explicit ImageView(const QRectF& frame = {}, const Image& image = {});
    explicit ImageView(const Image& image) : ImageView(QRectF(QPointF(), image.size()), image) {}

    const Image& image() const { return image_; }
    void setImage(const Image& image);
    ContentMode contentMode() const { return mode_; }
    void setContentMode(ContentMode mode);
    // Shows the picture darker, as while a finger is on it.
    void setDarkened(bool darkened);

    QSizeF sizeThatFits(QSizeF) const override { return image_.size(); }
    void paint(QPainter& painter) override;

private:
    Image image_;
    ContentMode mode_ = ContentMode::Stretch;
    bool darkened_ = false;
};

}  // namespace ui
