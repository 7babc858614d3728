#pragma once

#include <memory>

namespace platform {

// Something that timers, touches and listeners may belong to. They hold its life weakly,
// so that whatever was asked for in its name ends with it. Usable from its constructor on.
class Owner {
public:
    Owner() = default;
    Owner(const Owner&) {}
    Owner& operator=(const Owner&) { return *this; }

    std::weak_ptr<const void> life() const { return life_; }

private:
    std::shared_ptr<const char> life_ = std::make_shared<const char>();
};

}  // namespace platform
