// No page of the application uses this: the library uses the timers of gateway/protocol/iothread.h.
#pragma once

#include "platform/mainloop.h"

#include <array>

// The protocol's one-shot timers in seconds over those of the main loop, ten at a time, for callers that live
// there. They end with the object.
class TimerImplementation : public platform::Owner {
public:
    using Callback = void (*)(TimerImplementation& timer, void* argument);

    // The slot, 0 to 9; -1 when all are taken, or without a callback or an interval.
    int add(int seconds, Callback callback, void* argument);
    // Ends the timers with that callback and, unless it is nothing, that argument.
    void cancel(Callback callback, void* argument = nullptr);

private:
    struct Slot {
        platform::TimerId id = 0;  // 0: free
        Callback callback = nullptr;
        void* argument = nullptr;
    };
    std::array<Slot, 10> slots_;
};
