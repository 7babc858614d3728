#include "model/semaphore.h"

#include <QThreadPool>

#include <deque>
#include <mutex>

namespace model {

struct JJSemaphore::State : std::enable_shared_from_this<State> {
    std::mutex lock;
    int count = 0;
    std::deque<platform::Task> waiting;

    // Runs a block aside, then lets the next one through.
    void run(platform::Task block)
    {
        QThreadPool::globalInstance()->start([self = shared_from_this(), block = std::move(block)] {
            block();
            const std::lock_guard locked(self->lock);
            ++self->count;
            self->next();
        });
    }

    void next()
    {
        if (count <= 0 || waiting.empty())
            return;
        --count;
        run(std::move(waiting.front()));
        waiting.pop_front();
    }
};

JJSemaphore::JJSemaphore(int count) : state_(std::make_shared<State>())
{
    state_->count = count;
}

void JJSemaphore::semaphore_wait(platform::Task block) const
{
    const std::lock_guard locked(state_->lock);
    state_->waiting.push_back(std::move(block));
    state_->next();
}

void JJSemaphore::semaphore_plus(platform::Task block) const
{
    state_->run(std::move(block));
}

}  // namespace model
