#include "simulator/cameras/scene.h"

#include <QBuffer>

#include <numbers>

namespace simulator {

namespace {

// The room is 960 by 360 around the origin; the camera sees a part of it.
constexpr QSizeF seen(320, 180);
constexpr QSizeF reach(320, 90);

struct Thing {
    QRectF place;
    QRgb color;
    qreal rounding = 0;
};

constexpr Thing things[] = {
    {{-480, -180, 960, 50}, 0xf4f4f0},  // the ceiling and its lamp
    {{-2, -130, 4, 20}, 0x555555},       {{-24, -112, 48, 16}, 0xffd866, 8},
    {{-480, 50, 960, 130}, 0xb88a5c},                                       // the floor and a carpet
    {{-110, 95, 220, 55}, 0x9c4a48, 20}, {{-145, -60, 56, 110}, 0x6b4226},  // the door
    {{-100, -6, 6, 6}, 0xffd866, 3},     {{70, -62, 78, 66}, 0xffffff},     // the window
    {{74, -58, 33, 58}, 0x7cc4f4},       {{111, -58, 33, 58}, 0x7cc4f4},
    {{-52, -2, 104, 44}, 0x3f6f8f, 8},                                      // the sofa
    {{-60, 24, 120, 32}, 0x4f86aa, 8},   {{-22, -52, 44, 32}, 0x444444},    // a picture
    {{-19, -49, 38, 26}, 0x8fcf8a},      {{-300, -70, 90, 122}, 0x8a5a34},  // a shelf with books
    {{-294, -62, 60, 30}, 0xd95f4b},     {{-276, -22, 60, 30}, 0xf2c14e},
    {{-294, 16, 44, 30}, 0x4f86aa},      {{-430, -10, 70, 64}, 0xe8e8e8, 4},  // a cupboard
    {{210, -34, 52, 64}, 0x3f9b52, 26},                                       // a plant
    {{222, 26, 28, 30}, 0xc46a3a, 4},    {{320, -50, 110, 64}, 0x222222, 3},  // the television
    {{310, 22, 130, 32}, 0x8a5a34},
};

// In seven segments: a program without a screen has no fonts.
void drawTime(QPainter& painter, const QString& text)
{
    constexpr int digits[] = {0x3F, 0x06, 0x5B, 0x4F, 0x66, 0x6D, 0x7D, 0x07, 0x7F, 0x6F};
    constexpr QRectF segments[] = {{0, 0, 5, 1}, {4, 0, 1, 5}, {4, 4, 1, 5}, {0, 8, 5, 1}, {0, 4, 1, 5},
                                   {0, 0, 1, 5}, {0, 4, 5, 1}, {2, 2, 1, 1}, {2, 6, 1, 1}};
    painter.fillRect(QRectF(4, 4, qreal(text.size()) * 7 + 4, 15), QColor(0, 0, 0, 150));
    qreal x = 7;
    for (const QChar character : text) {
        const int lit = character.isDigit() ? digits[character.digitValue()]
                        : character == '-'  ? 0x40
                        : character == ':'  ? 0x180
                                            : 0;
        for (size_t i = 0; i < std::size(segments); ++i)
            if (lit >> i & 1)
                painter.fillRect(segments[i].translated(x, 7), Qt::white);
        x += 7;
    }
}

}  // namespace

QImage drawScene(QSize size, const Gaze& gaze, const QDateTime& time)
{
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(QColor::fromHsv(gaze.hue, 45, 228));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.scale(size.width() / seen.width(), size.height() / seen.height());

    painter.save();
    painter.translate(seen.width() / 2, seen.height() / 2);
    painter.scale(gaze.flip & 1 ? -1 : 1, gaze.flip & 2 ? -1 : 1);
    painter.translate(-gaze.direction.x() * reach.width(), -gaze.direction.y() * reach.height());
    for (const auto& thing : things) {
        painter.setBrush(QColor(thing.color));
        painter.drawRoundedRect(thing.place, thing.rounding, thing.rounding);
    }
    const double turn = double(time.toMSecsSinceEpoch() % 6000) / 6000 * 2 * std::numbers::pi;
    painter.setBrush(QColor(0xe53935));
    painter.drawEllipse(QPointF(120 * std::sin(turn), 72), 9, 9);
    painter.restore();

    drawTime(painter, time.toString("yyyy-MM-dd HH:mm:ss"));
    return picture;
}

QByteArray asJpeg(const QImage& picture)
{
    QBuffer jpeg;
    jpeg.open(QBuffer::WriteOnly);
    picture.save(&jpeg, "JPEG");
    return jpeg.data();
}

}  // namespace simulator
