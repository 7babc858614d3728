// A program of its own: the sound server is chosen once, before the first sound.
#include "platform/sound.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/loop.h"

#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QtEndian>

#include <gtest/gtest.h>

#include <thread>

using namespace platform;
using namespace std::chrono_literals;

namespace {

// A sound server whose microphone hears its loudspeaker. Once started, it serves for the rest of the run.
class SoundServer : public testing::Environment {
public:
    void start()
    {
        if (process_)
            return;
        const auto socket = folder_.emplace().filePath("socket");
        process_.emplace().setEnvironment({"HOME=" + folder_->path(), "XDG_RUNTIME_DIR=" + folder_->path()});
        process_->start("pulseaudio",
                        {"-n", "--exit-idle-time=-1", "-L", "module-null-sink sink_name=room norewinds=1",
                         "-L", "module-remap-source master=room.monitor", "-L",
                         "module-native-protocol-unix auth-anonymous=1 socket=" + socket});
        ASSERT_TRUE(until([&] { return QFile::exists(socket); }))
            << process_->readAllStandardError().constData();
        qputenv("PULSE_SERVER", "unix:" + socket.toUtf8());
    }
    void TearDown() override
    {
        if (process_) {
            process_->kill();
            process_->waitForFinished();
        }
        process_.reset();
        folder_.reset();
    }

private:
    std::optional<QTemporaryDir> folder_;
    std::optional<QProcess> process_;
};
auto& server =
    static_cast<SoundServer&>(*testing::AddGlobalTestEnvironment(std::make_unique<SoundServer>().release()));

TEST(Sound, TheVolumeStaysInItsRangeAndIsTold)
{
    QVariantList told;
    const auto listening = observe(soundnotice::volumeChanged,
                                   [&](const Notice& notice) { told += notice.info[soundnotice::volume]; });
    for (const double volume : {-1.0, 0.25, 2.0})
        sound()->setVolume(volume);
    EXPECT_EQ(told, QVariantList({0.0, 0.25, 1.0}));
}

class SoundDevices : public testing::Test {
protected:
    void SetUp() override
    {
        // Installing it would take the place of many a desktop's own sound server, so only CI does that.
        if (QStandardPaths::findExecutable("pulseaudio").isEmpty()) {
            ASSERT_TRUE(qEnvironmentVariableIsEmpty("CI")) << "needs pulseaudio: tools/install ci";
            GTEST_SKIP() << "needs pulseaudio";
        }
        server.start();
    }
};

TEST_F(SoundDevices, PlayWhatAPushBringsInOnePieceWhileAPageIsMade)
{
    for (const auto& [name, least] : {std::pair("default", 9000), {"ios7铃声-煎茶.caf", 34000}}) {
        int loud = 0, quiet = 0;
        const auto microphone = sound()->record(16000, [&, least = least](QByteArrayView samples) {
            for (; samples.size() >= 2 && loud <= least; samples = samples.sliced(2)) {
                const bool isLoud = qAbs(qFromUnaligned<qint16>(samples.data())) > 100;
                loud += isLoud;
                quiet += !isLoud && loud > 0;
            }
        });
        phone().system->playSound(name);
        EXPECT_TRUE(until([&] { return loud > 1000; })) << name;
        std::this_thread::sleep_for(500ms);
        EXPECT_TRUE(until([&] { return loud > least; })) << name << ": " << loud;
        EXPECT_LT(quiet, 4000) << name;  // a quarter of a second
    }
}

TEST_F(SoundDevices, WhatIsPlayedIsRecordedAtItsVolume)
{
    int level = 0;
    auto loudspeaker = sound()->play(8000, [](std::span<char> samples) { std::ranges::fill(samples, 0x20); });
    const auto microphone = sound()->record(8000, [&](QByteArrayView samples) {
        if (samples.size() >= 2)
            level = qFromUnaligned<qint16>(samples.end() - 2);
    });
    ASSERT_TRUE(loudspeaker && microphone);
    EXPECT_TRUE(until([&] { return qAbs(level - 0x2020) < 100; })) << level;
    sound()->setVolume(0.5);
    EXPECT_TRUE(until([&] { return qAbs(level - 0x1010) < 100; })) << level;
    loudspeaker.reset();
    EXPECT_TRUE(until([&] { return level == 0; })) << level;
    sound()->setVolume(1);
}

}  // namespace
