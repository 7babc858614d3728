#pragma once

#include <QtGlobal>

// Libraries that the first picture doesn't need aren't linked, but loaded with the first call, for the rest
// of the run. From any thread.
namespace platform {

// Ends the program when the library or the function is missing, as a linked one would have.
void* lateFunction(const char* library, const char* name);

}  // namespace platform

// A function of such a library, with the type that its header gives it.
#define LATE_FUNCTION(library, name)                                                     \
    ([] {                                                                                \
        static const auto found =                                                        \
            reinterpret_cast<decltype(&::name)>(platform::lateFunction(library, #name)); \
        return found;                                                                    \
    }())
#define LIBAVAHI(name) LATE_FUNCTION("libavahi-core.so.7", name)
#define LIBCRYPTO(name) LATE_FUNCTION("libcrypto.so." QT_STRINGIFY(OPENSSL_SHLIB_VERSION), name)
#define LIBMINIZIP(name) LATE_FUNCTION("libminizip.so.1", name)
#define LIBMOSQUITTO(name) LATE_FUNCTION("libmosquitto.so.1", name)
#define LIBSQLITE(name) LATE_FUNCTION("libsqlite3.so.0", name)
