#pragma once

#include <QByteArrayList>
#include <QString>

#include <optional>
#include <source_location>

// Reading the files of a code package and cutting up their texts.
namespace parser {

inline constexpr int failure = 1;     // a wrong format or something missing
inline constexpr int unreadable = 3;  // a file
void log_error(int code, std::source_location where = std::source_location::current());

// The stored files have the bits of each byte in another order: the setting "ir.bitOrder" names, for each
// stored bit from the lowest on, the bit that it is.
std::optional<QByteArray> parser_utils_unscramble(QByteArray stored);
// A file of the package, unscrambled; nothing when it can't be read or its name leads out of the folder.
std::optional<QByteArray> parser_utils_read_bytes(const QString& folder, const QByteArray& name);

// A separator at the very end is followed by no further piece.
QByteArrayList parser_utils_split(const QByteArray& text, const QByteArray& separator);

// A line "key:rest"; a line without a colon is all key.
struct keyed {
    explicit keyed(const QByteArray& line);
    QByteArray key, rest;
};

// The text of a name in "NAME=text;NAME=text". An item of just that name goes before a longer one that
// contains it.
std::optional<QByteArray> parser_utils_item(const QByteArray& items, const QByteArray& name);

// 0 to 15, or -1 for any other character.
int hex_digit(char c);

}  // namespace parser
