#include "platform/timeofday.h"

#include <mutex>

namespace platform {
namespace {

std::mutex mutex;
qint64 setting = 0;  // milliseconds: ahead of the system while it runs, since 1970 while it stands
bool stands = false;

}  // namespace

QDateTime timeOfDay()
{
    const std::lock_guard lock(mutex);
    return QDateTime::fromMSecsSinceEpoch(setting + (stands ? 0 : QDateTime::currentMSecsSinceEpoch()));
}

void setTimeOfDay(const QDateTime& time, Hands hands)
{
    const std::lock_guard lock(mutex);
    stands = hands == Hands::Stand;
    setting = time.toMSecsSinceEpoch() - (stands ? 0 : QDateTime::currentMSecsSinceEpoch());
}

void moveTimeOfDay(qint64 seconds)
{
    const std::lock_guard lock(mutex);
    setting += seconds * 1000;
}

void resetTimeOfDay()
{
    const std::lock_guard lock(mutex);
    stands = false;
    setting = 0;
}

}  // namespace platform
