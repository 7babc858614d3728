#include "model/codes.h"

#include <QStringDecoder>

#include <utility>

namespace model {

QString KRBase64::decodeBase64Data(const QByteArray& base64)
{
    const auto bytes = QByteArray::fromBase64Encoding(base64, QByteArray::AbortOnBase64DecodingErrors);
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(*bytes);
    return !bytes || base64.size() % 4 != 0 || utf8.hasError() ? QString() : text;
}

namespace KRBinary2Int {

quint64 hexStr2Int(const QString& hex)
{
    quint64 value = 0;
    for (const QChar c : hex) {
        const char digit = c.toLatin1();
        const int number = digit >= '0' && digit <= '9'   ? digit - '0'
                           : digit >= 'A' && digit <= 'F' ? digit - 'A' + 10
                           : digit >= 'a' && digit <= 'f' ? digit - 'a' + 10
                                                          : 0;
        value = value * 16 + number;
    }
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
