#include "model/text.h"

#include "platform/json.h"

#include <QRegularExpression>
#include <QUrl>

#include <algorithm>

namespace model {
namespace {

int width(QChar c)
{
    return c >= u'\u4E00' && c <= u'\u9FFF' ? 2 : 1;
}

bool isDigit(QChar c)
{
    return c >= '0' && c <= '9';
}

}  // namespace

QString urlEncode(const QString& text)
{
    return QString::fromLatin1(QUrl::toPercentEncoding(text));
}

QString urlDecode(const QString& text)
{
    const auto decoded = QByteArray::fromPercentEncoding(text.toUtf8());
    return decoded.isValidUtf8() ? QString::fromUtf8(decoded) : QString();
}

QString addQueryStringToUrl(QString url, const QJsonObject& params)
{
    for (auto i = params.begin(); i != params.end(); ++i) {
        url += url.contains('?') ? '&' : '?';
        url += urlEncode(i.key()) + '=' + urlEncode(platform::textOf(i.value()));
    }
    return url;
}

qint64 bytes(const QString& text)
{
    qint64 sum = 0;
    for (const QChar c : text)
        sum += width(c);
    return sum;
}

QString substringNum(const QString& text, qint64 limit)
{
    qsizetype length = 0;
    while (length < text.size() && (limit -= width(text[length])) >= 0)
        ++length;
    // A surrogate pair (an emoji, say) is not cut in two.
    if (length > 0 && length < text.size() && text[length - 1].isHighSurrogate())
        --length;
    return text.left(length);
}

bool containsChinese(const QString& text)
{
    return std::ranges::any_of(text, [](QChar c) { return c > u'\u4E00' && c < u'\u9FFF'; });
}

bool isBlank(const QString& text)
{
    const QString rest = QString(text).remove(' ').remove('_');
    return rest.isEmpty() || rest == "(null)";
}

bool isNumber(const QString& text)
{
    return std::ranges::all_of(text, isDigit);
}

bool isPhoneNumber(const QString& text)
{
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern("1[3|458][0-9][0-9]{4,8}|[0-9]{3,4}-?[0-9]{7,8}"));
    return pattern.match(text).hasMatch();
}

QString dialerDigitalString(const QString& text)
{
    constexpr QLatin1String keys("22233344455566677778889999");
    QString digits;
    for (const QChar c : text.toUpper()) {
        if (isDigit(c))
            digits += c;
        else if (c >= 'A' && c <= 'Z')
            digits += keys[c.unicode() - 'A'];
    }
    return digits;
}

}  // namespace model
