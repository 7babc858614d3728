#include "gateway/parser/protocol.h"

#include "gateway/parser/parsers.h"
#include "gateway/parser/utils.h"
#include "platform/files.h"

namespace parser {

std::optional<parserstring> protocol_parse_command(const QString& folder, const command& command)
{
    const auto config = utils_read(folder, "config.txt");
    const auto lines = utils_split(config.value_or(QByteArray()), "\r\n");
    if (lines.isEmpty()) {
        log_error(failure);
        return {};
    }
    if (lines.first() == "AC")
        return ac_build_code(folder, command);
    if (lines.first() == "RCS")
        return rcs_build_code(folder, command);
    return tv_build_code(folder, command);
}

std::optional<parserstring> protocol_read_file(const QString& path)
{
    auto content = platform::readFile(path);
    if (!content)
        log_error(failure);
    return content;
}

}  // namespace parser
