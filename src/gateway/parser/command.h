#pragma once

#include <QByteArray>

#include <optional>
#include <vector>

// What a code is asked for: pairs of a name and a value in the order they came, such as POWER without a value
// for a key of a television, or KEY, POWER, MODE, TEMP and FAN for an air conditioner.
namespace parser {

struct command {
    struct pair {
        QByteArray name;
        QByteArray value;
        std::vector<command> inner;  // a command as the value: one, else none
    };
    std::vector<pair> pairs;
};

// The place of the name among the pairs, or -1.
inline int command_find(const command& command, const QByteArray& name)
{
    for (std::size_t i = 0; i < command.pairs.size(); ++i)
        if (command.pairs[i].name == name)
            return int(i);
    return -1;
}

// A name that is already there keeps its place.
inline void command_set(command& command, command::pair pair)
{
    if (const int at = command_find(command, pair.name); at >= 0)
        command.pairs[std::size_t(at)] = std::move(pair);
    else
        command.pairs.push_back(std::move(pair));
}

inline void command_set(command& command, const QByteArray& name, const QByteArray& value)
{
    command_set(command, {name, value, {}});
}

// Nothing when there is no such pair, or one whose value is null.
inline std::optional<QByteArray> command_get(const command& command, const QByteArray& name)
{
    const int at = command_find(command, name);
    if (at < 0 || command.pairs[std::size_t(at)].value.isNull())
        return {};
    return command.pairs[std::size_t(at)].value;
}

}  // namespace parser
