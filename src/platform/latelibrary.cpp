#include "platform/latelibrary.h"

#include <dlfcn.h>

namespace platform {

void* lateFunction(const char* library, const char* name)
{
    auto* const loaded = ::dlopen(library, RTLD_LAZY);
    auto* const function = loaded ? ::dlsym(loaded, name) : nullptr;
    if (!function)
        qFatal("%s can't be used: %s", name, ::dlerror());
    return function;
}

}  // namespace platform
