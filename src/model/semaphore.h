#pragma once

#include "platform/mainloop.h"

#include <memory>

namespace model {

// Lets as many blocks at a time through as it counts, on threads beside the main loop. Those that wait hold
// no thread. Views, models and clients belong to the main loop: a block comes back to them with
// platform::post().
class JJSemaphore {
public:
    explicit JJSemaphore(int count = 1);
    void wait(platform::Task block) const;  // takes one for the length of the block
    void plus(platform::Task block) const;  // one more, once the block has run

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace model
