#pragma once

#include "gateway/parser/command.h"

#include <QString>

// One reader for each kind of package.
namespace parser {

// A file for each key, and for each digit of a channel.
std::optional<QByteArray> parser_tv_build_code(const QString& folder, const command& command);
// One table from the values of one name to a byte.
std::optional<QByteArray> parser_rcs_build_code(const QString& folder, const command& command);
// The pulses of a bit, and rules that make the bits from the whole state of the air conditioner.
std::optional<QByteArray> parser_ac_build_code(const QString& folder, const command& command);

}  // namespace parser
