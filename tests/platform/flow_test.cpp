#include "platform/flow.h"

#include <gtest/gtest.h>

#include <vector>

using namespace platform;

namespace {

using Done = std::function<void(int)>;
using Found = std::function<void(const std::optional<int>&, const std::string&)>;

struct Flows : testing::Test {
    static inline std::vector<Done> requests;
    static Answered<Done> request()
    {
        return answered([](Done done) { requests.push_back(std::move(done)); });
    }
    static Flow<int> sum(std::shared_ptr<int> held)
    {
        const int first = co_await request();
        co_return first + co_await request() + *held;
    }
    static Flow<int> twice(std::shared_ptr<int> held) { co_return 2 * co_await sum(held); }

    const std::shared_ptr<int> held = std::make_shared<int>(1);
    std::vector<int> results;
    const Done take = [this, kept = held](int result) { results.push_back(result); };
    const long unused = held.use_count();

    // Calls the oldest request's completion, twice.
    static void answer(int with)
    {
        const auto done = requests.front();
        requests.erase(requests.begin());
        done(with);
        done(100);
    }
};

}  // namespace

TEST_F(Flows, GoOnWithEachAnswerAndEndOnce)
{
    twice(held).then(take);
    answer(10);
    EXPECT_EQ(results, std::vector<int>());
    answer(20);
    EXPECT_EQ(results, std::vector{62});
    EXPECT_EQ(held.use_count(), unused);
}

TEST_F(Flows, EndWithTheRequestThatIsDropped)
{
    twice(held).then(take);
    answer(10);
    EXPECT_GT(held.use_count(), unused);
    requests.clear();
    EXPECT_EQ(held.use_count(), unused);
    {
        const auto neverBegun = sum(held);
    }
    EXPECT_EQ(held.use_count(), unused);
    EXPECT_EQ(results, std::vector<int>());
}

TEST_F(Flows, TakeAnswersThatComeAtOnce)
{
    struct Counter : std::enable_shared_from_this<Counter> {
        int base = 1;
        Flow<int> count()
        {
            int sum = base;
            for (int i = 0; i < 100'000; ++i) {  // no deeper each time
                const auto [one, word] = co_await answered([](Found done) { done(1, "one"); });
                sum += *one;
            }
            co_return sum + co_await request();
        }
    };
    std::make_shared<Counter>()->count().then(take);  // which keeps it
    answer(0);
    EXPECT_EQ(results, std::vector{100'001});
}
