#include "model/dispatch.h"

#include "support/loop.h"

#include <gtest/gtest.h>

#include <QThread>

#include <atomic>
#include <future>

using namespace model;

TEST(DispatchTest, GoesAsideAndComesBack)
{
    QThread* const here = QThread::currentThread();
    QThread *aside = nullptr, *back = nullptr;
    dispatchAsyncOnQueue(dispatchGlobalQueue(), [&] {
        aside = QThread::currentThread();
        dispatchAsyncOnQueue(dispatchMainQueue(), [&] { back = QThread::currentThread(); });
    });
    ASSERT_TRUE(until([&] { return back != nullptr; }));
    EXPECT_EQ(back, here);
    EXPECT_NE(aside, here);
}

TEST(DispatchTest, AddsUpWhatComesDuringARun)
{
    std::promise<void> first;
    auto released = first.get_future();
    std::vector<quint64> sums;
    std::atomic<int> runs = 0;
    const JJSource source([&](quint64 data) {
        sums.push_back(data);
        if (++runs == 1)
            released.wait();
    });
    source.plus(0);
    source.plus(1);
    ASSERT_TRUE(until([&] { return runs == 1; }));
    source.plus(2);
    source.plus(3);
    first.set_value();
    ASSERT_TRUE(until([&] { return runs == 2; }));
    EXPECT_EQ(sums, (std::vector<quint64>{1, 5}));
    source.cancel();
    source.plus(1);
    EXPECT_EQ(runs, 2);
}

TEST(DispatchTest, LetsBlocksThroughOneAtATime)
{
    const JJSemaphore semaphore(0);
    std::atomic<int> inside = 0, most = 0, done = 0;
    for (int i = 0; i < 20; ++i) {
        semaphore.wait([&] {
            most = std::max<int>(most, ++inside);
            QThread::yieldCurrentThread();
            --inside;
            ++done;
        });
    }
    EXPECT_EQ(done, 0);
    semaphore.plus([&] { EXPECT_EQ(done, 0); });
    ASSERT_TRUE(until([&] { return done == 20; }));
    EXPECT_EQ(most, 1);
}
