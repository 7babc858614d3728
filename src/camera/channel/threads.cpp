#include "camera/channel/threads.h"

#include "platform/mainloop.h"

#include <list>
#include <thread>

namespace camera {
namespace {

std::list<std::jthread> threads;

void stopThreads()
{
    for (auto& thread : threads)
        thread.request_stop();
    threads.clear();
}

}  // namespace

std::stop_source runApart(std::function<void(std::stop_token)> work)
{
    [[maybe_unused]] static const bool stopsAtEnd = (qAddPostRoutine(stopThreads), true);
    const auto run = [](std::stop_token stop, std::function<void(std::stop_token)> work) {
        std::exchange(work, nullptr)(stop);  // what it holds is destroyed here, not on the main loop
        platform::post([ended = std::this_thread::get_id()] {
            threads.remove_if([&](const std::jthread& thread) { return thread.get_id() == ended; });
        });
    };
    return threads.emplace_back(run, std::move(work)).get_stop_source();
}

int threadsApart()
{
    return int(threads.size());
}

void Mailbox::post(News news)
{
    platform::post([self = shared_from_this(), news = std::move(news)] { news(self->did, self->listeners); });
}

bool Mailbox::post(qsizetype bytes, News news)
{
    constexpr qsizetype most = 16 << 20, leastWeight = 4096;
    const auto weight = std::max(bytes, leastWeight);
    if (waiting_ + weight > most)
        return false;
    waiting_ += weight;
    post([this, weight, news = std::move(news)](const QString& did, const Listeners& listeners) {
        waiting_ -= weight;
        news(did, listeners);
    });
    return true;
}

}  // namespace camera
