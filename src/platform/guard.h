#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <optional>

// Functions that are called later, when their owner may have moved on. The owner is a platform::Owner; views
// and controllers have the same as operations of their own.
namespace platform {

// Of several requests of one kind only the newest counts: guard(loading_.next(), …).
class Newest {
public:
    using Ticket = std::weak_ptr<const void>;

    // For a new request; the answers to all earlier ones are dropped.
    Ticket next() { return round_ = std::make_shared<const char>(); }
    // For a further request that belongs to the newest one.
    Ticket current() const { return round_; }
    // No answer counts any more.
    void drop() { next(); }

private:
    std::shared_ptr<const char> round_ = std::make_shared<const char>();
};

// What guard() and whileAlive() make.
template <class Who, class Function>
class Guarded {
public:
    Guarded(Who* owner, Function function, bool keeps, std::optional<Newest::Ticket> ticket = {})
        : owner_(owner), life_(owner->life()), ticket_(std::move(ticket)), function_(std::move(function))
    {
        if (keeps)
            kept_ = hold();
    }

    template <class... Arguments>
        requires std::invocable<Function&, Arguments...>
    void operator()(Arguments&&... arguments) const
    {
        if (life_.expired() || (ticket_ && ticket_->expired()))
            return;
        const auto held = hold();  // the function may drop the last other reference to the owner
        std::invoke(function_, std::forward<Arguments>(arguments)...);
    }

private:
    // Nothing for an owner that isn't shared, or is still being constructed.
    std::shared_ptr<const void> hold() const
    {
        if constexpr (requires { owner_->weak_from_this(); })
            return owner_->weak_from_this().lock();
        else if constexpr (requires { owner_->hold(); })
            return owner_->hold();
        else
            return nullptr;
    }

    Who* owner_;
    std::weak_ptr<const void> life_;
    std::shared_ptr<const void> kept_;
    std::optional<Newest::Ticket> ticket_;
    mutable Function function_;
};

// The completion of a request. It keeps a shared owner alive until the answer has been handled; of any other
// owner it does nothing once that is gone. Never store it in something that the owner holds.
template <class Who, class Function>
auto guard(Who* owner, Function function)
{
    return Guarded(owner, std::move(function), true);
}

// The same, and it does nothing once a newer request has been made.
template <class Who, class Function>
auto guard(Who* owner, Newest::Ticket ticket, Function function)
{
    return Guarded(owner, std::move(function), true, std::move(ticket));
}

// For what is stored, by a popup, a row or an animation: it keeps nothing alive and ends with its owner.
template <class Who, class Function>
auto whileAlive(Who* owner, Function function)
{
    return Guarded(owner, std::move(function), false);
}

}  // namespace platform
