#pragma once

#include <QHostAddress>
#include <QList>

namespace platform {

// The IPv4 routers through which the phone reaches the rest of the world, in the order of its routing table.
QList<QHostAddress> defaultRouters();

}  // namespace platform
