#pragma once

#include "gateway/protocol/iothread.h"

// One-shot timers in seconds for direct callers, ten at a time. The library itself uses io_after(), which has
// no such limit.

struct timer_object;
using timer_fn = void (*)(timer_object* timer, void* argument);

// The one object, with one more reference. The last release drops what still waits.
timer_object* timer_new();
int timer_retain(timer_object* timer);
int timer_release(timer_object* timer);
// The slot, 0 to 9; -1 when all are taken, or without a callback or an interval.
int set_a_timer(int seconds, timer_fn callback, void* argument);
// Ends the timers with that callback and, unless it is nothing, that argument.
void my_timer_cancel(timer_fn callback, void* argument);

// Calls at the end of each period until it was called `count` times without a reload. It belongs to the
// input/output thread.
enum { heartbeat_due = 1, heartbeat_exhausted = 2, heartbeat_stopped = 3 };
using heartbeat_fn = void (*)(void* user, int code);

struct heartbeat_timer {
    int references = 1;
    heartbeat_fn callback = nullptr;
    void* user = nullptr;
    int period = 0;
    int reload = 0;
    int remaining = 0;
    io_id pending = 0;
    bool running = false;
};

heartbeat_timer* heartbeat_timer_new();
int heartbeat_timer_retain(heartbeat_timer* timer);
int heartbeat_timer_release(heartbeat_timer* timer);
// Does nothing when the timer runs already. It counts as running until it is stopped, even when exhausted.
void heartbeat_timer_start(heartbeat_timer* timer, int period, int count, heartbeat_fn callback, void* user);
void heartbeat_timer_reload(heartbeat_timer* timer);
void heartbeat_timer_stop(heartbeat_timer* timer);
bool heartbeat_timer_is_running(const heartbeat_timer* timer);
