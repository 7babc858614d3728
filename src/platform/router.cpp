#include "platform/router.h"

#include <QtEndian>

namespace platform {

QList<QHostAddress> defaultRouters()
{
    enum { Destination = 1, Gateway = 2, Mask = 7 };
    QFile table("/proc/thread-self/net/route");
    if (!table.open(QIODevice::ReadOnly))
        return {};
    QList<QHostAddress> routers;
    for (const auto& line : table.readAll().split('\n')) {
        const auto route = line.split('\t');
        const auto gateway = route.value(Gateway).toUInt(nullptr, 16);
        if (route.value(Destination) == "00000000" && route.value(Mask) == "00000000" && gateway != 0)
            routers.emplaceBack(qFromBigEndian(gateway));
    }
    return routers;
}

}  // namespace platform
