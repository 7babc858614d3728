#include "model/field.h"

#include "platform/json.h"

#include <algorithm>

namespace model {
namespace {

using platform::integerOf;
using platform::numberOf;

// A named range: "<" up to min, ">" from max on, "[]" from min to max, "=" max.
bool holds(const QJsonValue& range, qint64 value)
{
    const QString method = range["method"].toString();
    const qint64 min = integerOf(range["min"]);
    const qint64 max = integerOf(range["max"]);
    return (method == "<" && value <= min) || (method == ">" && value >= max) ||
           (method == "[]" && value >= min && value <= max) || (method == "=" && value == max);
}

// The number that stands for all of a range.
int valueFor(const QJsonValue& range)
{
    const QString method = range["method"].toString();
    if (method == "<")
        return int(integerOf(range["min"]));
    if (method == "[]")
        return int((integerOf(range["max"]) + integerOf(range["min"])) / 2);
    return method == ">" || method == "=" ? int(integerOf(range["max"])) : 0;
}

QStringList levelsOf(KRField::Kind kind, const QJsonObject& customInfo)
{
    if (kind == KRField::Kind::BoolFactor)
        return {customInfo["true"].toString(), customInfo["false"].toString()};
    QStringList keys = customInfo.keys();
    if (kind == KRField::Kind::ValueFactor) {
        std::ranges::stable_sort(keys, {}, [&](const QString& level) {
            const auto range = customInfo[level];
            return numberOf(range[range["method"] == "<" ? "min" : "max"]);
        });
        return keys;
    }
    std::ranges::stable_sort(keys, {}, [](const QString& real) { return numberOf(real); });
    for (auto& real : keys)
        real = customInfo[real].toString();
    return keys;
}

}  // namespace

KRField::KRField(Kind kind, const QString& key, const QJsonObject& description, const QJsonObject& customInfo)
    : desc(key), kind_(kind), key_(key), type_(description["type"].toString()), customInfo_(customInfo)
{
    min = numberOf(description["min"]);
    max = numberOf(description["max"]);
    step = numberOf(description["step"]);
    unit = description["unit"].toString();
    if (!isFactor())
        return;
    if (!customInfo.isEmpty()) {
        levels_ = levelsOf(kind, customInfo);
    } else {
        const auto levels = platform::arrayOf(description["level"]);
        for (const auto& level : levels)
            levels_ += platform::textOf(level);
    }
}

QJsonValue KRField::realFromLevel(const QString& level) const
{
    if (kind_ == Kind::BoolFactor)
        return boolFromLevel(level);
    if (kind_ == Kind::ValueFactor)
        return valueFromLevel(level);
    if (customInfo_.isEmpty())
        return level;
    const auto found = std::find(customInfo_.begin(), customInfo_.end(), QJsonValue(level));
    return found != customInfo_.end() ? QJsonValue(found.key()) : QJsonValue(QJsonValue::Undefined);
}

QString KRField::levelFromReal(const QJsonValue& real) const
{
    if (kind_ == Kind::BoolFactor)
        return levelFromBool(platform::boolOf(real));
    if (kind_ == Kind::ValueFactor)
        return levelFromValue(integerOf(real));
    const QString text = platform::textOf(real);
    return customInfo_.isEmpty() ? text : customInfo_[text].toString();
}

int KRField::valueFromLevel(const QString& level) const
{
    return valueFor(customInfo_[level]);
}

QString KRField::levelFromValue(qint64 number) const
{
    const auto found =
        std::ranges::find_if(levels_, [&](const QString& name) { return holds(customInfo_[name], number); });
    return found != levels_.end() ? *found : QString();
}

QString KRField::cmd() const
{
    const auto sent = [this]() -> QJsonValue {
        switch (kind_) {
            case Kind::KRValueField:
                return value;
            case Kind::KRStringField:
                return string;
            case Kind::KRTriggerField:
                return QString();
            case Kind::BoolTrigger:
                return platform::boolOf(customInfo_["value"]);
            case Kind::ValueTrigger:
                return numberOf(customInfo_["value"]);
            case Kind::KRBoolField:
            case Kind::KRFileField:
                return QJsonValue::Undefined;
            default:
                return realFromLevel(level);
        }
    }();
    return sent.isUndefined() ? QString() : QString::fromUtf8(platform::writeJson(QJsonObject{{key_, sent}}));
}

}  // namespace model
