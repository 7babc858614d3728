#pragma once

#include "linkage/newhubs.h"
#include "platform/flow.h"
#include "platform/gather.h"
#include "platform/mainloop.h"

namespace linkage {

using platform::answered;
using platform::Flow;
using Ended = std::function<void(bool ok)>;

// These put the new hubs of moved devices (see newhubs.h) into the user's rules, modes and services. Each is
// read afresh, and written only if it names another hub. After a failure they go on with all that was listed
// by then. They may be repeated.
void moveRules(const NewHubs& hubs, Ended done);
void moveServices(const NewHubs& hubs, Ended done);

template <class Thing>
using Work = std::function<Flow<bool>(const Thing&)>;

template <class Thing>
Flow<bool> takeAll(std::shared_ptr<QList<Thing>> waiting, Work<Thing> work)
{
    bool ok = true;
    while (!waiting->isEmpty())
        ok &= co_await work(waiting->takeFirst());
    co_return ok;
}

// Takes them in their order, a few at a time: the cloud is far, and others want to ask it, too. Ends well if
// all did.
template <class Thing>
Flow<bool> forAll(QList<Thing> things, Work<Thing> work)
{
    constexpr int atOnce = 4;
    const auto waiting = std::make_shared<QList<Thing>>(std::move(things));
    co_return co_await answered([&](Ended done) {
        const auto ended = platform::gather(atOnce, std::move(done));
        for (int i = 0; i < atOnce; ++i)
            takeAll(waiting, work).then(ended);
    });
}

}  // namespace linkage
