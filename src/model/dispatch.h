#pragma once

#include "platform/mainloop.h"

#include <memory>

// Work beside the main loop, on threads of its own. Views, models and clients belong to the main loop: what
// runs here must not touch them, and comes back with dispatchAsyncOnMain().
namespace model {

// Takes a block and runs it later; the main queue one after the other, the global queue many at once.
using Queue = void (*)(platform::Task block);
Queue dispatchGlobalQueue();
Queue dispatchMainQueue();
inline void dispatchAsyncOnQueue(Queue queue, platform::Task block)
{
    queue(std::move(block));
}
inline void dispatchAsyncOnMain(platform::Task block)
{
    platform::post(std::move(block));
}

// Adds up what several threads report. The handler runs on the global queue, never twice at once, with the
// sum of all that came since its last run. To join a known number of answers use platform::gather().
class JJSource {
public:
    using Handler = std::function<void(quint64 data)>;

    explicit JJSource(Handler handler);
    void plus(quint64 value) const;
    void cancel() const;  // ends it for good

private:
    struct State;
    std::shared_ptr<State> state_;  // outlives the source while the handler runs
};

// Lets as many blocks at a time through as it counts, on the global queue. Those that wait hold no thread.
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
