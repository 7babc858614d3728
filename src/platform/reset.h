#pragma once

#include <functional>

// Tests start the application many times in one process. Whatever lives as long as the process and remembers
// something says here, once, how it forgets:
//     Badge::Badge() { platform::atReset([this] { upgradeNum_ = 0; }); }
namespace platform {

void atReset(std::function<void()> forget);
void resetAll();  // the latest first

// A value that a reset forgets by itself. It lives as long as the process:
//     static platform::Remembered<QSet<QString>> known;
//     *known += id;
template <class Value>
class Remembered {
public:
    Remembered()
    {
        atReset([this] { value_ = {}; });
    }
    Remembered(const Remembered&) = delete;

    Value& operator*() { return value_; }

private:
    Value value_{};
};

}  // namespace platform
