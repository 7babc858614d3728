#pragma once

#include <QFont>
#include <QSizeF>
#include <QString>

namespace ui {

// The system font, the same on every machine. Sizes are points of the canvas.
QFont font(double size);
QFont boldFont(double size);

// From one line to the next.
double lineHeight(const QFont& font);
// The room a text takes, wrapped to a width when one is given.
QSizeF textSize(const QString& text, const QFont& font, double width = 0);

}  // namespace ui
