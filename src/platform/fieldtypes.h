#pragma once

#include "platform/fields.h"

#include <QMap>

#include <algorithm>
#include <limits>

// How a field of each type is written and read; fields.h includes this.
namespace platform {
namespace fieldtypes {

template <typename Type>
inline constexpr bool isMaybe = false;
template <typename Type>
inline constexpr bool isMaybe<std::optional<Type>> = true;
template <typename Type>
inline constexpr bool isMaybe<std::shared_ptr<Type>> = true;

template <typename Type>
inline constexpr bool isMap = false;
template <typename Type>
inline constexpr bool isMap<QMap<QString, Type>> = true;

template <typename Type>
inline constexpr bool isList = false;
template <typename Type>
inline constexpr bool isList<QList<Type>> = true;
template <typename Type>
inline constexpr bool isList<std::vector<Type>> = true;

template <typename Type>
inline constexpr bool isNumber = std::is_arithmetic_v<Type> || std::is_enum_v<Type>;

template <typename Type>
Type numberFrom(qint64 number)
{
    if constexpr (std::is_enum_v<Type>) {
        return Type(numberFrom<std::underlying_type_t<Type>>(number));
    } else if constexpr (std::is_same_v<Type, bool>) {
        return number != 0;
    } else if constexpr (sizeof(Type) < sizeof(qint64)) {
        using Limits = std::numeric_limits<Type>;
        return Type(std::clamp(number, qint64(Limits::min()), qint64(Limits::max())));
    } else {
        return Type(number);
    }
}

// An undefined value stands for none.
template <typename Type>
QJsonValue valueToJson(const Type& value)
{
    if constexpr (std::is_enum_v<Type>) {
        return qint64(value);
    } else if constexpr (std::is_integral_v<Type> && !std::is_same_v<Type, bool>) {
        return qint64(value);
    } else if constexpr (std::is_same_v<Type, QString>) {
        return value.isNull() ? QJsonValue(QJsonValue::Undefined) : QJsonValue(value);
    } else if constexpr (std::is_same_v<Type, QByteArray>) {
        return QString::fromLatin1(value.toBase64());
    } else if constexpr (isMaybe<Type>) {
        return value ? valueToJson(*value) : QJsonValue(QJsonValue::Undefined);
    } else if constexpr (isList<Type>) {
        QJsonArray array;
        for (const auto& item : value) {
            const auto json = valueToJson(item);
            array.append(json.isUndefined() ? QJsonValue() : json);
        }
        return array;
    } else if constexpr (isMap<Type>) {
        QJsonObject object;
        for (auto i = value.begin(); i != value.end(); ++i)
            object.insert(i.key(), valueToJson(i.value()));
        return object;
    } else if constexpr (IsRecord<Type>) {
        return platform::toJson(value);
    } else {
        return value;
    }
}

// The JSON is neither undefined nor null.
template <typename Type>
void valueFromJson(Type& value, const QJsonValue& json)
{
    const auto inner = [](auto& item, const QJsonValue& from) {
        if (!from.isUndefined() && !from.isNull())
            valueFromJson(item, from);
    };
    if constexpr (std::is_same_v<Type, bool>) {
        value = boolOf(json);
    } else if constexpr (std::is_floating_point_v<Type>) {
        value = Type(numberOf(json));
    } else if constexpr (isNumber<Type>) {
        value = numberFrom<Type>(integerOf(json));
    } else if constexpr (std::is_same_v<Type, QString>) {
        value = textOf(json);
        if (value.isNull())
            value = QLatin1String("");  // an empty text is a value
    } else if constexpr (std::is_same_v<Type, QByteArray>) {
        value = QByteArray::fromBase64(json.toString().toLatin1());
    } else if constexpr (std::is_same_v<Type, QJsonValue>) {
        value = json;
    } else if constexpr (std::is_same_v<Type, QJsonObject>) {
        value = objectOf(json);
    } else if constexpr (std::is_same_v<Type, QJsonArray>) {
        value = arrayOf(json);
    } else if constexpr (isMaybe<Type>) {
        if constexpr (std::is_same_v<Type, std::shared_ptr<typename std::pointer_traits<Type>::element_type>>)
            value = std::make_shared<typename Type::element_type>();
        else
            value.emplace();
        valueFromJson(*value, json);
    } else if constexpr (isList<Type>) {
        value.clear();
        const auto array = arrayOf(json);
        for (const auto& from : array) {
            typename Type::value_type item{};
            inner(item, from);
            value.push_back(std::move(item));
        }
    } else if constexpr (isMap<Type>) {
        value.clear();
        const auto object = objectOf(json);
        for (auto i = object.begin(); i != object.end(); ++i)
            inner(value[i.key()], i.value());
    } else {
        platform::updateFromJson(value, json);
    }
}

template <typename Type>
constexpr const char* columnType()
{
    if constexpr (std::is_floating_point_v<Type>)
        return "real";
    else if constexpr (std::is_same_v<Type, QByteArray>)
        return "blob";
    else if constexpr (isMap<Type> || std::is_same_v<Type, QJsonObject>)
        return "dictionary";
    else if constexpr (isList<Type> || std::is_same_v<Type, QJsonArray>)
        return "array";
    else if constexpr (IsRecord<Type>)
        return "stmodel";
    else if constexpr (std::is_enum_v<Type> ||
                       (std::is_integral_v<Type> && std::is_signed_v<Type> && sizeof(Type) <= 4))
        return "integer";
    else
        return "text";
}

template <typename Type>
void bindValue(const Type& value, Query& query, int position)
{
    if constexpr (std::is_enum_v<Type>) {
        query.bind(position, qint64(value));
    } else if constexpr (isNumber<Type> || std::is_same_v<Type, QString> ||
                         std::is_same_v<Type, QByteArray>) {
        query.bind(position, value);
    } else if constexpr (isMaybe<Type>) {
        if (value)
            bindValue(*value, query, position);
        else
            query.bind(position, QString());
    } else {
        query.bind(position, QString::fromUtf8(writeJson(valueToJson(value))));
    }
}

template <typename Type>
void readValue(Type& value, const Query& query, int column)
{
    if constexpr (std::is_floating_point_v<Type>) {
        value = Type(query.number(column));
    } else if constexpr (isNumber<Type>) {
        value = numberFrom<Type>(query.integer(column));
    } else if constexpr (std::is_same_v<Type, QString>) {
        value = query.text(column);
    } else if constexpr (std::is_same_v<Type, QByteArray>) {
        value = query.bytes(column);
    } else if constexpr (isMaybe<Type>) {
        value.reset();
        if (query.bytes(column).isEmpty())
            return;
        typename std::remove_cvref_t<decltype(*value)> inner{};
        readValue(inner, query, column);
        if constexpr (requires { value = std::move(inner); })
            value = std::move(inner);
        else
            value = std::make_shared<decltype(inner)>(std::move(inner));
    } else if (const auto json = parseJson(query.bytes(column)); !json.isUndefined() && !json.isNull()) {
        valueFromJson(value, json);
    }
}

}  // namespace fieldtypes

template <typename Value>
const FieldType& fieldType()
{
    using namespace fieldtypes;
    static_assert(isNumber<Value> || isMaybe<Value> || isList<Value> || isMap<Value> || IsRecord<Value> ||
                      std::is_same_v<Value, QString> || std::is_same_v<Value, QByteArray> ||
                      std::is_same_v<Value, QJsonValue> || std::is_same_v<Value, QJsonObject> ||
                      std::is_same_v<Value, QJsonArray>,
                  "A field can't have this type: see the list in platform/fields.h. A record needs "
                  "static platform::Fields<Itself> fields().");
    static constexpr FieldType type{
        columnType<Value>(),
        [](const void* value) { return valueToJson(*static_cast<const Value*>(value)); },
        [](void* value, const QJsonValue& json) { valueFromJson(*static_cast<Value*>(value), json); },
        [](void* value, const void* from) { *static_cast<Value*>(value) = *static_cast<const Value*>(from); },
        [](const void* value, Query& query, int position) {
            bindValue(*static_cast<const Value*>(value), query, position);
        },
        [](void* value, const Query& query, int column) {
            readValue(*static_cast<Value*>(value), query, column);
        },
    };
    return type;
}

}  // namespace platform
