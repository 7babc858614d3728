#pragma once

#include "platform/mainloop.h"

#include <optional>
#include <utility>

// The one thread that carries the library's sockets and timers. It starts when first needed and ends with the
// application. The objects of the library belong to it: they are touched, and their callbacks called, there
// only. The main loop hands its calls over with io_call() and copies out with io_read().

// Runs a task there and waits for it; on the thread itself it runs at once. A task must never wait for the
// main loop.
void io_run(const platform::Task& task);
// Runs a task here while the thread stands still: the quick way to copy something out.
void io_run_read(const platform::Task& task);

template <typename Call>
auto io_answer(void (*run)(const platform::Task&), Call call)
{
    std::optional<decltype(call())> result;
    run([&] { result.emplace(call()); });
    return std::move(*result);
}

// The same, with a result.
template <typename Call>
auto io_call(Call call)
{
    return io_answer(io_run, std::move(call));
}

template <typename Call>
auto io_read(Call call)
{
    return io_answer(io_run_read, std::move(call));
}

// Runs a task there in a later turn. From any thread.
void io_post(platform::Task task);

// The rest is for the thread itself. Delays follow the platform's running clock. 0 is no timer and no watch.
using io_id = unsigned;
io_id io_after(platform::Ms delay, platform::Task task);
void io_cancel(io_id timer);

// Calls whenever the descriptor has something to read, or takes something to write.
enum class io_wait { read, write };
io_id io_watch(int descriptor, io_wait what, platform::Task ready);
void io_unwatch(io_id watch);
