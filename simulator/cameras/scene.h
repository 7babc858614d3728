#pragma once

#include <QDateTime>
#include <QImage>

namespace simulator {

// How a camera looks at its room.
struct Gaze {
    QPointF direction;  // -1 to 1: from left to right, from the ceiling to the floor
    int flip = 0;       // 1 mirrors left and right, 2 up and down
    int hue = 40;       // of the wall
};

// A room with a door on the left, a window on the right and a ball that rolls to and fro. The time stands in
// the upper left corner, however the picture is mirrored.
QImage drawScene(QSize size, const Gaze& gaze, const QDateTime& time);
QByteArray asJpeg(const QImage& picture);

}  // namespace simulator
