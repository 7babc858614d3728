// No page of the application uses this: its charts are of ui/kit/plot.h.
#pragma once

#include <QColor>
#include <QPolygonF>
#include <QString>

namespace ui {

// One line of a chart.
struct GDRole {
    QString name;
    QColor color;
    QPolygonF points;  // in the chart's coordinates
};

}  // namespace ui
