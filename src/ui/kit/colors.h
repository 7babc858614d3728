#pragma once

#include <QColor>
#include <QString>

namespace ui {

// A colour as designers write it: rgb(0x00AAEE).
inline QColor rgb(unsigned hex, double alpha = 1)
{
    QColor color((hex >> 16) & 0xFF, (hex >> 8) & 0xFF, hex & 0xFF);
    color.setAlphaF(float(alpha));
    return color;
}

// Six or three hexadecimal digits; an invalid colour for anything else.
inline QColor colorFromHex(const QString& digits)
{
    const bool fits = (digits.size() == 6 || digits.size() == 3) && !digits.startsWith('#');
    return fits ? QColor('#' + digits) : QColor();
}

}  // namespace ui
