#include "model/semaphore.h"

#include "support/loop.h"

#include <gtest/gtest.h>

#include <QThread>

#include <atomic>

using namespace model;

TEST(SemaphoreTest, LetsBlocksThroughOneAtATime)
{
    const JJSemaphore semaphore(0);
    std::atomic<int> inside = 0, most = 0, done = 0;
    for (int i = 0; i < 20; ++i) {
        semaphore.semaphore_wait([&] {
            most = std::max<int>(most, ++inside);
            QThread::yieldCurrentThread();
            --inside;
            ++done;
        });
    }
    EXPECT_EQ(done, 0);
    semaphore.semaphore_plus([&] { EXPECT_EQ(done, 0); });
    ASSERT_TRUE(until([&] { return done == 20; }));
    EXPECT_EQ(most, 1);
}
