#pragma once

#include <QByteArray>
#include <QString>

// Bytes as texts, and infrared codes in groups of four hexadecimal digits.
namespace model {

namespace KRBase64 {
inline QString encodeBase64Data(const QByteArray& data)
{
    return QString::fromLatin1(data.toBase64());
}
inline QString encodeBase64String(const QString& text)
{
    return encodeBase64Data(text.toUtf8());
}
QString decodeBase64Data(const QByteArray& base64);  // nothing when it isn't Base64 with padding, or no UTF-8
inline QString decodeBase64String(const QString& base64)
{
    return decodeBase64Data(base64.toUtf8());
}
}  // namespace KRBase64

namespace KRBinary2Int {
inline QString data2Str(const QByteArray& data)
{
    return QString::fromLatin1(data.toHex());
}
int ascii2Int(QChar digit);              // what is no digit counts as 0
quint64 hexStr2Int(const QString& hex);  // of more than 16 digits the last ones
// Each group as 16 bits, the low byte first.
QByteArray hexStr2Data16(const QString& hex);
// The bytes of each pair change places; a last one alone gets a zero to change with, or stays.
QByteArray transferData16SwitchBig(QByteArray data);
QByteArray transferData16SwitchBigWithoutFill(QByteArray data);
QString addSeperator(QString hex);  // "1234 5678"
inline QString trimString(QString hex)
{
    return hex.remove(' ');
}
}  // namespace KRBinary2Int

}  // namespace model
