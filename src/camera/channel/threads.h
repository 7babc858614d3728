#pragma once

#include "camera/channel/listener.h"

#include <atomic>
#include <stop_token>

// How a camera's threads and the main loop keep out of each other's way: neither ever waits for the other.
namespace camera {

// Starts a thread, from the main loop. It is joined when it has ended, or stopped when the application ends.
std::stop_source runApart(std::function<void(std::stop_token)> work);
int threadsApart();  // that are not joined yet

// Who hears a channel; nobody once it is stopped.
struct Listeners {
    Listener owner, live, playback, wifi, alarm, card, status;
};

// Takes news from a channel's threads to the main loop, in their order.
class Mailbox : public std::enable_shared_from_this<Mailbox> {
public:
    using News = std::function<void(const QString& did, const Listeners&)>;

    explicit Mailbox(QString did) : did(std::move(did)) {}

    void post(News news);
    // For what a camera may send in any amount: it is dropped while too much waits.
    bool post(qsizetype bytes, News news);

    const QString did;
    Listeners listeners;  // of the main loop
    std::atomic<bool> playbackIsWatched = false;

private:
    std::atomic<qsizetype> waiting_ = 0;
};

}  // namespace camera
