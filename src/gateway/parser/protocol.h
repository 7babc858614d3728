#pragma once

#include "gateway/parser/command.h"

#include <QString>

// Turns the unpacked code package of an appliance and a command into the bytes that the infrared transmitter
// sends. A package is outside data: whatever it holds, nothing but its own folder is read.
namespace parser {

using parserstring = QByteArray;

// The code for the command, or nothing when the package has none. That of a television is empty or ends early
// when the package lacks the files of some keys.
std::optional<parserstring> protocol_parse_command(const QString& folder, const command& command);

// The codes for trying out a remote are stored as they are sent.
std::optional<parserstring> protocol_read_file(const QString& path);

}  // namespace parser
