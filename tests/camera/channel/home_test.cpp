// The channel against the cameras of the simulated home.
#include "support/home.h"

#include "camera/channel/firmware.h"
#include "camera/channel/threads.h"
#include "camera/film.h"
#include "camera/media/decoder.h"
#include "camera/media/extractor.h"
#include "camera/media/recorder.h"
#include "camera/p2p/p2p.h"
#include "page.h"
#include "support/folder.h"
#include "support/loop.h"
#include "support/sound.h"

#include <gmock/gmock.h>

#include <unistd.h>

using namespace camera;
using namespace testing_support;
using namespace std::chrono_literals;

namespace {

const QString did = "HOMECAM-000101-DOORS";

// Counts the entries under /proc/self, such as task for threads and fd for descriptors. The sum
// includes the two dot entries, so it serves only to be compared with another.
qsizetype countOf(const char* kind)
{
    // System is needed for descriptors that lead to sockets and pipes, which Qt leaves out
    // otherwise.
    return QDir(QStringLiteral("/proc/self/") + kind).entryList(QDir::AllEntries | QDir::System).size();
}

bool otherThreadsSleep()
{
    // The state follows the bracketed name in a thread's stat, and S is a sleep. The asking thread
    // is passed over, since it runs. One that ends before its file is opened makes the answer
    // false, until a later look.
    return std::ranges::all_of(QDir("/proc/self/task").entryList({"[0-9]*"}), [](const QString& id) {
        QFile stat("/proc/self/task/" + id + "/stat");
        return id.toInt() == gettid() || (stat.open(QFile::ReadOnly) && stat.readAll().contains(") S "));
    });
}

std::chrono::nanoseconds workOfOtherThreads()
{
    timespec own{}, all{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &own);
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &all);
    // The process's clock covers the asking thread too, hence the subtraction. A negative part in
    // nanoseconds evens out: 2.1 s less 1.9 s is 1 s - 0.8 s.
    return 1s * (all.tv_sec - own.tv_sec) + 1ns * (all.tv_nsec - own.tv_nsec);
}

// How long the camera's threads would take to end with the machine to themselves: the time that they work,
// and that for which all of them sleep. That in which one waits for a processor isn't counted.
platform::Ms timeUntilThreadsEnd()
{
    using Clock = std::chrono::steady_clock;
    // Starting at minus the work done so far and adding the work at the end leaves just what was
    // worked in between.
    auto counted = -workOfOtherThreads();
    std::optional<Clock::time_point> asleepAt;
    EXPECT_TRUE(until([&] {
        const auto now = Clock::now();
        const bool sleep = otherThreadsSleep();
        QCoreApplication::sendPostedEvents();  // joins those that have ended
        if (threadsApart() == 0)
            return true;
        // Sleep counts only if the look before found it too. As asleepAt moves on each time, the
        // stretches don't overlap.
        if (sleep && asleepAt)
            counted += now - *asleepAt;
        asleepAt = sleep ? std::optional(now) : std::nullopt;
        return false;
    }));
    // Rounded up, so that 299.2 becomes 300 and misses a limit of less than 300.
    return std::chrono::ceil<platform::Ms>(counted + workOfOtherThreads());
}

// A page with channels of its own, which goes through the phases of a visit to the camera.
struct Visit : Page {
    static constexpr int phases = 6;

    Visit()
    {
        cameras.owner = this;
        cameras.Start(did, "admin", "888888");
    }
    bool hears(const std::string& news)
    {
        // Looks through all that was heard so far, so news that came before the wait counts as
        // well.
        return until([&] { return std::ranges::count(heard, news) > 0; });
    }
    bool enter(int phase)
    {
        // The steps build on one another, so the phases have to be entered in order from 0. A
        // missing step would leave an empty function, which throws when called.
        const std::function<bool()> steps[phases]{
            [&] { return true; },
            [&] { return hears("status 0"); },
            [&] { return hears("path 1"); },
            [&] { return hears("status 2") && cameras.StartLiveStream(did, 10, 5, this); },
            [&] {
                return cameras.StartAudio(did) && cameras.StartTalk(did) &&
                       cameras.StartPlayback(did, "a", 0);
            },
            [&] { return until([&] { return picture.isWhole(); }); },
        };
        return steps[phase]();
    }

    CP2PChannelManagement cameras;
};

// Joins the simulated home, a page and its channels for a test. Members end in reverse order, so
// the channels go before the page that they report to, and the home last.
class CameraAtHome : public testing::Test {
protected:
    CameraAtHome()
    {
        p2p::prepare();
        cameras.owner = &page;
    }
    ~CameraAtHome() override
    {
        cameras.StopAll();
        // The home is a member and still there at this point; no thread of a camera may outlive it
        // or reach into the next test.
        EXPECT_TRUE(until([] { return threadsApart() == 0; }));
    }

    bool hasHeard(const std::string& news) const { return std::ranges::count(page.heard, news) > 0; }
    bool hears(const std::string& news)
    {
        return until([&] { return hasHeard(news); });
    }
    // Time passes, so that what has to run out does.
    bool hearsInTime(const std::string& news, platform::Ms step = 100ms)
    {
        // The clock stands still but for the step taken at each look that hasn't found the news,
        // the comma turning that look into false. News that is already there moves no time.
        platform::HandClock clock;
        for (int round = 0; round < 4 && !hasHeard(news); ++round)
            until([&] { return hasHeard(news) || (clock.move(step), false); });
        return hasHeard(news);
    }
    // The snapshot is the last of the five news of a good start, so the others are in by then.
    bool connect() { return cameras.Start(did, "admin", "888888") && hears("snapshot " + did.toStdString()); }

    SimulatedHome home;
    OwnSound sound;
    Page page;
    CP2PChannelManagement cameras;
};

TEST_F(CameraAtHome, IsWatchedRecordedAndPlayedAgainOverABadLine)
{
    const OwnDocuments documents;
    ASSERT_TRUE(connect());
    EXPECT_THAT(page.heard, testing::ElementsAre("status 0", "path 1", "status 2", "status 2", testing::_));
    EXPECT_FALSE(decodeJpeg(page.snapshot).isNull());

    home.call("cameraLine", {{"delay", 5}, {"loss", 2}, {"doubling", 5}, {"reordering", 5}});
    ASSERT_TRUE(cameras.StartLiveStream(did, 10, 3, &page));
    ASSERT_TRUE(until([&] { return page.picture.isWhole(); }));
    ASSERT_TRUE(until([&] { return page.frames.size() >= 20; }));
    cameras.StopLiveStream(did);
    EXPECT_TRUE(picturesByTool(page.frames).contains(page.picture.bytes));

    CCustomAVRecorder recorder;
    ASSERT_TRUE(recorder.StartRecord(documents.path("a.rec"), RecordFile::h264, did));
    for (const auto& frame : page.frames)
        recorder.SendOneFrame(frame.body, frame.timestamp, frame.type);
    ASSERT_TRUE(recorder.StopRecord());
    const auto video = VideoFrameExtractor::open(documents.path("a.rec"));
    ASSERT_TRUE(video);
    size_t played = 0;
    while (video->stepFrame())
        ++played;
    // A recording starts at a key frame, so equal counts also show that the first frame passed on
    // was one.
    EXPECT_EQ(played, page.frames.size());
    EXPECT_EQ(video->sourceWidth(), page.picture.width);
}

TEST_F(CameraAtHome, IsHeardAndTalkedToPlaysItsCardAndTellsOfAlarmsAndFirmware)
{
    ASSERT_TRUE(connect());
    home.call("cameraAlarm", {{"value", 1}});
    EXPECT_TRUE(hears("alarm 1 0 0 0 "));

    ASSERT_TRUE(cameras.StartAudio(did) && cameras.StartTalk(did));
    // Silence is zeros: this waits until more than half of 12000 bytes are something else.
    EXPECT_TRUE(until([&] { return sound.hear(12000).count('\0') < 6000; }));
    sound.say(QByteArray(4096, '\x10'));
    EXPECT_TRUE(until([&] { return home.call("camera")["talk"]["blocks"] == 4; }));

    cameras.SetSDCardSearchDelegate(did, &page);
    cameras.SetPlaybackDelegate(did, &page);
    page.heard.clear();
    ASSERT_TRUE(cameras.GetRecordFilePage(did, 0, 10));
    ASSERT_TRUE(until([&] { return page.heard.size() == 10; }));
    // The news reads like "file name size count end", and section 1 is the name.
    ASSERT_TRUE(cameras.StartPlayback(did, QString::fromStdString(page.heard[0]).section(' ', 1, 1), 0));
    EXPECT_TRUE(until([&] { return page.times.size() >= 5; }));

    const auto checker = std::make_shared<KRCameraPublic>();
    checker->cameraID = did;
    checker->m_P2PChannelMgt = &cameras;
    checker->newVersion([&](bool isNewer) { page.note("newer", isNewer); });
    ASSERT_TRUE(hears("newer true"));
    EXPECT_EQ(checker->firmware()->name, "2.4.10");
    EXPECT_NE(checker->firmware()->downloadFile, "");
}

TEST_F(CameraAtHome, IsReachedThroughTheRelay)
{
    home.call("forceRelay");
    cameras.Start(did, "admin", "888888");
    EXPECT_TRUE(hearsInTime("status 2"));
    EXPECT_TRUE(hasHeard("path 2"));
}

TEST_F(CameraAtHome, SaysWhyItIsNotReached)
{
    home.call("setOnline", {{"accessId", "5d1f0a6c7b2e4f04"}, {"online", false}});
    const std::tuple<QString, QString, std::string> cases[]{
        {did, "wrong", "status 8"},
        {did, "a&b", "status 8"},
        {"no id", "888888", "status 5"},
        {did + QString(50, '-'), "888888", "status 5"},
        {"HOMECAM-000999-NOONE", "888888", "status 5"},
        {"OTHER-000101-DOORS", "888888", "status 5"},
        {"HOMECAM-000102-GARAG", "garage66", "status 6"},
    };
    for (const auto& [id, password, status] : cases) {
        page.heard.clear();
        ASSERT_TRUE(cameras.Start(id, "admin", password));
        // An answer from the camera needs no time to run out, so the clock is moved for the other
        // ids only.
        EXPECT_TRUE(id == did ? hears(status) : hearsInTime(status)) << qPrintable(id);
        cameras.StopAll();
    }
}

TEST_F(CameraAtHome, GivesUpAfterSevenTimeOuts)
{
    home.call("cameraLine", {{"loss", 100}});
    cameras.Start(did, "admin", "888888");
    ASSERT_TRUE(hearsInTime("status 7", 1s));
    // Each of the seven attempts says status 0, and one status 7 ends them: 7 + 1 = 8.
    EXPECT_EQ(page.heard.size(), 8u);
    EXPECT_EQ(std::ranges::count(page.heard, "status 0"), 7);
}

TEST_F(CameraAtHome, ThereAreAtMost64Channels)
{
    for (int i = 0; i < 65; ++i)
        EXPECT_EQ(cameras.Start(QString::number(i), "admin", ""), i < 64);
    cameras.StopAll();
    EXPECT_TRUE(connect());
}

TEST_F(CameraAtHome, EveryStopEndsItsThreadsWithin300Milliseconds)
{
    ASSERT_TRUE(videoLibrary());  // its loading can't be interrupted
    const auto expectQuickEnd = [](Visit& visit) {
        visit.cameras.StopAll();
        // Cleared after the stop, so anything in the list later was told by a channel already
        // stopped.
        visit.heard.clear();
        EXPECT_LT(timeUntilThreadsEnd().count(), 300);
        EXPECT_THAT(visit.heard, testing::IsEmpty());
    };
    for (int last = 0; last < Visit::phases; ++last) {
        SCOPED_TRACE(last);
        Visit visit;
        for (int phase = 0; phase <= last; ++phase)
            ASSERT_TRUE(visit.enter(phase));
        expectQuickEnd(visit);
    }

    // From here on the clock stands, so nothing but the stop ends a wait: first that for a file's next frame.
    platform::HandClock clock;
    Visit watcher;
    ASSERT_TRUE(watcher.hears("status 2"));
    watcher.cameras.SetPlaybackDelegate(did, &watcher);
    ASSERT_TRUE(watcher.cameras.StartPlayback(did, home.call("camera")["files"][0].toString(), 0));
    ASSERT_TRUE(until([&] { return watcher.picture.isWhole(); }));
    // With everything lost the next frame can't come, and as the clock stands, no time-out ends
    // the wait either. The line stays so for the visits below.
    home.call("cameraLine", {{"loss", 100}});
    expectQuickEnd(watcher);

    // Then those of the search at home, the punching, the relay and the pause; last that of the probe.
    for (const auto time : {0ms, 3000ms, 8000ms, 12500ms}) {
        SCOPED_TRACE(time.count());
        Visit visit;
        ASSERT_TRUE(visit.hears("status 0"));
        const auto end = platform::now() + time;
        // From 0 to 3000 ms takes six moves of 500 ms; the seventh look finds the end reached.
        until([&] { return platform::now() >= end || (clock.move(500ms), false); });
        expectQuickEnd(visit);
    }
    p2p::prepare();
    Visit visit;
    ASSERT_TRUE(visit.hears("status 0"));
    expectQuickEnd(visit);
}

TEST_F(CameraAtHome, OpenedAndStopped200TimesInEveryPhaseLeavesNothingBehind)
{
    // Twelve at a time, two for each phase; the next begin while the last still end.
    const auto visitAndStop = [] {
        std::array<Visit, 2 * Visit::phases> visits;
        for (int phase = 0; phase < Visit::phases; ++phase) {
            // Visits from 2 * phase on take the step, and the two with i / 2 == phase stop after
            // it: 0 and 1 after phase 0, 10 and 11 after phase 5.
            for (size_t i = 2 * phase; i < visits.size(); ++i) {
                ASSERT_TRUE(visits[i].enter(phase)) << "phase " << phase;
                if (int(i / 2) == phase)
                    visits[i].cameras.StopAll();
            }
        }
    };
    // The first round may bring in what stays for good, such as loaded libraries, so the counts
    // below are taken after it.
    visitAndStop();
    ASSERT_TRUE(until([] { return threadsApart() == 0; }));
    const auto threads = countOf("task"), descriptors = countOf("fd");
    // Seventeen rounds of 12 make 204 visits. The macro is needed since an ASSERT inside the
    // lambda leaves only the lambda.
    for (int visited = 0; visited < 200; visited += 2 * Visit::phases)
        ASSERT_NO_FATAL_FAILURE(visitAndStop());
    EXPECT_TRUE(until([&] { return threadsApart() == 0 && countOf("task") <= threads; }));
    EXPECT_LE(countOf("fd"), descriptors);
}

}  // namespace
