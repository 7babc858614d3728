#include "platform/typename.h"

#include <cxxabi.h>

#include <memory>

namespace platform {

QString shortName(const std::type_info& type)
{
    int fault = 0;
    const std::unique_ptr<char, decltype(&std::free)> whole(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, &fault), &std::free);
    const auto name = QString::fromLatin1(whole ? whole.get() : type.name());
    return name.mid(name.lastIndexOf(':') + 1);
}

}  // namespace platform
