#pragma once

#include "platform/mainloop.h"

#include <algorithm>

namespace platform {

// Tries again what has failed: after five seconds, then ever less often, up to once a minute.
class Retry : public Owner {
public:
    void failed(Task again)
    {
        cancel(timer_);
        timer_ = after(this, delay_, std::move(again));
        delay_ = std::min<Ms>(2 * delay_, 60s);
    }
    void succeeded()
    {
        cancel(timer_);
        delay_ = firstDelay;
    }

private:
    static constexpr Ms firstDelay = 5s;

    Ms delay_ = firstDelay;
    TimerId timer_ = 0;
};

}  // namespace platform
