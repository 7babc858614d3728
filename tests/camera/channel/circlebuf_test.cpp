/*
 * Checks the ring as a queue of bytes, of live sound and of frames. Bytes go in and out whole or
 * not at all, sound that has piled up is skipped, and a frame takes a head of 16 bytes besides its
 * body. Storage comes from Create and goes with Release; without it nothing can be written.
 */
#include "camera/channel/circlebuf.h"

#include <QRandomGenerator>

#include <gtest/gtest.h>

using namespace camera;

namespace {

TEST(CircleBuf, IsAQueueOfAllOrNothingAcrossItsEnd)
{
    CCircleBuf ring;
    ASSERT_TRUE(ring.Create(13));
    QByteArray expected;
    QRandomGenerator random(1);
    for (int round = 0; round < 3000; ++round) {
        QByteArray bytes(random.bounded(1, 9), 0);
        std::ranges::generate(bytes, [&] { return char(random.generate()); });
        if (random.bounded(2)) {
            // With 8 bytes inside, 6 more would make 14 of 13, so Write takes none and returns 0.
            const bool fits = expected.size() + bytes.size() <= 13;
            ASSERT_EQ(ring.Write(bytes), fits ? bytes.size() : 0);
            expected += fits ? bytes : QByteArray();
        } else if (ring.Read({bytes.data(), size_t(bytes.size())}) > 0) {
            ASSERT_TRUE(expected.startsWith(bytes));
            expected.remove(0, bytes.size());
        } else {
            ASSERT_LT(expected.size(), bytes.size());
        }
        ASSERT_EQ(ring.GetStock(), expected.size());
    }
}

TEST(CircleBuf, SkipsSoundThatWasHeldUp)
{
    CCircleBuf ring;
    ring.Create(13);
    const auto heard = [&](const QByteArray& sound) {
        ring.Write(sound);
        QByteArray all;
        for (QByteArray next(2, 0); ring.ReadLive({next.data(), 2}) > 0;)
            all += next;
        return all;
    };
    EXPECT_EQ(heard("aabbcc"), "aabbcc");
    // Four pieces of 2 wait where three were still played in full, so all but the newest are
    // dropped.
    EXPECT_EQ(heard("aabbccdd"), "dd");
    // The single f is no whole piece, so the newest is ee.
    EXPECT_EQ(heard("aabbccddeef"), "ee");
}

TEST(CircleBuf, HoldsWholeFramesWhileItHasStorage)
{
    CCircleBuf ring;
    EXPECT_FALSE(ring.Write("a"));
    ring.Create(40);
    EXPECT_FALSE(ring.ReadOneFrame());
    EXPECT_TRUE(ring.WriteOneFrame({jpegFrame, 77, "picture"}));
    // The first frame took 16 + 7 of the 40 bytes; this one needs 16 + 2, one more than is left.
    EXPECT_FALSE(ring.WriteOneFrame({keyFrame, 78, "ab"}));
    EXPECT_FALSE(ring.Create(0));
    const auto frame = ring.ReadOneFrame().value();
    EXPECT_EQ(std::tuple(frame.type, frame.timestamp, frame.body), std::tuple(3, 77u, QByteArray("picture")));

    ring.Write(QByteArray(17, '\xff'));  // a head whose body isn't there
    EXPECT_FALSE(ring.ReadOneFrame());
    EXPECT_EQ(ring.GetStock(), 1);
    ring.Reset();
    EXPECT_EQ(ring.Write(QByteArray(40, 0)), 40);
    ring.Release();
    EXPECT_FALSE(ring.Write("a"));
}

}  // namespace
