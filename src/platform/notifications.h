#pragma once

#include "platform/registration.h"

#include <QString>
#include <QVariantMap>

#include <any>
#include <functional>

// The notification centre: what one part of the application tells all others under a name.
namespace platform {

struct Notice {
    QString name;
    std::any object;               // what the notice is about, if anything
    QVariantMap info;              // more about it
    const void* sender = nullptr;  // who tells it, if that matters
};

using Observer = std::function<void(const Notice&)>;

// Hears a name, from one sender or (nullptr) from all, until the registration ends.
[[nodiscard]] Registration observe(const QString& name, Observer observer, const void* sender = nullptr);

// Calls, before it returns and on the calling thread, everyone who was listening when it began.
// Who ends its registration meanwhile is not called any more.
void notify(const Notice& notice);
inline void notify(const QString& name, std::any object = {}, QVariantMap info = {})
{
    notify(Notice{name, std::move(object), std::move(info)});
}

}  // namespace platform
