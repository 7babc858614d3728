/*
 * Gives encoded pictures to the reader and checks that sound ones come out as Qt itself decodes
 * them, while those that would cost too much come out as a null image with little work and memory
 * spent. Sound samples come mainly from ffmpeg, costly ones mainly from helpers that take the
 * counts and sizes that make them so. Cut and damaged files may give either result, but the reader
 * has to come back from them.
 */
#include "ui/kit/outsidepicture.h"
#include "support/ffmpeg.h"
#include "support/hostilepictures.h"

#include <QRandomGenerator>

#include <gtest/gtest.h>

using namespace testing_support;

namespace {

// The callback is handed the size found in the file and answers with the size wanted; here that is
// the full size.
QImage read(const QByteArray& bytes)
{
    return ui::readOutsidePicture(bytes, [](QSize size) { return size; });
}

}  // namespace

TEST(OutsidePicture, IsReadAsItIs)
{
    const QString drawn = "-f lavfi -i testsrc2=size=320x240 -frames 1 ";
    const auto expected = read(ffmpeg(drawn + "-f image2pipe -c:v png -"));
    ASSERT_EQ(expected.size(), QSize(320, 240));
    const auto gif = ffmpeg(drawn + "-f gif -"), jpeg = ffmpeg(drawn + "-f mjpeg -");
    EXPECT_EQ(read(gif), QImage::fromData(gif));
    EXPECT_EQ(read(jpeg), QImage::fromData(jpeg));
    // 320 / 3 is 106 in whole numbers. The result must have exactly the size asked for, even if
    // the proportions change a little.
    EXPECT_EQ(ui::readOutsidePicture(jpeg, [](QSize size) { return QSize(size.width() / 3, 80); }).size(),
              QSize(106, 80));

    const auto small = gifOnScreen({2500, 80}, {5, 6}), bare = gifOnScreen({0, 0}, {5, 6});
    EXPECT_EQ(read(small), QImage::fromData(small));
    EXPECT_EQ(read(bare), QImage::fromData(bare));
    // The callback hears the size of the GIF's screen, not of the 5 by 6 frame on it: 2500 by 80
    // over 10 gives 250 by 8.
    EXPECT_EQ(ui::readOutsidePicture(small, [](QSize screen) { return screen / 10; }).size(), QSize(250, 8));

    EXPECT_EQ(read(jpeg + QByteArray("\xFF\xDA").repeated(100)), QImage::fromData(jpeg)) << "with its film";

    QList<std::pair<QByteArray, QByteArray>> texts;
    // qCompress puts four bytes of length before the zlib stream, which a PNG must not have. Each
    // text unpacks to 7.9 million bytes, all hundred to 790 million.
    const auto packed = qCompress(QByteArray(7900000, 'a'), 9).mid(4);
    for (int i = 0; i < 100; ++i)
        texts += {"zTXt", "text" + QByteArray::number(i) + QByteArray(2, 0) + packed};
    // Made after the samples, so that their own memory doesn't count.
    const Memory memory;
    EXPECT_EQ(read(pngWith(texts)), read(pngWith({}))) << "without its texts";
    EXPECT_LT(memory.grown(), 40);
}

TEST(OutsidePicture, IsNoneThatWouldEatUpThePhone)
{
    // Looking for the end of a damaged part, a decoder walks into what seems to be a segment.
    auto hidden = jpegOfScans(100, true);
    const auto scan = hidden.indexOf("\xFF\xDA"), next = hidden.indexOf("\xFF\xDA", scan + 1);
    // The place further back is filled first; the other way round the first insertion would shift
    // it and next would be wrong.
    hidden.insert(next, QByteArray::fromHex("ff02 fa00")).insert(scan, QByteArray::fromHex("ffdd 0004 0001"));
    const std::pair<const char*, QByteArray> cases[]{
        {"scans", jpegOfScans(25000, true)},
        {"hidden scans", hidden},
        {"comments", jpegOfScans(1, true).insert(2, QByteArray::fromHex("fffe 0003 00").repeated(200000))},
        {"too large", jpegOfScans(3, true, {4200, 4200})},
        {"data behind the last row", pngWith({}, 250)},
        {"complaints", pngWith(QList<std::pair<QByteArray, QByteArray>>(100000, {"tRNS", "123456"}))},
        {"long rows", gifOfLongRows(700000)},
        {"a huge screen", gifOnScreen({5700, 5700}, {600, 600})},
        {"a huge screen for a point", gifOnScreen({5700, 5700}, {1, 1})},
        {"a drawing", "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"9\" height=\"9\"/>"},
        {"cut", pngWith({}).left(60)},
        {"no colours", gifOfLongRows(0).left(14)},
        {"nothing", ""}};
    // Measured over all cases together, while the work below is measured anew for each.
    const Memory memory;
    for (const auto& [what, bytes] : cases) {
        const Work work;
        EXPECT_TRUE(read(bytes).isNull()) << what;
        EXPECT_LT(work.done(), 2000) << what;
    }
    EXPECT_LT(memory.grown(), 40);
}

TEST(OutsidePicture, MayBeCutAndDamaged)
{
    // A fixed seed, so that a failure comes again in the next run.
    QRandomGenerator random(1);
    for (const QString format : {"gif", "mjpeg", "image2pipe -c:v png"}) {
        const auto whole = ffmpeg("-f lavfi -i testsrc2=size=64x48 -frames 1 -f " + format + " -");
        for (int round = 0; round < 200; ++round) {
            // Even rounds are cut at a random place, possibly to nothing; odd rounds stay whole.
            // Then round % 5 bytes are overwritten: round 7 is whole with up to two bytes changed,
            // round 10 is only cut.
            auto bytes = whole.left(round % 2 ? whole.size() : random.bounded(whole.size()));
            for (int i = 0; i < round % 5 && !bytes.isEmpty(); ++i)
                bytes[random.bounded(bytes.size())] = char(random.generate());
            const auto picture = read(bytes);
            EXPECT_TRUE(picture.isNull() || picture.width() <= 65535);
        }
    }
}
