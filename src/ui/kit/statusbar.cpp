#include "ui/kit/statusbar.h"

#include "ui/kit/font.h"

namespace ui {
namespace {

void drawReception(QPainter& painter, double x)
{
    for (int bar = 0; bar < 4; ++bar) {
        const double height = 3 + 2 * bar;
        painter.drawRoundedRect(QRectF(x + bar * 4, 14.5 - height, 2.6, height), 0.7, 0.7);
    }
}

void drawWifi(QPainter& painter, QPointF foot)
{
    for (const double reach : {9.5, 6.3, 3.1}) {
        // Each ring is a slice whose inner part the next gap leaves out.
        QPainterPath slice;
        slice.moveTo(foot);
        slice.arcTo(QRectF(foot.x() - reach, foot.y() - reach, 2 * reach, 2 * reach), 45, 90);
        slice.closeSubpath();
        QPainterPath hole;
        if (reach > 4)
            hole.addEllipse(foot, reach - 1.9, reach - 1.9);
        painter.drawPath(slice - hole);
    }
}

void drawBattery(QPainter& painter, const QRectF& place)
{
    const QColor color = painter.brush().color();
    painter.drawRoundedRect(place.adjusted(2, 2, -5, -2), 1, 1);  // the charge
    painter.drawRoundedRect(QRectF(place.right() + 1, place.center().y() - 1.8, 1.4, 3.6), 0.6, 0.6);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(color, 0.9));
    painter.drawRoundedRect(place.adjusted(0.4, 0.4, -0.4, -0.4), 2.2, 2.2);
}

}  // namespace

void drawStatusBar(QPainter& painter, Window::StatusBar style, double width, QTime time, bool connected)
{
    if (style == Window::StatusBar::Hidden)
        return;
    const QColor color = style == Window::StatusBar::Light ? Qt::white : QColor(0x22, 0x22, 0x22);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(color);
    painter.setFont(font(12));  // a bold one would make the first picture wait for a second face
    painter.drawText(QRectF(0, 0, width, 20), Qt::AlignCenter, time.toString(QStringLiteral("HH:mm")));
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    drawReception(painter, 8);
    if (connected)
        drawWifi(painter, QPointF(36, 14.5));
    drawBattery(painter, QRectF(width - 32, 5, 21, 10));
    painter.restore();
}

}  // namespace ui
