#pragma once

#include <functional>
#include <utility>

namespace platform {

// Something registered, which ends with the value that holds it.
class Registration {
public:
    Registration() = default;
    explicit Registration(std::function<void()> end) : end_(std::move(end)) {}
    Registration(Registration&& other) noexcept : end_(std::exchange(other.end_, nullptr)) {}
    Registration& operator=(Registration&& other) noexcept
    {
        if (this != &other) {
            reset();
            end_ = std::exchange(other.end_, nullptr);
        }
        return *this;
    }
    ~Registration() { reset(); }

    void reset()
    {
        if (const auto end = std::exchange(end_, nullptr))
            end();
    }
    explicit operator bool() const { return end_ != nullptr; }

private:
    std::function<void()> end_;
};

}  // namespace platform
