#include "gateway/parser/acrules.h"
#include "gateway/parser/parsers.h"
#include "gateway/parser/utils.h"
#include "platform/log.h"

#include <cstdlib>

namespace parser {
namespace {

// What the file says about the whole code. Timings are kept as the transmitter reads them; a list that is
// nothing is left out of the code.
struct parser_ac_state {
    int delay = 0;
    int repeat_count = 0;
    int repeat_delay = 0;
    std::optional<QByteArray> head = QByteArray();
    std::optional<QByteArray> tail = QByteArray();
    std::optional<QByteArray> log1 = QByteArray();
    std::optional<QByteArray> log0 = QByteArray();
    QByteArrayList separation;
    QByteArray sequence;
    QByteArray format;
};

// The data bits as a text of 0 and 1, and how many of them stand before each separator.
struct ac_bits {
    QByteArray bits;
    std::vector<qsizetype> separators;
};

int number(const QByteArray& text)
{
    unsigned value = 0;
    for (const char c : text)
        value = value * 10 + unsigned(c - '0');
    return int(value);
}

void add_u16(QByteArray& to, int value)
{
    to += char(value >> 8);
    to += char(value);
}

// The timings of "key:level:duration;level:duration", two bytes each: the level as the highest bit, then the
// duration. Above 10000 a duration takes two of them.
std::optional<QByteArray> timings(const QByteArray& line)
{
    if (!line.contains(':')) {
        log_error(failure);
        return {};
    }
    constexpr int longest = 10000;
    QByteArray list;
    for (const auto& item : parser_utils_split(keyed(line).rest, ";")) {
        if (!item.contains(':')) {
            log_error(failure);
            continue;
        }
        const keyed timing(item);
        const int level = (number(timing.key) & 1) << 15;
        int duration = number(timing.rest);
        if (duration > longest) {
            add_u16(list, level | longest);
            duration -= longest;
        }
        add_u16(list, level | std::clamp(duration, 0, 0x7fff));
    }
    return list;
}

// Reads a line about the whole code; false when it is a rule for a part.
bool read_setting(const QByteArray& line, parser_ac_state& state)
{
    const auto is = [&line](const char* keyword) { return line.startsWith(keyword); };
    const auto value = [&line] { return number(keyed(line).rest); };
    const bool empty = line.endsWith(':');
    if (is("delay")) {
        state.delay = value();
    } else if (is("repeatcount")) {
        state.repeat_count = value();
    } else if (is("repeatdelay")) {
        state.repeat_delay = value();
    } else if (is("head")) {
        if (!empty)
            state.head = timings(line);
    } else if (is("separation")) {
        if (const auto list = empty ? std::nullopt : timings(line))
            state.separation += *list;
    } else if (is("tail")) {
        if (!empty)
            state.tail = timings(line);
    } else if (is("log1")) {
        state.log1 = timings(line);
    } else if (is("log0")) {
        state.log0 = timings(line);
    } else if (is("FORMAT")) {
        state.format = line.mid(qstrlen("FORMAT:"));
    } else if (is("SEQUENCE")) {
        state.sequence = line.mid(qstrlen("SEQUENCE:"));
    } else {
        return false;
    }
    return true;
}

// The parts that the lines make of the command. A line that asks for a value which the command lacks ends the
// reading; the code is then made from the parts before it. But if the package has no code for a value of the
// command, there is no code at all: an appliance may take half a signal for another one.
std::optional<QByteArrayList> read_lines(const QByteArrayList& lines, const QString& folder,
                                         const command& command, parser_ac_state& state)
{
    QByteArrayList parts;
    ac_rules rules(folder, command, state.format);
    for (const auto& line : lines) {
        if (read_setting(line, state))
            continue;
        if (line.startsWith("SPECIAL")) {
            parts += rules.special(line);
            if (!parts.isEmpty())
                break;
        } else if (const auto part = rules.part(line)) {
            parts += *part;
        } else {
            log_error(failure);
            if (rules.lacks_value())
                return {};
            break;
        }
    }
    return parts;
}

QByteArray bits_of(int value, int count, const parser_ac_state& state)
{
    QByteArray bits;
    for (int i = 0; i < count; ++i)
        bits += value >> i & 1 ? '1' : '0';
    if (state.sequence != "REVERSE")
        std::reverse(bits.begin(), bits.end());
    return bits;
}

// Two digits make eight bits; a last one alone makes four.
QByteArray bits_of_digits(const QByteArray& digits, const parser_ac_state& state)
{
    QByteArray bits;
    for (qsizetype i = 0; i < digits.size(); i += 2) {
        const auto pair = digits.mid(i, 2);
        int value = 0;
        for (const char c : pair)
            if (const int digit = hex_digit(c); digit >= 0)
                value = value << 4 | digit;
        bits += bits_of(value, int(pair.size()) * 4, state);
    }
    return bits;
}

void log_bits(const QByteArray& from, const QByteArray& bits)
{
    LOG(QStringLiteral("PARSER-- the bytes is %1").arg(QString::fromUtf8(from)));
    LOG(QStringLiteral("PARSER-- the binary is %1").arg(QString::fromUtf8(bits)));
}

void add_bits(ac_bits& to, const QByteArray& from, const QByteArray& bits)
{
    log_bits(from, bits);
    to.bits += bits;
}

ac_bits make_bits(const QByteArrayList& parts, const parser_ac_state& state)
{
    ac_bits result;
    if (state.format == "DECIMAL")
        for (const auto& part : parts)
            add_bits(result, part, bits_of(int(std::strtol(part.constData(), nullptr, 10)), 8, state));
    if (state.format != "HEX")
        return result;

    QByteArray run;
    const auto end_run = [&] {
        if (!run.isEmpty())
            add_bits(result, run, bits_of_digits(run, state));
        run.clear();
    };
    for (const auto& part : parts) {
        if (part == separation_flag) {
            end_run();
            log_bits(part, part);
            result.separators.push_back(result.bits.size());
        } else if (part.startsWith(bin_reserved)) {
            end_run();
            add_bits(result, part, part.mid(bin_reserved.size() + 1));
        } else {
            run += part;
        }
    }
    end_run();
    return result;
}

QByteArray packed(const QByteArray& bits)
{
    QByteArray bytes((bits.size() + 7) / 8, '\0');
    for (qsizetype i = 0; i < bits.size(); ++i)
        if (bits[i] == '1')
            bytes[i / 8] = char(bytes[i / 8] | 0x80 >> i % 8);
    return bytes;
}

// The items of the code, with one byte each for tag and length.
class tlv_items {
public:
    // False, and nothing added, when the value is too long for its length byte.
    bool add(int tag, const QByteArray& value)
    {
        if (value.size() > 0xff) {
            log_error(failure);
            return false;
        }
        _bytes += char(tag);
        _bytes += char(value.size());
        _bytes += value;
        return true;
    }
    bool add(int tag, const std::optional<QByteArray>& value) { return !value || add(tag, *value); }
    const QByteArray& bytes() const { return _bytes; }

private:
    QByteArray _bytes;
};

void add_separators(tlv_items& items, const ac_bits& data, const QByteArrayList& timings)
{
    for (std::size_t i = 0; i < data.separators.size(); ++i) {
        if (timings.isEmpty()) {
            log_error(failure);
            return;
        }
        const auto& pulses = timings[std::min(qsizetype(i), timings.size() - 1)];
        if (!items.add(131, char(data.separators[i]) + pulses))
            return;
    }
}

std::optional<QByteArray> make_code(const parser_ac_state& state, const ac_bits& data)
{
    tlv_items items;
    if (!items.add(129, state.head) || !items.add(130, state.tail))
        return {};
    add_separators(items, data, state.separation);
    QByteArray count;
    add_u16(count, int(data.bits.size()));
    if (!items.add(133, state.log1) || !items.add(132, state.log0) || !items.add(134, packed(data.bits)) ||
        !items.add(135, count))
        return {};

    QByteArray code;
    code += char(items.bytes().size() + 3);
    code += char(state.delay);
    code += char(state.repeat_count);
    code += char(state.repeat_delay);
    return code + items.bytes();
}

}  // namespace

std::optional<QByteArray> parser_ac_build_code(const QString& folder, const command& command)
{
    LOG(QStringLiteral("PARSER-- parser ac begin!! the file name is %1").arg(folder));
    std::optional<QByteArray> code;
    if (const auto text = parser_utils_read_bytes(folder, "ac.txt")) {
        parser_ac_state state;
        if (const auto parts = read_lines(parser_utils_split(*text, "\r\n"), folder, command, state))
            code = make_code(state, make_bits(*parts, state));
    } else {
        log_error(failure);
    }
    LOG(QStringLiteral("PARSER-- parser ac end!!"));
    return code;
}

}  // namespace parser
