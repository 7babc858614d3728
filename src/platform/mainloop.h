#pragma once

#include "platform/owner.h"

#include <QtGlobal>

#include <chrono>
#include <functional>

// The main loop and the one running clock. Delays, animations and time-outs all read this clock;
// a test stops it and moves it by hand.
namespace platform {

using Ms = std::chrono::milliseconds;
using namespace std::chrono_literals;

using Task = std::function<void()>;

// Runs a task in a later turn of the main loop, never at once. May be called from any thread.
void post(Task task);
// The same, unless the owner is gone by then. From the main loop only.
void post(const Owner* owner, Task task);

// A delay that can be cancelled; 0 is no timer.
using TimerId = quint64;

// A delayed or repeated call. It ends with its owner; without one (nullptr) it lives until it has run or
// is cancelled. From the main loop only.
TimerId after(const Owner* owner, Ms delay, Task task);
TimerId every(const Owner* owner, Ms period, Task task);
void cancel(TimerId timer);
void cancelAll(const Owner* owner);
bool isWaiting(TimerId timer);

// Milliseconds that have run since the process began.
Ms now();

// The running clock in the hands of a test.
class HandClock {
public:
    HandClock();   // the clock stands
    ~HandClock();  // it runs again; what still waits is dropped
    // Moves the clock and runs what falls due, in order, each with what it posts.
    void move(Ms by);
};

// Threads with timers of their own follow the clock: the follower is called on the main loop after each move
// of a hand-moved clock, and when the clock runs by itself again, and returns when its thread has run what
// was due. Answers a number to end it with.
int followClock(std::function<void(Ms now)> follower);
void unfollowClock(int follower);
bool clockStands();

}  // namespace platform
