#include "ui/kit/videoview.h"

namespace ui {
namespace {

// BT.601 with luma from 16 to 235, in 64ths: small enough for the compiler to work on many pixels at once.
inline QRgb rgbOf(int y, int u, int v)
{
    const auto byte = [](int value) { return QRgb(std::clamp(value >> 6, 0, 255)); };
    const int luma = (y - 16) * 149 / 2 + 32;
    u -= 128;
    v -= 128;
    return 0xff000000 | byte(luma + 102 * v) << 16 | byte(luma - 25 * u - 52 * v) << 8 | byte(luma + 129 * u);
}

// Halved, each block of four pixels becomes one.
void convert(const YuvPicture& picture, bool halved, QImage& pixels)
{
    const qsizetype width = picture.width, columns = width / 2, rows = picture.height / 2;
    const auto* luma = reinterpret_cast<const uchar*>(picture.bytes.constData());
    const auto* chroma = luma + width * picture.height;
    for (int row = 0; row < pixels.height(); ++row) {
        const uchar* __restrict y = luma + (halved ? 2 * row : row) * width;
        const uchar* __restrict u = chroma + (halved ? row : row / 2) * columns;
        const uchar* __restrict v = u + columns * rows;
        auto* __restrict line = reinterpret_cast<QRgb*>(pixels.scanLine(row));
        if (halved) {
            for (qsizetype x = 0; x < columns; ++x) {
                const int sum = y[2 * x] + y[2 * x + 1] + y[width + 2 * x] + y[width + 2 * x + 1];
                line[x] = rgbOf((sum + 2) / 4, u[x], v[x]);
            }
        } else {
            for (qsizetype x = 0; x < columns; ++x) {
                line[2 * x] = rgbOf(y[2 * x], u[x], v[x]);
                line[2 * x + 1] = rgbOf(y[2 * x + 1], u[x], v[x]);
            }
        }
    }
}

}  // namespace

VideoView::VideoView(const QRectF& frame) : View(frame)
{
    setUserInteractionEnabled(false);
}

void VideoView::setPicture(YuvPicture picture)
{
    picture_ = std::move(picture);
    converted_ = false;
    setNeedsDisplay();
}

void VideoView::setContentMode(ContentMode mode)
{
    mode_ = mode;
    setNeedsDisplay();
}

void VideoView::paint(QPainter& painter)
{
    if (!picture_.isWhole())
        return;
    const double scale = std::sqrt(std::abs(painter.deviceTransform().determinant()));
    const QRectF place = placeOf(QSizeF(picture_.width, picture_.height), bounds(), mode_);
    const bool halved =
        2 * place.width() * scale <= picture_.width && 2 * place.height() * scale <= picture_.height;
    const QSize size = QSize(picture_.width, picture_.height) / (halved ? 2 : 1);
    if (pixels_.size() != size) {
        pixels_ = QImage(size, QImage::Format_RGB32);
        converted_ = false;
    }
    if (!std::exchange(converted_, true))
        convert(picture_, halved, pixels_);
    painter.drawImage(place, pixels_);
}

}  // namespace ui
