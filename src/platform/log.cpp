#include "platform/log.h"

#include <cstdio>

namespace platform {

void writeLog(const char* function, int line, const QString& text)
{
    const auto entry =
        QStringLiteral("%1 [Line %2] ").arg(QString::fromUtf8(function)).arg(line) + text + '\n';
    const auto bytes = entry.toUtf8();
    std::fwrite(bytes.constData(), 1, size_t(bytes.size()), stderr);
}

}  // namespace platform
