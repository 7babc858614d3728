/*
 * Checks how H.264 and JPEG become pictures, how frames become a recording and how it is played
 * again. film makes the frames, the recorder writes them, and decoder, thumbnails or extractor
 * read them back; FFmpeg's tool, given the same frames, says what they should show. Other tests
 * feed files that are cut, damaged or made to cost much time and memory, and expect them to be
 * turned down cheaply.
 */
#include "camera/channel/words.h"
#include "camera/film.h"
#include "camera/media/decoder.h"
#include "camera/media/extractor.h"
#include "camera/media/recorder.h"
#include "camera/media/renderer.h"
#include "platform/modules.h"
#include "support/folder.h"
#include "support/fulldisk.h"
#include "support/hostilepictures.h"
#include "support/loop.h"
#include "support/screen.h"

#include <QRandomGenerator>

#include <gtest/gtest.h>

using namespace camera;
using namespace testing_support;
using namespace std::chrono_literals;

namespace {

// Makes a picture of one colour: all of Y, then U and V with a quarter as many bytes each. For 4 x
// 2 that is 8 + 2 + 2, so both sides have to be even.
YuvPicture plain(int y, int u, int v, int width = 4, int height = 2)
{
    const int area = width * height;
    return {QByteArray(area, char(y)) + QByteArray(area / 4, char(u)) + QByteArray(area / 4, char(v)), width,
            height};
}

int difference(const QImage& one, const QImage& other)  // the mean, in steps of a colour
{
    qint64 sum = 0;
    for (int y = 0; y < one.height(); ++y) {
        for (int x = 0; x < one.width(); ++x) {
            const auto a = one.pixel(x, y), b = other.pixel(x, y);
            sum += qAbs(qRed(a) - qRed(b)) + qAbs(qGreen(a) - qGreen(b)) + qAbs(qBlue(a) - qBlue(b));
        }
    }
    // Without a picture or with another size it is 255, the greatest difference there is, so it
    // passes no tolerance. The check for null also keeps the division from a width of 0.
    return one.isNull() || one.size() != other.size() ? 255 : int(sum / 3 / one.width() / one.height());
}

int stepsOf(VideoFrameExtractor& video)
{
    int steps = 0;
    while (video.stepFrame())
        ++steps;
    return steps;
}

// Gives each test a folder of its own and a path for one recording, which record replaces each
// time. path is made from documents, so it has to be declared after it.
class Recording : public testing::Test {
protected:
    Recording() { QDir().mkpath(documents.path("CAM")); }

    void record(const std::vector<Frame>& all, int format = RecordFile::h264)
    {
        // StopRecord isn't called: the recorder writes out what waits and adds the index when it
        // goes out of scope.
        CCustomAVRecorder recorder;
        ASSERT_TRUE(recorder.StartRecord(path, format, "CAM"));
        for (const auto& frame : all)
            recorder.SendOneFrame(frame.body, frame.timestamp, frame.type);
    }
    QByteArray content() { return platform::readFile(path).value(); }

    OwnDocuments documents;
    const QString path = documents.path("CAM/a_08:30:00.rec");
};

TEST(Decoder, GivesThePicturesOfFFmpegsToolEachAtOnce)
{
    CH264Decoder decoder;
    EXPECT_FALSE(decoder.GetYUVBuffer().isWhole());
    for (const QSize size : {QSize(64, 48), QSize(150, 90)}) {  // rows with padding, and a change of size
        const auto frames = film(8, size);
        QByteArray pictures;
        for (const auto& frame : frames) {
            ASSERT_TRUE(decoder.DecodeFrame(frame.body));
            EXPECT_EQ(decoder.GetYUVBuffer().width, size.width());
            pictures += decoder.GetYUVBuffer().bytes;
        }
        EXPECT_EQ(pictures.size(), 8 * size.width() * size.height() * 3 / 2);
        EXPECT_TRUE(pictures == picturesByTool(frames));
    }
}

TEST(Decoder, TakesWhatRealCamerasSendAndNothingThatWouldEatUpThePhone)
{
    // Height may exceed width: 2160 x 4096, 8847360 points, is taken, while 4096 x 2176, 8912896
    // points, is too large.
    const struct {
        QSize size;
        const char* format;
        bool isTaken;
    } cases[]{{{64, 48}, "gray", true},
              {{64, 48}, "yuvj420p", true},
              {{64, 48}, "yuv422p", false},
              {{64, 48}, "yuv444p", false},
              {{64, 48}, "yuv420p10le", false},
              {{3840, 2160}, "yuv420p", true},
              {{2160, 4096}, "yuv420p", true},
              {{4096, 2176}, "yuv420p", false},
              {{4096, 4096}, "yuv444p10le", false}};
    for (const auto& [size, format, isTaken] : cases) {
        SCOPED_TRACE(QString::asprintf("%d x %d, %s", size.width(), size.height(), format).toStdString());
        const auto frames = film(1, size, 1, QString("-refs 16 -preset ultrafast -pix_fmt ") + format);
        const Memory memory;
        CH264Decoder decoder;
        for (const auto& frame : frames)
            EXPECT_EQ(decoder.DecodeFrame(frame.body), isTaken);
        // One picture of the last case would take 4096 * 4096 * 3 * 2 bytes, about 100 million, so
        // it has to be refused before room is made for it.
        if (isTaken)
            EXPECT_EQ(decoder.GetYUVBuffer().bytes.size(), size.width() * size.height() * 3 / 2);
        else
            EXPECT_LT(memory.grown(), 40);
    }
}

TEST(Jpeg, IsDecodedUnlessItHasThousandsOfScans)
{
    for (const bool progressive : {false, true}) {
        EXPECT_EQ(decodeJpeg(jpegOfScans(36, progressive)).size(), QSize(4096, 2160));
        EXPECT_TRUE(decodeJpeg(jpegOfScans(3, progressive, {4096, 4096})).isNull());
        const Work work;
        const auto hostile = jpegOfScans(25000, progressive);
        // At least 36 bytes for each scan: a file of under a few megabytes could ask for 25000
        // passes over the picture.
        EXPECT_GT(hostile.size(), 900000);
        EXPECT_TRUE(decodeJpeg(hostile).isNull() && decodePicture(hostile).isNull());
        EXPECT_LT(work.done(), 3000);
    }
    for (const QString format : {"yuvj420p", "yuvj422p", "yuvj444p", "gray"}) {
        const auto real =
            ffmpeg("-f lavfi -i testsrc2=size=640x360 -frames 1 -pix_fmt " + format + " -f mjpeg -");
        EXPECT_EQ(decodeJpeg(real).size(), QSize(640, 360));
    }
}

// A short one may repeat its parts without end.
TEST(Drawing, IsNoPictureOfACamera)
{
    QByteArray drawing = R"(<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"
width="320" height="180"><g id="p0"><rect width="320" height="180"/></g>)";
    // Each group uses the one before ten times, so p5 alone stands for 10^5 rectangles in a text
    // of less than 2000 bytes.
    for (int i = 0; i < 5; ++i)
        drawing += QStringLiteral("<g id=\"p%1\">%2</g>")
                       .arg(i + 1)
                       .arg(QStringLiteral("<use xlink:href=\"#p%1\"/>").arg(i).repeated(10))
                       .toUtf8();
    EXPECT_TRUE(decodePicture(drawing + "</svg>").isNull());
}

TEST_F(Recording, WithoutFFmpegNothingIsDecoded)
{
    record(film(1));
    platform::setModulesFolder(documents.path("none"));
    EXPECT_TRUE(APICommon::GetFirstImageFromRecordFile(path).isNull());
    EXPECT_FALSE(VideoFrameExtractor::open(path));
    platform::setModulesFolder({});
}

TEST(Colours, GoThroughSixteenBits)
{
    // Sixteen bits keep 5, 6 and 5 of a colour's 8. For grey, 128 gives 16, 32 and 16, packed as
    // 0x8410, and shifted back 128 each; white comes back as 248, 252, 248. The last two rows lie
    // beyond the range of RGB and are clipped: for 0, 0, 0 red and blue would be negative.
    const std::tuple<YuvPicture, quint16, QRgb> cases[]{{plain(128, 128, 128), 0x8410, qRgb(128, 128, 128)},
                                                        {plain(255, 128, 128), 0xFFFF, qRgb(248, 252, 248)},
                                                        {plain(0, 128, 128), 0, qRgb(0, 0, 0)},
                                                        {plain(76, 85, 255), 0xF800, qRgb(248, 0, 0)},
                                                        {plain(0, 0, 0), 0x0420, qRgb(0, 132, 0)},
                                                        {plain(255, 255, 255), 0xFBDF, qRgb(248, 120, 248)}};
    for (const auto& [picture, packed, rgb] : cases) {
        EXPECT_EQ(CH264Decoder::YUV420ToRGB565(picture), std::vector<quint16>(8, packed));
        EXPECT_EQ(APICommon::YUV420ToImage(picture).pixel(3, 1), rgb);
    }
    EXPECT_TRUE(APICommon::YUV420ToImage({"short", 4, 2}).isNull());
}

TEST(Renderer, ShowsGreyAndThenTheNewestPicture)
{
    Screen screen;
    MyGLViewController renderer;
    renderer.view()->setFrame(0, 100, 320, 180);
    screen.window().addSubview(renderer.view());
    const auto shown = [&](double scale) {
        return screen.picture(scale).copy(QRect(0, 100 * scale, 320 * scale, 180 * scale));
    };
    EXPECT_NEAR(qRed(shown(1).pixel(5, 5)), 77, 1);

    // Here 235 is already white, unlike above, where it takes 255: the renderer reads brightness
    // as 16 to 235. The last pixel shows that even a picture of 4 x 2 fills the view.
    renderer.WriteYUVFrame(plain(235, 128, 128));
    EXPECT_EQ(shown(1).pixel(319, 179), qRgb(255, 255, 255));
    const auto frames = film(1, {640, 360});
    // Replaced before the screen is looked at, so it must not show.
    renderer.WriteYUVFrame(plain(16, 128, 128));
    renderer.WriteYUVFrame({picturesByTool(frames), 640, 360});
    const auto expected = QImage::fromData(ffmpeg("-f h264 -i - -f image2pipe -c:v png -", frames[0].body));
    // At scale 2 the view has 640 x 360 pixels, one for each of the picture's; at scale 1 they
    // have to be averaged down.
    EXPECT_LE(difference(shown(2), expected), 1);
    EXPECT_LE(difference(shown(1), expected.scaledToWidth(320, Qt::SmoothTransformation)), 1);
    screen.save("camera-renderer");
}

TEST_F(Recording, IsTheFileWorkedOutByHand)
{
    platform::HandClock clock;
    CCustomAVRecorder recorder;
    EXPECT_FALSE(recorder.StopRecord());
    EXPECT_FALSE(recorder.StartRecord(documents.path("missing/a.rec"), 2, "ABCD-000123-EFGH"));
    ASSERT_TRUE(recorder.StartRecord(path, 2, "ABCD-000123-EFGH"));
    // True, but the first recording goes on: X is not in the file below.
    EXPECT_TRUE(recorder.StartRecord(documents.path("other.rec"), 2, "X"));
    recorder.SendOneFrame("early", 1, otherFrame);
    recorder.SendOneFrame("KEY", 0x11223344, keyFrame);
    // Waits until head and key frame are written, 64 + 20 + 3 bytes, before the clock moves.
    ASSERT_TRUE(until([&] { return content().size() == 87; }));
    clock.move(3500ms);
    recorder.SendOneFrame("p", 0x1122336C, otherFrame);
    recorder.SendOneFrame("K2", 0x11223394, keyFrame);
    EXPECT_TRUE(recorder.StopRecord());

    const auto hex = QByteArray::fromHex;
    // The numbers are little-endian. The format stands at byte 8 of the file's head; a frame's
    // head has its mark at 0, its kind at 8, the length at 12 and the time at 16. The index gives
    // the places of the key frames, 0x40 = 64 and 0x6c = 64 + 23 + 21 = 108, then their count, 2,
    // and the whole seconds, 3 of 3.5.
    const QByteArray expected = hex("00ff00ff 00000000 02000000 00000000 00000000") + "ABCD-000123-EFGH" +
                                QByteArray(28, 0) +                                            //
                                hex("0000ffff 00000000 00000000 03000000 44332211") + "KEY" +  //
                                hex("0000ffff 00000000 01000000 01000000 6c332211") + "p" +    //
                                hex("0000ffff 00000000 00000000 02000000 94332211") + "K2" +   //
                                "BEGININDEX" + hex("40000000 6c000000 02000000 03000000") + "ENDINDEX";
    EXPECT_EQ(content().toHex(), expected.toHex());

    record({});
    // Without frames the index has no places, only count and seconds, both 0.
    EXPECT_EQ(content().mid(64), "BEGININDEX" + QByteArray(8, 0) + "ENDINDEX");
}

TEST_F(Recording, KeepsEveryFrameForFFmpegsTool)
{
    const auto frames = film(30);
    record(frames);

    // Each group is cut out where the index says that it begins.
    const auto bytes = content();
    // From the end: 8 bytes of ENDINDEX, 4 of seconds, then the count. Thirty frames with a key
    // frame every 5 make 6 groups, whose places take the 24 bytes before, from size - 40 on.
    ASSERT_EQ(wordAt<quint32>(bytes, bytes.size() - 16), 6u);
    QByteArray pictures;
    for (int group = 0; group < 6; ++group) {
        std::vector<Frame> cut;
        for (qsizetype at = wordAt<quint32>(bytes, bytes.size() - 40 + 4 * group); cut.size() < 5;) {
            cut.push_back({.body = bytes.mid(at + 20, wordAt<quint32>(bytes, at + 12))});
            at += 20 + cut.back().body.size();
        }
        pictures += picturesByTool(cut);
    }
    EXPECT_EQ(pictures.size(), 30 * 64 * 48 * 3 / 2);
    EXPECT_TRUE(pictures == picturesByTool(frames));
}

TEST_F(Recording, WaitsForAKeyFrameAfterOneThatDoesNotFit)
{
    record({{otherFrame, 1, "a"},
            {keyFrame, 2, QByteArray(1 << 20, 'b')},
            {otherFrame, 3, "c"},
            {keyFrame, 4, "d"}});
    // The frame a comes before any key frame, b is too large to be kept, and c builds on b; that
    // leaves d.
    const auto places = RecordFile(path).places();
    ASSERT_EQ(places.size(), 1u);
    EXPECT_EQ(places[0].timestamp, 4u);
}

TEST_F(Recording, EndsWithItsLastWholeFrameWhenTheDiskIsFull)
{
    // Head and two frames take 64 + 2 * 1020 = 2104 bytes, and a third fits in neither room. The
    // index of 10 + 2 * 4 + 8 + 8 = 34 makes 2138, which 2200 holds and 2110 doesn't.
    for (const auto& [room, size] :
         {std::pair(2200, 2104 + 34), {2110, 2104}}) {  // with its index, and without
        CCustomAVRecorder recorder;
        bool failed = false;
        recorder.didFail = [&] { failed = true; };
        const FullDisk disk(room);
        ASSERT_TRUE(recorder.StartRecord(path, 2, "CAM"));
        for (int i = 0; i < 4; ++i)
            recorder.SendOneFrame(QByteArray(1000, 'x'), i, keyFrame);
        EXPECT_TRUE(until([&] { return failed; }));
        EXPECT_FALSE(recorder.StopRecord());
        EXPECT_EQ(content().size(), size);
        EXPECT_EQ(content().endsWith("ENDINDEX"), size > 2104);
        // Without an index the places are found all the same.
        EXPECT_EQ(RecordFile(path).places().size(), 2u);
    }
}

TEST_F(Recording, GivesThumbnails)
{
    const auto frames = film(2);
    record(frames);
    const auto first = APICommon::YUV420ToImage({picturesByTool({frames[0]}), 64, 48});
    EXPECT_EQ(APICommon::GetFirstImageFromRecordFile(path), first);
    const auto small = first.scaled(75, 75, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    EXPECT_LE(difference(APICommon::GetImageByName("CAM", "a_08:30:00.rec"), small), 10);
    // Leads to the very file above, yet a name may not leave its folder.
    EXPECT_TRUE(APICommon::GetImageByName("CAM", "../CAM/a_08:30:00.rec").isNull());

    first.save(documents.path("CAM/a.jpg"), nullptr, 100);
    EXPECT_LE(difference(APICommon::GetImageByNameFromImage("CAM", "a.jpg"), small), 10);
    EXPECT_TRUE(APICommon::GetImageByNameFromImage("", "CAM/a.jpg").isNull());
    record({{keyFrame, 0, *platform::readFile(documents.path("CAM/a.jpg"))}}, RecordFile::jpeg);
    EXPECT_LE(difference(APICommon::GetFirstImageFromRecordFile(path), first), 10);

    record(frames);
    const auto whole = content();
    // Each spoils one thing: mark and format of the file's head, then mark, kind and length of the
    // first frame, which begins at 64.
    const std::pair<int, QByteArray> faults[]{
        {0, "\1"}, {8, "\1"}, {64, "\1"}, {72, "\1"}, {76, "\xff\xff\xff\xff"}};
    for (const auto& [at, bytes] : faults) {
        platform::writeFile(path, QByteArray(whole).replace(at, bytes.size(), bytes));
        EXPECT_TRUE(APICommon::GetFirstImageFromRecordFile(path).isNull()) << at;
    }
}

TEST_F(Recording, PlaysWithAndWithoutItsIndexLikeAClipFromTheCloud)
{
    auto frames = film(12);
    // From 1000 on in steps of 40, the first three become -100, -60 and -20, near 2^32 as
    // unsigned, and the fourth is 20.
    for (auto& frame : frames)
        frame.timestamp -= 1100;  // the phone's milliseconds wrap on the way
    record(frames);
    const auto unfinished = documents.path("unfinished.rec"), clip = documents.path("clip:1.mp4"),
               sizeless = documents.path("clip.flv");
    // Ends like a recording broken off: no index, and a last head without its body.
    platform::writeFile(unfinished,
                        content().left(content().indexOf("BEGININDEX")) + RecordFile::frameHead(frames[0]));
    // Without file: the tool would take what stands before the colon for a protocol.
    ffmpeg("-f h264 -i - -bf 2 -crf 5 -g 5 -sc_threshold 0 file:" + clip, bodiesOf(frames));
    ffmpeg("-i file:" + clip + " -c copy " + sizeless);
    const auto first = QImage::fromData(ffmpeg("-f h264 -i - -f image2pipe -c:v png -", frames[0].body));

    for (const auto& file : {path, unfinished, clip, sizeless}) {
        SCOPED_TRACE(file.toStdString());
        const auto video = VideoFrameExtractor::open(file);
        ASSERT_TRUE(video);
        EXPECT_EQ(QSize(video->outputWidth(), video->sourceHeight()), QSize(64, 48));
        EXPECT_TRUE(video->currentImage().isNull());
        EXPECT_NEAR(video->duration(), 0.5, 0.07);
        EXPECT_EQ(stepsOf(*video), 12);
        EXPECT_GT(video->currentTime(), 0.35);

        video->seekTime(0.3);
        // Key frames lie at 0, 0.2 and 0.4 s. The seek goes back to the one at 0.2, frame 5, and
        // frames 5 to 11 are 7.
        EXPECT_EQ(stepsOf(*video), 7);
        video->seekToTime(0);
        ASSERT_TRUE(video->stepFrame());
        EXPECT_LE(difference(video->currentImage(), first), 4);
        video->setOutputWidth(426);
        video->setOutputHeight(321);
        ASSERT_TRUE(video->savePPMPicture(7));
        EXPECT_TRUE(platform::readFile(documents.path("image0007.ppm"))->startsWith("P6\n426 321\n255\n"));
    }

    // Text under the name of a clip, which points at another file. That one exists and can be
    // played, so only a refusal of lists makes open fail.
    platform::writeFile(documents.path("list.mp4"), "ffconcat version 1.0\nfile other.mp4\n");
    QFile::copy(clip, documents.path("other.mp4"));
    ffmpeg("-f lavfi -i sine -t 0.1 " + documents.path("sound.mp4"));
    record({});
    for (const auto name : {"missing.mp4", "list.mp4", "sound.mp4", "CAM/a_08:30:00.rec"})
        EXPECT_FALSE(VideoFrameExtractor::open(documents.path(name))) << name;
}

TEST_F(Recording, ShowsAlsoThePicturesThatWaitForTheirTurn)
{
    // With -bf 2 the frames come in another order than they are shown, so the decoder holds some
    // back.
    const auto frames = film(12, {64, 48}, 6, "-bf 2 -pix_fmt yuv420p");
    record(frames);
    const auto pictures = picturesByTool(frames);
    ASSERT_EQ(pictures.size(), 12 * 64 * 48 * 3 / 2);
    EXPECT_EQ(APICommon::GetFirstImageFromRecordFile(path),
              APICommon::YUV420ToImage({pictures.first(4608), 64, 48}));
    const auto last = QImage::fromData(
        ffmpeg("-f rawvideo -pix_fmt yuv420p -s 64x48 -i - -f image2pipe -c:v png -", pictures.last(4608)));
    const auto video = VideoFrameExtractor::open(path);
    ASSERT_TRUE(video);
    for (int round = 0; round < 2; ++round) {
        // Twelve need the held-back ones to be fetched at the end; the second round shows that a
        // seek brings the decoder back from there.
        EXPECT_EQ(stepsOf(*video), 12);
        EXPECT_LE(difference(video->currentImage(), last), 4);
        video->seekToTime(0);
    }
}

TEST_F(Recording, ClipsTakeNoMoreTimeAndMemoryThanThoseOfRealCameras)
{
    const auto clip = [&](const char* kind) { return documents.path(QStringLiteral("clip.") + kind); };
    const auto huge = film(1, {4096, 4096}, 1, "-refs 16 -preset ultrafast -pix_fmt yuv444p10le");
    ffmpeg("-f h264 -i - -c copy " + clip("mp4"), bodiesOf(huge));
    ffmpeg("-i " + clip("mp4") + " -c copy " + clip("ts"));
    ffmpeg("-f lavfi -i testsrc2=size=640x360 -frames 1 -c:v png " + documents.path("png.avi"));
    // The noise makes room for another picture.
    ffmpeg("-f lavfi -i color=gray:size=4096x2160,noise=alls=60 -frames 1 -c:v mjpeg -q:v 2 " + clip("avi"));
    const auto real = platform::readFile(clip("avi")).value();
    const auto spoil = [&](const QString& name, const QByteArray& hostile) {
        // Writes over as many bytes as it brings, so the sizes noted in the file stay right.
        const auto spoilt = QByteArray(real).replace(real.indexOf("\xFF\xD8"), hostile.size(), hostile);
        platform::writeFile(documents.path(name), spoilt);
    };
    spoil("scans.avi", jpegOfScans(25000, true));
    spoil("headers.avi", jpegOfScans(1, true, {4096, 2160}, 50000));
    // Each part says that it has two million pictures.
    const auto parts = ffmpeg("-i " + clip("mp4") + " -c copy -movflags frag_keyframe+empty_moov -f mp4 -");
    // A box begins with 4 bytes of size before its name. After trun come 4 bytes of version and
    // flags, then the number of samples: the flags become 0, so no sample needs an entry, and the
    // number 0x1e8480 = 2000000.
    const auto begin = parts.indexOf("moof") - 4, table = parts.indexOf("trun") + 4;
    auto part = parts.mid(begin);
    part.replace(table - begin, 8, QByteArray::fromHex("00000000 001e8480"));
    platform::writeFile(documents.path("list.mp4"), parts.left(begin) + part.repeated(20));

    EXPECT_EQ(stepsOf(*VideoFrameExtractor::open(clip("avi"))), 1);
    const Memory memory;
    const Work work;
    for (const auto& path : {clip("mp4"), clip("ts"), documents.path("png.avi"), documents.path("scans.avi"),
                             documents.path("headers.avi"), documents.path("list.mp4")}) {
        const auto video = VideoFrameExtractor::open(path);
        EXPECT_EQ(video ? stepsOf(*video) : 0, 0) << path.toStdString();
    }
    EXPECT_LT(memory.grown(), 100);
    EXPECT_LT(work.done(), 3000);
}

// Sixteen thousand changes of a picture that never came, which would take minutes.
TEST_F(Recording, IsNotSearchedForPicturesWithoutEnd)
{
    // The first frame is the key picture, the other 16 are changes. head keeps what stands before
    // the key picture and changes what follows it, so the changes refer to a picture that is
    // nowhere.
    const auto black = ffmpeg(
        "-f lavfi -i color=size=4096x2160 -frames 17 -pix_fmt yuv420p -c:v libx264 "
        "-preset ultrafast -tune zerolatency -threads 1 -f h264 -");
    const auto head = black.left(black.indexOf(QByteArray("\0\0\1\x65", 4)));
    const auto changes = black.mid(black.indexOf(QByteArray("\0\0\1\x41", 4)));
    const auto clip = documents.path("clip.h264");
    platform::writeFile(clip, head + changes.repeated(1000));
    record({1000, Frame{keyFrame, 0, head + changes}});
    const auto empty = documents.path("empty.h264");
    platform::writeFile(empty, head);
    ASSERT_TRUE(QFile::resize(empty, 64LL << 30));  // takes no room on the disk
    const Work work;
    for (const auto& file : {clip, path, empty}) {
        const auto video = VideoFrameExtractor::open(file);
        EXPECT_FALSE(video && video->stepFrame()) << file.toStdString();
    }
    EXPECT_FALSE(CH264Decoder().DecodeFrame(head + changes.repeated(1000))) << "all at once";
    EXPECT_LT(work.done(), 30000);
}

TEST_F(Recording, CutAndDamagedFilesDoNoHarm)
{
    const auto frames = film(10);
    record(frames);
    ffmpeg("-f h264 -i - -c copy -movflags faststart " + documents.path("clip.mp4"), bodiesOf(frames));
    QRandomGenerator random(1);
    // Both are read before the loop writes over path. faststart puts the clip's index first, so
    // that a cut may leave it whole.
    for (const auto& whole : {content(), platform::readFile(documents.path("clip.mp4")).value()}) {
        int played = 0;
        for (int round = 0; round < 150; ++round) {
            // Every third round cuts, possibly down to 0 bytes; the others change up to 10 or 20
            // bytes. A cut file gets no changes, as bounded needs a size above 0.
            auto bytes = round % 3 == 0 ? whole.left(random.bounded(whole.size())) : whole;
            for (int i = 0; i < round % 3 * 10; ++i)
                bytes[random.bounded(bytes.size())] = char(random.generate());
            QFile file(path);
            ASSERT_TRUE(file.open(QFile::WriteOnly | QFile::Unbuffered) && file.write(bytes) == bytes.size());
            APICommon::GetFirstImageFromRecordFile(path);
            if (const auto video = VideoFrameExtractor::open(path)) {
                ++played;
                EXPECT_LE(stepsOf(*video), 20);
                video->currentImage();
                EXPECT_GE(video->duration(), 0);
                video->seekToTime(1);
            }
        }
        EXPECT_GT(played, 30);
    }
}

}  // namespace
