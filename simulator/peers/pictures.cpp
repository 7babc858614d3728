#include "simulator/peers/pictures.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>

namespace simulator {

QByteArray pictureNamed(const QString& name)
{
    const auto number = int(qChecksum(name.toUtf8()));
    QImage image(320, 240, QImage::Format_RGB32);
    image.fill(QColor::fromHsv(number % 360, 90, 230));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor::fromHsv((number + 40) % 360, 160, 200));
    painter.drawEllipse(QPoint(60 + number % 200, 120), 70, 70);
    painter.end();
    QBuffer jpeg;
    jpeg.open(QBuffer::WriteOnly);
    image.save(&jpeg, "JPEG");
    return jpeg.data();
}

}  // namespace simulator
