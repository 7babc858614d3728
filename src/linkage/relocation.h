#pragma once

#include "linkage/newhubs.h"

#include <functional>

namespace linkage {

using Ended = std::function<void(bool ok)>;

// These write back only what names such a device under another hub, each from a fresh read, and change
// nothing but the hub. They go on after a failure, and may be repeated.
void moveRules(const NewHubs& hubs, Ended done);
void moveServices(const NewHubs& hubs, Ended done);

// Takes them in their order, a few at a time: the cloud is far, and others want to ask it, too. Ends well if
// all did.
template <class Thing>
void inTurn(const QList<Thing>& things, std::function<void(const Thing&, Ended)> work, const Ended& done,
            bool ok = true)
{
    struct Line {
        QList<Thing> waiting;
        std::function<void(const Thing&, Ended)> work;
        Ended done;
        bool ok;
        int atWork = 0;

        static void goOn(const std::shared_ptr<Line>& line)
        {
            if (line->waiting.isEmpty()) {
                if (line->atWork == 0 && line->done)
                    std::exchange(line->done, {})(line->ok);
                return;
            }
            ++line->atWork;
            line->work(line->waiting.takeFirst(), [line](bool isDone) {
                --line->atWork;
                line->ok &= isDone;
                goOn(line);
            });
        }
    };
    const auto line = std::make_shared<Line>(Line{things, std::move(work), done, ok});
    for (int atOnce = 4; atOnce > 0; --atOnce)
        Line::goOn(line);
}

}  // namespace linkage
