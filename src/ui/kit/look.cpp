#include "ui/kit/look.h"

#include <QHash>
#include <QRadialGradient>

namespace ui::look {

QColor named(const QString& name)
{
    static const QHash<QString, QColor> palette = {
        {"blue", blue},         {"deepBlue", deepBlue}, {"paleBlue", paleBlue}, {"text", text},
        {"softText", softText}, {"gray", gray},         {"pale", pale},         {"track", track},
        {"line", line},         {"pressed", pressed},   {"ground", ground},     {"barGround", barGround},
        {"white", white},       {"veil", veil},         {"green", green},       {"yellow", yellow},
        {"orange", orange},     {"red", red},           {"violet", violet},     {"wood", wood},
        {"dimming", dimming},   {"notice", notice}};
    return palette.value(name);
}

void drawKnob(QPainter& painter, const QRectF& circle)
{
    const double radius = circle.width() / 2;
    const QPointF shade = circle.center() + QPointF(0, radius * 0.12);
    const double reach = radius * 1.25;
    QRadialGradient shadow(shade, reach);
    shadow.setColorAt(0.7, QColor(0, 0, 0, 56));
    shadow.setColorAt(1, Qt::transparent);
    painter.setPen(Qt::NoPen);
    painter.setBrush(shadow);
    painter.drawEllipse(shade, reach, reach);
    painter.setBrush(Qt::white);
    painter.drawEllipse(circle);
}

}  // namespace ui::look
