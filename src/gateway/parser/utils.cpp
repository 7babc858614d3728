#include "gateway/parser/utils.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/settings.h"

#include <QJsonArray>

#include <array>

namespace parser {
namespace {

constexpr int bits = 8;

// For each stored byte the plain one; nothing when the setting isn't an order of eight bits.
std::optional<std::array<char, 256>> plainBytes()
{
    const auto order = platform::setting(QStringLiteral("ir.bitOrder")).toArray();
    std::array<char, 256> plain{};
    int seen = 0;
    for (int stored = 0; stored < order.size(); ++stored) {
        const int bit = order[stored].toInt(-1);
        if (bit < 0 || bit >= bits)
            return {};
        seen |= 1 << bit;
        for (std::size_t byte = 0; byte < plain.size(); ++byte)
            plain[byte] = char(plain[byte] | (int(byte) >> stored & 1) << bit);
    }
    if (order.size() != bits || seen != 0xff)
        return {};
    return plain;
}

bool isPartOfName(char c)
{
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_';
}

}  // namespace

void log_error(int code, std::source_location where)
{
    const QString path = QString::fromUtf8(where.file_name());
    LOG(QStringLiteral("+++PARSER ERROR ---%1, %2, the error is %3")
            .arg(path.section('/', -1))
            .arg(where.line())
            .arg(code));
}

std::optional<QByteArray> parser_utils_read_bytes(const QString& folder, const QByteArray& name)
{
    const auto path = platform::insideFolder(folder, QString::fromUtf8(name));
    auto content = path.isEmpty() ? std::nullopt : platform::readFile(path);
    if (!content) {
        log_error(unreadable);
        return {};
    }
    return parser_utils_unscramble(std::move(*content));
}

std::optional<QByteArray> parser_utils_unscramble(QByteArray stored)
{
    const auto plain = plainBytes();
    if (!plain) {
        LOG(QStringLiteral("the setting ir.bitOrder must name the bits 0 to 7 in some order"));
        return {};
    }
    for (char& byte : stored)
        byte = (*plain)[quint8(byte)];
    return stored;
}

QByteArrayList parser_utils_split(const QByteArray& text, const QByteArray& separator)
{
    QByteArrayList pieces;
    for (qsizetype start = 0; start < text.size();) {
        const auto found = text.indexOf(separator, start);
        const auto end = found < 0 ? text.size() : found;
        pieces += text.mid(start, end - start);
        start = end + separator.size();
    }
    return pieces;
}

keyed::keyed(const QByteArray& line)
{
    const auto colon = line.indexOf(':');
    key = colon < 0 ? line : line.left(colon);
    rest = colon < 0 ? QByteArray() : line.mid(colon + 1);
}

std::optional<QByteArray> parser_utils_item(const QByteArray& items, const QByteArray& name)
{
    const auto isWhole = [&](qsizetype at) {
        const auto end = at + name.size();
        const bool begins = at == 0 || items[at - 1] == ';' || items[at - 1] == '\n';
        return begins && end < items.size() && !isPartOfName(items[end]);
    };
    const auto first = items.indexOf(name);
    if (first < 0)
        return {};
    auto at = first;
    while (at >= 0 && !isWhole(at))
        at = items.indexOf(name, at + 1);
    const auto text = (at < 0 ? first : at) + name.size() + 1;
    const auto end = items.indexOf(';', text);
    return items.mid(text, end < 0 ? -1 : end - text);
}

int hex_digit(char c)
{
    if (c >= '0' && c <= '9')
        return c - '0';
    if (c >= 'a' && c <= 'f')
        return c - 'a' + 10;
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}

}  // namespace parser
