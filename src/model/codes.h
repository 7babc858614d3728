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
inline QString byteTo2Str(char byte)
{
    return data2Str(QByteArray(1, byte));
}
int ascii2Int(QChar digit);              // a character that is no hexadecimal digit counts as 0
quint64 factorialWith(qsizetype power);  // 16 to that power, modulo 2^64
quint64 hexStr2Int(const QString& hex);  // only the last 16 digits count
// Each group as 16 bits, the low byte first.
QByteArray hexStr2Data16(const QString& hex);
// Swap the two bytes of each pair. An odd last byte is paired with a zero, or without fill left as it is.
QByteArray transferData16SwitchBig(QByteArray data);
QByteArray transferData16SwitchBigWithoutFill(QByteArray data);
QString addSeperator(QString hex);  // "1234 5678"
inline QString trimString(QString hex)
{
    return hex.remove(' ');
}
}  // namespace KRBinary2Int

}  // namespace model
