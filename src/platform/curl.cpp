#include "platform/curl.h"

#include <QLibrary>

namespace platform {

Curl::Found Curl::find(const char* name)
{
    static QLibrary library(QStringLiteral("curl"), 4);
    const auto function = library.resolve(name);
    if (!function)
        qFatal("%s can't be used: %s", name, qUtf8Printable(library.errorString()));
    return {function};
}

const Curl& curl()
{
    static const Curl functions;
    return functions;
}

}  // namespace platform
