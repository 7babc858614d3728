#pragma once

#include <QString>

#include <typeinfo>

namespace platform {

// The name of a class without its namespace.
QString shortName(const std::type_info& type);

}  // namespace platform
