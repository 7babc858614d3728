#include "gateway/parser/acrules.h"

#include "gateway/parser/utils.h"

namespace parser {
namespace {

// Tables may name each other, or themselves, and many times. No real package comes near this many readings.
constexpr int most_tables = 100;

int digit_value(char c)
{
    const int value = hex_digit(c);
    return value < 0 ? c - '0' : value;
}

}  // namespace

std::optional<QByteArray> ac_rules::part(const QByteArray& line)
{
    _lacks_value = _asks_more = false;
    const keyed rule(line);
    if (rule.key == "RESERVED")
        return rule.rest;
    if (rule.key == separation_flag)
        return separation_flag;
    if (rule.key == bin_reserved)
        return line;
    if (rule.key.startsWith("CHOICE"))
        return choice(rule.rest);
    if (rule.key.startsWith("XOR"))
        return check(rule.key);
    return look_up(line);
}

QByteArrayList ac_rules::special(const QByteArray& line) const
{
    const keyed condition(keyed(line).rest);
    const auto cut = condition.key.indexOf('_');
    if (cut < 0 || condition.rest.isEmpty())
        return {};
    const auto value = command_get(_command, condition.key.left(cut));
    if (!value)
        log_error(failure);
    if (value != condition.key.mid(cut + 1))
        return {};
    QByteArrayList parts;
    const auto groups = parser_utils_split(condition.rest, "_");
    for (qsizetype i = 0; i < groups.size(); ++i) {
        if (i > 0)
            parts += separation_flag;
        parts += parser_utils_split(groups[i], ";");
    }
    return parts;
}

ac_rules::text ac_rules::look_up(const QByteArray& line)
{
    const keyed rule(line);
    if (rule.key.startsWith("COMBINE"))
        return combination(rule.key, rule.rest);
    if (rule.key.startsWith("CHANGE"))
        return change(rule.key);
    if (line.startsWith("TEMP"))
        return temperature(line);
    const auto value = value_of(rule.key);
    return value ? found(parser_utils_item(rule.rest, *value)) : std::nullopt;
}

ac_rules::text ac_rules::value_of(const QByteArray& name)
{
    auto value = command_get(_command, name);
    _asks_more |= !value;
    return value;
}

ac_rules::text ac_rules::found(text code)
{
    _lacks_value |= !code;
    return code;
}

ac_rules::text ac_rules::temperature(const QByteArray& line)
{
    const auto degrees = value_of("TEMP");
    if (!degrees)
        return {};
    for (const auto& item : parser_utils_split(line.mid(qstrlen("TEMP:")), ";"))
        if (item.startsWith(*degrees))
            return item.mid(degrees->size() + 1);
    return found({});
}

ac_rules::text ac_rules::combination(const QByteArray& key, const QByteArray& names)
{
    QByteArrayList values;
    for (const auto& name : parser_utils_split(names, "_")) {
        const auto value = value_of(name);
        if (!value) {
            log_error(failure);
            break;
        }
        values += *value;
    }
    const auto joined = values.join('_');
    const auto lines = table(key);
    if (!lines)
        return {};
    for (const auto& line : *lines)
        if (line.startsWith(joined))
            return line.mid(joined.size() + 1);
    return found({});
}

ac_rules::text ac_rules::choice(const QByteArray& alternatives)
{
    for (const auto& alternative : parser_utils_split(alternatives, "|")) {
        if (auto found = look_up(alternative))
            return found;
        if (_tables_read > most_tables)
            break;
        if (alternative.startsWith("TEMP") && !command_get(_command, "TEMP")) {
            log_error(failure);
            break;
        }
    }
    return {};
}

ac_rules::text ac_rules::change(const QByteArray& key)
{
    const auto lines = table(key);
    if (!lines)
        return {};
    QByteArray value, rule;
    QByteArrayList status, parts;
    for (const auto& line : *lines) {
        const keyed entry(line);
        if (entry.key.startsWith("STATUS"))
            status = parser_utils_split(entry.rest, ";");
        else if (entry.key.startsWith("VALUE"))
            value = entry.rest;
        else if (entry.key.startsWith("RULE"))
            rule = entry.rest;
        else if (!add_part(line, parts))
            break;
    }
    if (parts.size() != status.size())
        return {};
    return calculate(value, rule, status, parts);
}

// Adds to the value, or takes from it, how far the parts lie from the status they are compared with. Each
// digit has its own difference; the last belong to the right end of the value.
QByteArray ac_rules::calculate(QByteArray value, const QByteArray& rule, const QByteArrayList& status,
                               const QByteArrayList& parts) const
{
    std::vector<int> differences;
    for (qsizetype i = 0; i < parts.size(); ++i)
        for (qsizetype j = 0; j < parts[i].size(); ++j) {
            const char before = j < status[i].size() ? status[i][j] : '0';
            differences.push_back(_format == "HEX" ? digit_value(parts[i][j]) - digit_value(before) : 0);
        }
    const int sign = rule == "INCREMENT" ? 1 : rule == "DECREMENT" ? -1 : 0;
    while (!differences.empty() && !value.isEmpty()) {
        int carry = 0;
        for (auto digit = value.rbegin(); digit != value.rend(); ++digit) {
            int result = std::max(hex_digit(*digit), 0);
            if (sign != 0)
                result += carry;
            if (!differences.empty()) {
                result += sign * differences.back();
                differences.pop_back();
            }
            carry = result < 0 ? -1 : result > 15 ? 1 : 0;
            *digit = "0123456789ABCDEF"[result & 15];
        }
    }
    return value;
}

ac_rules::text ac_rules::check(const QByteArray& key)
{
    const auto lines = table(key);
    if (!lines)
        return {};
    QByteArrayList parts;
    for (const auto& line : *lines)
        if (!add_part(line, parts))
            break;
    int sum = 0;
    for (const char c : parts.join())
        sum ^= std::max(hex_digit(c), 0);
    return QByteArray::number(sum, 16);
}

bool ac_rules::add_part(const QByteArray& line, QByteArrayList& parts)
{
    const keyed rule(line);
    const bool chooses = rule.key.startsWith("CHOICE");
    if (const auto found = chooses ? choice(rule.rest) : look_up(line)) {
        parts += *found;
        return true;
    }
    if (_tables_read > most_tables)
        return false;
    // A table that has no answer leaves the part out; a value that is missing ends the reading.
    if (chooses || rule.key.startsWith("COMBINE") || rule.key.startsWith("CHANGE"))
        return true;
    if (line.startsWith("TEMP") && command_get(_command, "TEMP"))
        return true;
    log_error(failure);
    return false;
}

std::optional<QByteArrayList> ac_rules::table(const QByteArray& key)
{
    if (++_tables_read > most_tables)
        return {};
    const auto text = parser_utils_read_bytes(_folder, key.toLower() + ".txt");
    if (!text)
        return {};
    return parser_utils_split(*text, "\r\n");
}

}  // namespace parser
