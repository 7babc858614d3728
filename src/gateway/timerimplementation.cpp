#include "gateway/timerimplementation.h"

#include <algorithm>
#include <utility>

int TimerImplementation::add(int seconds, Callback callback, void* argument)
{
    const auto free = std::ranges::find(slots_, platform::TimerId(0), &Slot::id);
    if (!callback || seconds <= 0 || free == slots_.end())
        return -1;
    const auto fire = [this, free] {
        const Slot due = std::exchange(*free, {});
        due.callback(*this, due.argument);
    };
    *free = {platform::after(this, std::chrono::seconds(seconds), fire), callback, argument};
    return int(free - slots_.begin());
}

void TimerImplementation::cancel(Callback callback, void* argument)
{
    for (auto& slot : slots_) {
        if (callback && slot.callback == callback && (!argument || slot.argument == argument)) {
            platform::cancel(slot.id);
            slot = {};
        }
    }
}
