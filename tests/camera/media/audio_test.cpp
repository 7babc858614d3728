/*
 * Checks the codec on values worked out by hand and on a tone, then that player and recorder pass
 * sound in buffers of a fixed size, 12000 and 2048 bytes, however much a device takes or brings at
 * once.
 */
#include "camera/media/audio.h"

#include "camera/channel/words.h"
#include "support/sound.h"

#include <gtest/gtest.h>

using namespace camera;

namespace {

TEST(Adpcm, CodesAsWorkedOutByHand)
{
    // The high half of a byte comes first: code 7 gives 12, then code 0 adds an eighth of the step
    // 16, which is 2.
    EXPECT_EQ(CAdpcmCodec::Decode("\x70"), words<qint16>({12, 14}));
    EXPECT_EQ(CAdpcmCodec::Decode("\xF0"), words<qint16>({-12, -10}));
    // 100 is beyond reach: code 7 gives 12, and the step 16. Then 4 * 13 / 16 is 3, downwards.
    EXPECT_EQ(CAdpcmCodec::Encode(words<qint16>({100, -1}) + 'x'), "\x7B");
    EXPECT_EQ(CAdpcmCodec::Encode(QByteArray(1024, 0)), QByteArray(256, 0));
    EXPECT_TRUE(CAdpcmCodec::Decode(QByteArray(50, '\x77')).endsWith(words<qint16>({32767})));
    EXPECT_TRUE(CAdpcmCodec::Decode(QByteArray(50, '\xFF')).endsWith(words<qint16>({-32768})));
}

TEST(Adpcm, AToneComesBack)
{
    std::vector<qint16> tone;
    for (int i = 0; i < 512; ++i)
        tone.push_back(qint16(20000 * std::sin(i * 0.2)));
    const auto back = CAdpcmCodec::Decode(CAdpcmCodec::Encode(words(tone)));
    // The step starts small, so the first 30 samples are left to it to catch up.
    for (int i = 30; i < 512; ++i)
        ASSERT_NEAR(wordAt<qint16>(back, 2 * i), tone[i], 1000) << i;
}

TEST(Pcm, GoesInWholeBuffersWhateverTheDevicesAskFor)
{
    OwnSound sound;
    char next = 1;
    QByteArrayList recorded;
    {
        CPcmPlayer player([&](std::span<char> buffer) { std::ranges::fill(buffer, next++); });
        CPcmRecorder recorder([&](QByteArrayView buffer) { recorded += buffer.toByteArray(); });
        EXPECT_FALSE(sound.isPlaying() || sound.isRecording());
        ASSERT_TRUE(player.Start() && recorder.Start());
        EXPECT_EQ(sound.hear(11000), QByteArray(11000, 0));
        // A second Start doesn't begin again: the silence goes on to byte 12000.
        EXPECT_TRUE(player.Start());
        EXPECT_EQ(sound.hear(14000), QByteArray(1000, 0) + QByteArray(12000, 1) + QByteArray(1000, 2));
        sound.say(QByteArray(2000, 'a'));
        sound.say(QByteArray(3000, 'b'));
    }
    // The last 5000 - 2 * 2048 = 904 bytes fill no buffer and are dropped.
    EXPECT_EQ(recorded, QByteArrayList({QByteArray(2000, 'a') + QByteArray(48, 'b'), QByteArray(2048, 'b')}));
    EXPECT_FALSE(sound.isPlaying() || sound.isRecording());
}

}  // namespace
