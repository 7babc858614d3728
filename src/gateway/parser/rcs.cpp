#include "gateway/parser/parsers.h"
#include "gateway/parser/utils.h"

namespace parser {

std::optional<QByteArray> parser_rcs_build_code(const QString& folder, const command& command)
{
    const keyed table(parser_utils_read_bytes(folder, "rcs.txt").value_or(QByteArray()));
    const auto value = command_get(command, table.key);
    const auto text = value ? parser_utils_item(table.rest, *value) : std::nullopt;
    if (!text || text->isEmpty()) {
        log_error(failure);
        return {};
    }
    return QByteArray(1, char(text->front() - '0'));
}

}  // namespace parser
