#pragma once

#include <QJsonArray>
#include <QJsonObject>
#include <QJsonValue>
#include <QStringList>

// JSON as servers and devices really send it: numbers as texts, texts that hold JSON, keys that are missing.
// What is missing or of another kind reads as nothing, 0 or false; QJsonValue's own [] is safe for any
// nesting.
namespace platform {

struct JsonFault {
    int line = 0;  // from 1; 0 for no fault
    QString text;
};

// Any top-level value, a bare text or number too; an undefined value when the text isn't JSON.
QJsonValue parseJson(const QByteArray& text, JsonFault* fault = nullptr);
inline QJsonValue parseJson(const QString& text, JsonFault* fault = nullptr)
{
    return parseJson(text.toUtf8(), fault);
}

// Compact, members in the order of their keys. An undefined value gives nothing.
QByteArray writeJson(const QJsonValue& value);

qint64 integerOf(const QJsonValue& value);  // true is 1, "12a" is 12, 3.9 is 3
double numberOf(const QJsonValue& value);   // true is 1, "1.5 kWh" is 1.5
bool boolOf(const QJsonValue& value);       // a number other than 0, a text like "YES", "true" or "1"
// Numbers in their shortest form, "true" and "false", others as JSON.
QString textOf(const QJsonValue& value);
QJsonObject objectOf(const QJsonValue& value);  // also from a text that holds one
QJsonArray arrayOf(const QJsonValue& value);    // also from a text that holds one

// All members of both; the second object's where both have one.
QJsonObject joined(QJsonObject all, const QJsonObject& more);

// A value some levels down, by keys and by positions in arrays, and setting one in objects;
// an undefined value removes the member.
QJsonValue valueAt(QJsonValue value, const QStringList& keys);
void setValueAt(QJsonObject& object, const QStringList& keys, const QJsonValue& value);

}  // namespace platform
