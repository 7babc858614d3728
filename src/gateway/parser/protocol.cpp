#include "gateway/parser/protocol.h"

#include "gateway/parser/parsers.h"
#include "gateway/parser/utils.h"
#include "platform/files.h"

namespace parser {

std::optional<parserstring> protocol_parse_command(const QString& folder, const command& command)
{
    const auto config = parser_utils_read_bytes(folder, "config.txt");
    const auto lines = parser_utils_split(config.value_or(QByteArray()), "\r\n");
    if (lines.isEmpty()) {
        log_error(failure);
        return {};
    }
    if (lines.first() == "AC")
        return parser_ac_build_code(folder, command);
    if (lines.first() == "RCS")
        return parser_rcs_build_code(folder, command);
    return parser_tv_build_code(folder, command);
}

std::optional<parserstring> protocol_read_file(const QString& path)
{
    auto content = platform::readFile(path);
    if (!content)
        log_error(failure);
    return content;
}

}  // namespace parser
