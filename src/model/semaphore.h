// No page of the application uses this: rooms with work for the background start it themselves.
#pragma once

#include "platform/mainloop.h"

#include <memory>

namespace model {

// Runs blocks on background threads, at most as many at a time as its count. A waiting block holds
// no thread. Views, models and clients belong to the main loop: a block comes back to them with
// platform::post().
class JJSemaphore {
public:
    explicit JJSemaphore(int count = 1);
    void semaphore_wait(platform::Task block) const;  // holds one count while the block runs
    void semaphore_plus(platform::Task block) const;  // raises the count after the block has run

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace model
