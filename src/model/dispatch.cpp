#include "model/dispatch.h"

#include <QThreadPool>

#include <deque>
#include <mutex>
#include <utility>

namespace model {
namespace {

void runBeside(platform::Task block)
{
    QThreadPool::globalInstance()->start(std::move(block));
}

void runOnMain(platform::Task block)
{
    platform::post(std::move(block));
}

}  // namespace

Queue dispatchGlobalQueue()
{
    return runBeside;
}

Queue dispatchMainQueue()
{
    return runOnMain;
}

struct JJSource::State {
    std::mutex lock;
    Handler handler;
    quint64 pending = 0;
    bool running = false;

    void run()
    {
        std::unique_lock locked(lock);
        while (pending && handler) {
            const quint64 data = std::exchange(pending, 0);
            const Handler call = handler;
            locked.unlock();
            call(data);
            locked.lock();
        }
        running = false;
    }
};

JJSource::JJSource(Handler handler) : state_(std::make_shared<State>())
{
    state_->handler = std::move(handler);
}

void JJSource::plus(quint64 value) const
{
    const std::lock_guard locked(state_->lock);
    state_->pending += value;
    if (state_->pending && state_->handler && !std::exchange(state_->running, true))
        runBeside([state = state_] { state->run(); });
}

void JJSource::cancel() const
{
    const std::lock_guard locked(state_->lock);
    state_->handler = nullptr;
}

struct JJSemaphore::State : std::enable_shared_from_this<State> {
    std::mutex lock;
    int count = 0;
    std::deque<platform::Task> waiting;

    void signal()
    {
        const std::lock_guard locked(lock);
        ++count;
        next();
    }

    void next()
    {
        if (count <= 0 || waiting.empty())
            return;
        --count;
        runBeside([self = shared_from_this(), block = std::move(waiting.front())] {
            block();
            self->signal();
        });
        waiting.pop_front();
    }
};

JJSemaphore::JJSemaphore(int count) : state_(std::make_shared<State>())
{
    state_->count = count;
}

void JJSemaphore::wait(platform::Task block) const
{
    const std::lock_guard locked(state_->lock);
    state_->waiting.push_back(std::move(block));
    state_->next();
}

void JJSemaphore::plus(platform::Task block) const
{
    runBeside([state = state_, block = std::move(block)] {
        block();
        state->signal();
    });
}

}  // namespace model
