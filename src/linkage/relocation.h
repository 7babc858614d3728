#pragma once

#include <QMap>
#include <QString>

#include <functional>

// A device that has moved to another hub is still named under the old one by the user's rules, modes and
// services: they show as on, and are dead.
namespace linkage {

// The access id of the hub that a device has now, by the device's id in lower case.
using NewHubs = QMap<QString, QString>;
using Ended = std::function<void(bool ok)>;

// These write back only what names such a device under another hub, each from a fresh read, and change
// nothing but the hub. They go on after a failure, and may be repeated.
void moveRules(const NewHubs& hubs, Ended done);
void moveServices(const NewHubs& hubs, Ended done);

// One after the other. Ends well if all did.
template <class Thing>
void inTurn(QList<Thing> things, std::function<void(const Thing&, Ended)> work, Ended done, bool ok = true)
{
    if (things.isEmpty())
        return done(ok);
    const auto thing = things.takeFirst();
    work(thing, [=](bool isDone) { inTurn(things, work, done, ok && isDone); });
}

}  // namespace linkage
