#pragma once

#include <functional>
#include <memory>

namespace platform {

// Joins n answers: each call of the returned function is one of them, and done runs after the last,
// or at once when none is awaited. Further calls change nothing.
inline std::function<void()> gather(int n, std::function<void()> done)
{
    if (n <= 0) {
        done();
        return [] {};
    }
    auto left = std::make_shared<int>(n);
    return [left, done = std::move(done)] {
        if (*left > 0 && --*left == 0)
            done();
    };
}

// The same for answers that go well or not: done is told whether all did.
inline std::function<void(bool ok)> gather(int n, std::function<void(bool all)> done)
{
    const auto all = std::make_shared<bool>(true);
    return [all, answered = gather(n, [=] { done(*all); })](bool ok) {
        *all &= ok;
        answered();
    };
}

}  // namespace platform
