#pragma once

#include <QColor>
#include <QRandomGenerator>
#include <QStringList>

#include <cstdlib>

namespace ui {

// Red, green and blue from 0 to 255, alpha from 0 to 1.
inline QColor colorWithR(int red, int green, int blue, double alpha = 1)
{
    QColor color(red, green, blue);
    color.setAlphaF(float(alpha));
    return color;
}

// A colour as designers write it: rgb(0x00AAEE).
inline QColor rgb(unsigned hex, double alpha = 1)
{
    return colorWithR((hex >> 16) & 0xFF, (hex >> 8) & 0xFF, hex & 0xFF, alpha);
}

// The hexadecimal number at the beginning of a text; 0 when there is none.
inline quint64 integerValueFromHex(const QString& text)
{
    return std::strtoul(text.toUtf8().constData(), nullptr, 16) & 0xFFFFFFFF;
}

// Six or three hexadecimal digits, without a mark before them; an invalid colour for another length. A part
// that is no number counts as 0.
inline QColor colorWithHexString(const QString& digits, double alpha = 1)
{
    if (digits.size() != 6 && digits.size() != 3)
        return {};
    const auto length = digits.size() / 3;
    const auto part = [&](int index) {
        const auto value = int(integerValueFromHex(digits.mid(index * length, length)) & 0xFF);
        return length == 1 ? value * 17 : value;
    };
    return colorWithR(part(0), part(1), part(2), alpha);
}

// The colour of any one of the texts.
inline QColor randomColor(const QStringList& texts)
{
    return texts.isEmpty()
               ? QColor()
               : colorWithHexString(texts[QRandomGenerator::global()->bounded(int(texts.size()))]);
}

}  // namespace ui
