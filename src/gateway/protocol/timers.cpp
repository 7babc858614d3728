#include "gateway/protocol/timers.h"

#include "gateway/protocol/hold.h"
#include "gateway/protocol/os.h"

#include <algorithm>
#include <array>
#include <utility>

struct timer_object {
    struct slot {
        io_id id = 0;  // 0: free
        timer_fn callback = nullptr;
        void* argument = nullptr;
    };

    int references = 0;
    std::array<slot, 10> slots;
};

namespace {

timer_object the_timer;  // of the input/output thread

void clear(timer_object::slot& slot)
{
    io_cancel(slot.id);
    slot = {};
}

void fire(timer_object::slot& slot)
{
    const auto [id, callback, argument] = std::exchange(slot, {});
    log_info("timer callback invoked");
    const hold<timer_object, timer_retain, timer_release> hold(&the_timer);
    callback(&the_timer, argument);
}

void heartbeat_timer_tick(heartbeat_timer* timer)
{
    const hold<heartbeat_timer, heartbeat_timer_retain, heartbeat_timer_release> hold(timer);
    timer->pending = 0;
    if (timer->remaining-- == 0) {
        timer->callback(timer->user, heartbeat_exhausted);
        return;
    }
    timer->pending = io_after(std::chrono::seconds(timer->period), [timer] { heartbeat_timer_tick(timer); });
    timer->callback(timer->user, heartbeat_due);
}

}  // namespace

timer_object* timer_new()
{
    timer_retain(&the_timer);
    return &the_timer;
}

int timer_retain(timer_object* timer)
{
    return io_call([=] { return ++timer->references; });
}

int timer_release(timer_object* timer)
{
    return io_call([=] {
        const int left = --timer->references;
        if (left == 0)
            std::for_each(timer->slots.begin(), timer->slots.end(), clear);
        return left;
    });
}

int set_a_timer(int seconds, timer_fn callback, void* argument)
{
    if (!callback || seconds <= 0) {
        log_error("set_a_timer callback or interval is null");
        return -1;
    }
    return io_call([=] {
        auto& slots = the_timer.slots;
        const auto free = std::find_if(slots.begin(), slots.end(), [](const auto& slot) { return !slot.id; });
        if (free == slots.end()) {
            log_error("set_a_timer received max count");
            return -1;
        }
        *free = {io_after(std::chrono::seconds(seconds), [free] { fire(*free); }), callback, argument};
        return int(free - slots.begin());
    });
}

void my_timer_cancel(timer_fn callback, void* argument)
{
    if (!callback) {
        log_error("my_timer_cancel pfn is null");
        return;
    }
    io_run([=] {
        for (auto& slot : the_timer.slots) {
            if (slot.callback == callback && (!argument || slot.argument == argument))
                clear(slot);
        }
    });
}

heartbeat_timer* heartbeat_timer_new()
{
    return new heartbeat_timer;
}

int heartbeat_timer_retain(heartbeat_timer* timer)
{
    return ++timer->references;
}

int heartbeat_timer_release(heartbeat_timer* timer)
{
    const int left = --timer->references;
    if (left == 0) {
        io_cancel(timer->pending);
        delete timer;
    }
    return left;
}

void heartbeat_timer_start(heartbeat_timer* timer, int period, int count, heartbeat_fn callback, void* user)
{
    if (timer->running)
        return;
    *timer = {timer->references, callback, user, period, count, count, 0, true};
    timer->pending = io_after(std::chrono::seconds(period), [timer] { heartbeat_timer_tick(timer); });
}

void heartbeat_timer_reload(heartbeat_timer* timer)
{
    if (timer->running)
        timer->remaining = timer->reload;
}

void heartbeat_timer_stop(heartbeat_timer* timer)
{
    if (!timer->running)
        return;
    io_cancel(std::exchange(timer->pending, 0));
    timer->running = false;
    timer->callback(timer->user, heartbeat_stopped);
}

bool heartbeat_timer_is_running(const heartbeat_timer* timer)
{
    return timer->running;
}
