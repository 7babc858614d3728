#pragma once

#include "platform/json.h"

namespace model {

// What a device has measured, as people read it: with one decimal at most. Many devices reckon in 32 bits,
// and send 24.600000381469727.
inline QString readingText(const QJsonValue& value)
{
    bool isNumber = value.isDouble();
    const double number = value.isString() ? value.toString().toDouble(&isNumber) : value.toDouble();
    return platform::textOf(isNumber && std::isfinite(number) ? QJsonValue(std::round(number * 10) / 10)
                                                              : value);
}

}  // namespace model
