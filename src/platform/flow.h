#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>

// Requests that follow one another, written from top to bottom:
//
//     Flow<bool> switchOffSpent(int ruleId)
//     {
//         const auto [rule, answer] = co_await answered([=](cloud::Found<cloud::Rule_Content> done) {
//             userSDK().rule_query(userToken(), ruleId, done);
//         });
//         co_return rule && isSpent(*rule) && co_await switchOff(ruleId);
//     }
//
// Another flow awaits it, or anybody calls switchOffSpent(7).then(done). It goes on within the call of each
// completion, and so for the user who has asked. What is good for one scope only, such as a Login::Work,
// never spans a co_await. When a request is dropped unanswered, the flow ends there, with all that await it.
// From the main loop only.
namespace platform {

// The arguments that a completion is called with: one as it is, several as a tuple. Only the first call
// counts.
template <class Done>
class Answered;

template <class... Given>
class [[nodiscard]] Answered<std::function<void(Given...)>> {
public:
    using Done = std::function<void(Given...)>;

    explicit Answered(std::function<void(Done)> ask) : ask_(std::move(ask)) {}

    bool await_ready() const { return false; }
    bool await_suspend(std::coroutine_handle<> flow)
    {
        const auto wait = std::make_shared<Wait>();
        ask_([this, wait](Given... given) {
            if (std::exchange(wait->isOver, true))
                return;
            answer_.emplace(std::forward<Given>(given)...);
            if (wait->flow)
                std::exchange(wait->flow, {}).resume();
        });
        if (!wait->isOver)
            wait->flow = flow;
        return !wait->isOver;
    }
    auto await_resume()
    {
        if constexpr (sizeof...(Given) == 1)
            return std::get<0>(*std::move(answer_));
        else
            return *std::move(answer_);
    }

private:
    // Belongs to the copies of the completion: when the last of them is dropped uncalled, the flow is
    // destroyed. The flow is set only when the request has left, since an answer may come at once.
    struct Wait {
        ~Wait()
        {
            if (flow)
                flow.destroy();
        }
        std::coroutine_handle<> flow{};
        bool isOver = false;
    };

    std::function<void(Done)> ask_;
    std::optional<std::tuple<std::decay_t<Given>...>> answer_;
};

template <class Done>
Answered(std::function<void(Done)>) -> Answered<Done>;

// Makes a request awaitable: `ask` sends it, with the completion that it is given.
template <class Ask>
auto answered(Ask ask)
{
    return Answered(std::function(std::move(ask)));
}

template <class Object>
concept SharedObject = requires(Object& object) { object.shared_from_this(); };

template <class Result>
class [[nodiscard]] Flow {
public:
    class promise_type {
    public:
        promise_type() = default;
        template <SharedObject Object, class... Others>
        explicit promise_type(Object& object, const Others&...) : object_(object.shared_from_this())
        {
        }

        Flow get_return_object() { return Flow(Handle::from_promise(*this)); }
        std::suspend_always initial_suspend() const noexcept { return {}; }
        auto final_suspend() const noexcept { return End(); }
        void return_value(Result result) { result_ = std::move(result); }
        void unhandled_exception() const noexcept { std::terminate(); }

    private:
        friend Flow;
        std::shared_ptr<const void> object_;  // whose operation it is
        std::function<void(Result)> done_;
        std::optional<Result> result_;
    };

    Flow(Flow&& other) noexcept : flow_(std::exchange(other.flow_, {})) {}
    ~Flow()
    {
        if (flow_)
            flow_.destroy();
    }

    // Begins it.
    void then(std::function<void(Result)> done) &&
    {
        flow_.promise().done_ = std::move(done);
        std::exchange(flow_, {}).resume();
    }
    auto operator co_await() &&
    {
        return answered([this](std::function<void(Result)> done) { std::move(*this).then(std::move(done)); });
    }

private:
    using Handle = std::coroutine_handle<promise_type>;

    // All that the flow held is gone when its result is handed over.
    struct End {
        bool await_ready() const noexcept { return false; }
        void await_suspend(Handle flow) const noexcept
        {
            const auto done = std::move(flow.promise().done_);
            auto result = *std::move(flow.promise().result_);
            flow.destroy();
            if (done)
                done(std::move(result));
        }
        void await_resume() const noexcept {}
    };

    explicit Flow(Handle flow) : flow_(flow) {}

    Handle flow_;
};

}  // namespace platform

// A flow outlives the call that began it. So it takes its parameters by value, and can't be a lambda with
// captures. Only the object whose member it is comes by reference: the flow keeps that alive.
template <class Result, class First, class... Others>
struct std::coroutine_traits<platform::Flow<Result>, First, Others...> {
    static_assert(!std::is_reference_v<First> || platform::SharedObject<std::remove_reference_t<First>>,
                  "A flow takes its parameters by value, and belongs to a shared object or to none.");
    static_assert(!(std::is_reference_v<Others> || ...), "A flow takes its parameters by value.");
    using promise_type = typename platform::Flow<Result>::promise_type;
};
