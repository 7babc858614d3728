#include "gateway/parser/parsers.h"
#include "gateway/parser/utils.h"

namespace parser {

std::optional<QByteArray> parser_tv_build_code(const QString& folder, const command& command)
{
    QByteArray code;
    const auto add = [&](const QByteArray& name) {
        const auto part = parser_utils_read_bytes(folder, name + ".bin");
        if (part)
            code += *part;
        else
            log_error(failure);
        return part.has_value();
    };
    for (const auto& pair : command.pairs) {
        if (pair.name == "CH") {
            for (const char digit : pair.value)
                if (!add(pair.name + digit))
                    break;
        } else if (!add(pair.name)) {
            break;
        }
    }
    return code;
}

}  // namespace parser
