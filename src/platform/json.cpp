#include "platform/json.h"

#include <QJsonDocument>

#include <charconv>
#include <limits>

namespace platform {
namespace {

// The number a text begins with, whatever follows it.
template <typename Number>
Number leadingNumber(const QString& text)
{
    const QByteArray bytes = text.trimmed().toLatin1();
    const char* first = bytes.constData();
    const char* const last = first + bytes.size();
    if (first != last && *first == '+')
        ++first;
    const char* digit = first != last && *first == '-' ? first + 1 : first;
    if (digit == last || !(std::isdigit(static_cast<unsigned char>(*digit)) || *digit == '.'))
        return 0;  // from_chars would take "inf" and "nan"
    Number number = 0;
    if (std::from_chars(first, last, number).ec == std::errc::result_out_of_range) {
        return *first == '-' ? std::numeric_limits<Number>::lowest() : std::numeric_limits<Number>::max();
    }
    return number;
}

bool holdsStructure(const QByteArray& text)
{
    qsizetype i = 0;
    while (i < text.size() && std::isspace(static_cast<unsigned char>(text[i])))
        ++i;
    return i < text.size() && (text[i] == '{' || text[i] == '[');
}

}  // namespace

QJsonValue parseJson(const QByteArray& given, JsonFault* fault)
{
    const QByteArray text = given.startsWith("\xef\xbb\xbf") ? given.mid(3) : given;  // one byte order mark
    const bool bare = !holdsStructure(text);
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson(bare ? '[' + text + ']' : text, &error);
    const auto complain = [&](qsizetype offset, const QString& what) {
        if (fault)
            *fault = {int(text.left(offset).count('\n')) + 1, what};
        return QJsonValue(QJsonValue::Undefined);
    };
    if (error.error != QJsonParseError::NoError)
        return complain(error.offset - (bare ? 1 : 0), error.errorString());
    if (bare && document.array().size() != 1)
        return complain(text.size(), QStringLiteral("not one value"));
    if (fault)
        *fault = {};
    if (bare)
        return document.array().first();
    return document.isArray() ? QJsonValue(document.array()) : QJsonValue(document.object());
}

QByteArray writeJson(const QJsonValue& value)
{
    if (value.isUndefined())
        return {};
    if (value.isObject())
        return QJsonDocument(value.toObject()).toJson(QJsonDocument::Compact);
    if (value.isArray())
        return QJsonDocument(value.toArray()).toJson(QJsonDocument::Compact);
    return QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact).chopped(1).mid(1);
}

qint64 integerOf(const QJsonValue& value)
{
    if (value.isBool())
        return value.toBool();
    if (value.isString())
        return leadingNumber<qint64>(value.toString());
    const double number = value.toDouble();
    if (number >= 9223372036854775807.0)
        return std::numeric_limits<qint64>::max();
    if (number <= -9223372036854775808.0)
        return std::numeric_limits<qint64>::min();
    return value.toInteger(std::isnan(number) ? 0 : qint64(number));
}

double numberOf(const QJsonValue& value)
{
    if (value.isBool())
        return value.toBool();
    return value.isString() ? leadingNumber<double>(value.toString()) : value.toDouble();
}

bool boolOf(const QJsonValue& value)
{
    if (value.isString()) {
        const QString text = value.toString().trimmed();
        return (!text.isEmpty() && QStringLiteral("YyTt").contains(text[0])) ||
               leadingNumber<qint64>(text) != 0;
    }
    return value.isBool() ? value.toBool() : value.toDouble() != 0;
}

QString textOf(const QJsonValue& value)
{
    switch (value.type()) {
        case QJsonValue::String:
            return value.toString();
        case QJsonValue::Null:
        case QJsonValue::Undefined:
            return {};
        case QJsonValue::Double:
            if (const double number = value.toDouble(); number != std::floor(number))
                return QString::number(number, 'g', 15);  // 29.7 for a sum that came as 29.700000000000003
            [[fallthrough]];
        default:
            return QString::fromUtf8(writeJson(value));
    }
}

QJsonObject objectOf(const QJsonValue& value)
{
    return (value.isString() ? parseJson(value.toString()) : value).toObject();
}

QJsonArray arrayOf(const QJsonValue& value)
{
    return (value.isString() ? parseJson(value.toString()) : value).toArray();
}

QJsonObject joined(QJsonObject all, const QJsonObject& more)
{
    for (auto member = more.begin(); member != more.end(); ++member)
        all[member.key()] = member.value();
    return all;
}

QJsonValue valueAt(QJsonValue value, const QStringList& keys)
{
    for (const auto& key : keys) {
        bool isPosition = false;
        const auto position = key.toInt(&isPosition);
        if (!value.isArray())
            value = value.toObject().value(key);
        else
            value = isPosition ? value.toArray().at(position) : QJsonValue(QJsonValue::Undefined);
    }
    return value;
}

void setValueAt(QJsonObject& object, const QStringList& keys, const QJsonValue& value)
{
    if (keys.isEmpty())
        return;
    if (keys.size() == 1) {
        object.insert(keys.first(), value);  // an undefined value removes the member
        return;
    }
    auto inner = object.value(keys.first()).toObject();
    setValueAt(inner, keys.mid(1), value);
    object.insert(keys.first(), inner);
}

}  // namespace platform
