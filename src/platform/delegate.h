#pragma once

#include "platform/owner.h"

#include <cstddef>

namespace platform {

// Someone who answers questions or listens without being kept alive by that. Any owner (a page, a view) that
// implements the interface will do: table->setDelegate(this).
template <class Interface>
class Delegate {
public:
    Delegate() = default;
    Delegate(std::nullptr_t) {}
    template <class T>
    Delegate(T* who) : who_(who)
    {
        if (who)
            life_ = who->life();
    }

    template <class Other>
    Delegate(const Delegate<Other>& other) : who_(other.get()), life_(other.life_)
    {
    }

    Interface* get() const { return life_.expired() ? nullptr : who_; }
    explicit operator bool() const { return get() != nullptr; }
    Interface* operator->() const { return get(); }

private:
    template <class Other>
    friend class Delegate;

    Interface* who_ = nullptr;
    std::weak_ptr<const void> life_;
};

}  // namespace platform
