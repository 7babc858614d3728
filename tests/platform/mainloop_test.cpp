#include "platform/mainloop.h"
#include "platform/gather.h"
#include "platform/notifications.h"
#include "support/loop.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(MainLoop, PostedTasksRunInALaterTurn)
{
    std::string order;
    post([&] {
        order += "a";
        post([&] { order += "c"; });
        order += "b";
    });
    EXPECT_EQ(order, "");
    EXPECT_TRUE(until([&] { return order == "abc"; }));
}

TEST(MainLoop, DelaysRunInOrderAndEndWithTheirOwner)
{
    HandClock clock;
    std::string order;
    auto page = std::make_unique<Owner>();
    Owner other;
    after(page.get(), 300ms, [&] { order += "3"; });
    after(&other, 100ms, [&] { order += "1"; });
    const auto cancelled = after(&other, 150ms, [&] { order += "x"; });
    after(&other, 200ms, [&] {
        order += "2";
        after(&other, 50ms, [&] { order += "i"; });
    });
    cancel(cancelled);
    EXPECT_FALSE(isWaiting(cancelled));
    clock.move(260ms);
    EXPECT_EQ(order, "12i");
    page.reset();
    clock.move(1s);
    EXPECT_EQ(order, "12i");
}

TEST(MainLoop, RepeatsUntilCancelledFromWithin)
{
    HandClock clock;
    Owner owner;
    int ticks = 0;
    TimerId timer = 0;
    timer = every(&owner, 500ms, [&] {
        if (++ticks == 3)
            cancel(timer);
    });
    clock.move(10s);
    EXPECT_EQ(ticks, 3);
    every(&owner, 1s, [&] { ++ticks; });
    after(&owner, 1s, [&] { ++ticks; });
    cancelAll(&owner);
    clock.move(10s);
    EXPECT_EQ(ticks, 3);
}

TEST(Notifications, ReachASnapshotWithoutThoseWhoLeft)
{
    std::string heard;
    Registration first, second, late;
    first = observe("news", [&](const Notice&) {
        heard += "1";
        first.reset();
        second.reset();
        late = observe("news", [&](const Notice&) { heard += "L"; });
    });
    second = observe("news", [&](const Notice&) { heard += "2"; });
    const auto third =
        observe("news", [&](const Notice& n) { heard += std::any_cast<const char*>(n.object); });
    notify("news", "3");
    EXPECT_EQ(heard, "13");
    notify("news", "3");
    EXPECT_EQ(heard, "133L");
}

TEST(Notifications, CanBeHeardFromOneSenderOnly)
{
    int self = 0, heard = 0;
    const auto registration = observe("change", [&](const Notice&) { ++heard; }, &self);
    notify("change");
    notify(Notice{"change", {}, {}, &self});
    EXPECT_EQ(heard, 1);
}

TEST(Gather, JoinsAnswersAndFiresForNone)
{
    int done = 0;
    gather(0, [&] { ++done; });
    EXPECT_EQ(done, 1);
    const auto answer = gather(2, [&] { ++done; });
    answer();
    EXPECT_EQ(done, 1);
    answer();
    answer();
    EXPECT_EQ(done, 2);

    QList<bool> outcomes;
    const auto tell = [&](bool all) { outcomes += all; };
    gather(0, tell);
    for (const bool first : {true, false}) {
        const auto ended = gather(2, tell);
        ended(first);
        ended(true);
    }
    EXPECT_EQ(outcomes, (QList<bool>{true, true, false}));
}
