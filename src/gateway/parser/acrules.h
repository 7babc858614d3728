#pragma once

#include "gateway/parser/command.h"

#include <QByteArrayList>
#include <QString>

// The small rule language in which a package says how the state of an air conditioner becomes a code: each
// line gives a part of it, a text of digits.
namespace parser {

inline const QByteArray separation_flag = "SEPARATION_FLAG";  // the part that stands for a separator
inline const QByteArray bin_reserved = "BINRESERVED";         // begins a part that gives its bits itself

class ac_rules {
public:
    // The format says whether the parts are "HEX" digits; it may come later than the first rules.
    ac_rules(const QString& folder, const command& command, const QByteArray& format)
        : _folder(folder), _command(command), _format(format)
    {
    }

    // The part of a line, or nothing when it can't serve the command.
    std::optional<QByteArray> part(const QByteArray& line);
    // Whether the last line gave no part because the package has no code for a value of the command.
    // Otherwise the line asks for what the command doesn't tell, or makes no sense.
    bool lacks_value() const { return _lacks_value && !_asks_more; }
    // The code texts of "SPECIAL:NAME_VALUE:texts", when the command has that value.
    QByteArrayList special(const QByteArray& line) const;

private:
    using text = std::optional<QByteArray>;

    text look_up(const QByteArray& line);
    text value_of(const QByteArray& name);  // in the command
    text found(text code);                  // gives it back, and notes when there is none
    text temperature(const QByteArray& line);
    text combination(const QByteArray& key, const QByteArray& names);
    text change(const QByteArray& key);
    text choice(const QByteArray& alternatives);
    text check(const QByteArray& key);

    // The lines of the table file that belongs to a key.
    std::optional<QByteArrayList> table(const QByteArray& key);
    // Adds the part of a table's line; false when the reading of the table ends there.
    bool add_part(const QByteArray& line, QByteArrayList& parts);
    QByteArray calculate(QByteArray value, const QByteArray& rule, const QByteArrayList& status,
                         const QByteArrayList& parts) const;

    const QString& _folder;
    const command& _command;
    const QByteArray& _format;
    int _tables_read = 0;
    bool _lacks_value = false, _asks_more = false;
};

}  // namespace parser
