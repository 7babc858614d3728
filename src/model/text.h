#pragma once

#include <QJsonObject>
#include <QString>

// Texts: addresses, ids, lengths and kinds. Characters are UTF-16 units.
namespace model {

// Everything but letters, digits and "-._~" is escaped.
QString urlEncode(const QString& text);
QString urlDecode(const QString& text);  // nothing when the escapes aren't UTF-8
// Appends "?key=value&key=value", or goes on where the address has a "?".
QString addQueryStringToUrl(QString url, const QJsonObject& params);

// Ids of hubs and end points mean the same in any letter case; a missing one means nothing.
inline bool isSameId(const QString& id, const QString& other)
{
    return !id.isEmpty() && id.compare(other, Qt::CaseInsensitive) == 0;
}

// The width of a text: Chinese characters count twice. Names may be 14 wide.
qint64 bytes(const QString& text);
// The longest beginning of the text that is no wider than the limit.
QString substringNum(const QString& text, qint64 limit);

bool containsChinese(const QString& text);
inline bool hasSubString(const QString& text, const QString& part)
{
    return !part.isEmpty() && text.contains(part);
}
bool isBlank(const QString& text);   // nothing but blanks and "_", or "(null)"
bool isNumber(const QString& text);  // digits only, or empty
// Knows only the older number ranges: do not use it to check what a user types.
bool isPhoneNumber(const QString& text);
// The keys that dial a text: "12-ab" is 1222.
QString dialerDigitalString(const QString& text);

}  // namespace model
