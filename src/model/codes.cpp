#include "model/codes.h"

#include <utility>

namespace model {

QString KRBase64::decodeBase64Data(const QByteArray& base64)
{
    const auto bytes = QByteArray::fromBase64Encoding(base64, QByteArray::AbortOnBase64DecodingErrors);
    return bytes && base64.size() % 4 == 0 && bytes.decoded.isValidUtf8() ? QString::fromUtf8(*bytes)
                                                                          : QString();
}

namespace KRBinary2Int {

int ascii2Int(QChar digit)
{
    const char c = digit.toLatin1();
    return c >= '0' && c <= '9'   ? c - '0'
           : c >= 'A' && c <= 'F' ? c - 'A' + 10
           : c >= 'a' && c <= 'f' ? c - 'a' + 10
                                  : 0;
}

quint64 factorialWith(qsizetype power)
{
    return power >= 0 && power < 16 ? quint64(1) << (4 * power) : 0;
}

quint64 hexStr2Int(const QString& hex)
{
    quint64 value = 0;
    for (qsizetype i = 0; i < hex.size(); ++i)
        value += quint64(ascii2Int(hex[i])) * factorialWith(hex.size() - 1 - i);
    return value;
}

QByteArray hexStr2Data16(const QString& hex)
{
    QByteArray data;
    for (qsizetype i = 0; i < hex.size(); i += 4) {
        const auto group = hexStr2Int(hex.mid(i, 4));
        data += char(group & 0xff);
        data += char(group >> 8);
    }
    return data;
}

QByteArray transferData16SwitchBig(QByteArray data)
{
    if (data.size() % 2 != 0)
        data += '\0';
    return transferData16SwitchBigWithoutFill(data);
}

QByteArray transferData16SwitchBigWithoutFill(QByteArray data)
{
    for (qsizetype i = 0; i + 1 < data.size(); i += 2)
        std::swap(data.data()[i], data.data()[i + 1]);
    return data;
}

QString addSeperator(QString hex)
{
    for (qsizetype i = 4; i < hex.size(); i += 5) {
        if (hex[i] != ' ')
            hex.insert(i, ' ');
    }
    return hex;
}

}  // namespace KRBinary2Int
}  // namespace model
