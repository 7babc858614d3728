#pragma once

#include "camera/channel/threads.h"
#include "platform/mainloop.h"

namespace camera {

// Does what would hold up the main loop (files, pictures, loading FFmpeg) on a thread, and hands the result
// over on the main loop. Only "done" may hold a page: it is called and released there.
template <class Work, class Done>
void workApart(Work work, Done done)
{
    const auto waiting = std::make_shared<std::optional<Done>>(std::move(done));
    runApart([work = std::move(work), waiting](std::stop_token) {
        platform::post([result = work(), waiting] {
            (**waiting)(result);
            waiting->reset();
        });
    });
}

}  // namespace camera
