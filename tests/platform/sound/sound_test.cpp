// A program of its own: the sound server is chosen once, before the first sound.
#include "platform/sound.h"

#include "platform/notifications.h"
#include "support/loop.h"

#include <QProcess>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QtEndian>

#include <gtest/gtest.h>

using namespace platform;

namespace {

TEST(Sound, TheVolumeStaysInItsRangeAndIsTold)
{
    QVariantList told;
    const auto listening = observe(soundnotice::volumeChanged,
                                   [&](const Notice& notice) { told += notice.info[soundnotice::volume]; });
    for (const double volume : {-1.0, 0.25, 2.0})
        sound()->setVolume(volume);
    EXPECT_EQ(told, QVariantList({0.0, 0.25, 1.0}));
}

TEST(Sound, WhatIsPlayedIsRecordedAtItsVolume)
{
    // Installing it would take the place of many a desktop's own sound server, so it isn't asked for.
    if (QStandardPaths::findExecutable("pulseaudio").isEmpty())
        GTEST_SKIP() << "needs pulseaudio";
    const QTemporaryDir folder;
    const auto socket = folder.filePath("socket");
    QProcess server;
    server.setEnvironment({"HOME=" + folder.path(), "XDG_RUNTIME_DIR=" + folder.path()});
    server.start("pulseaudio",
                 {"-n", "--exit-idle-time=-1", "-L", "module-null-sink sink_name=room norewinds=1", "-L",
                  "module-remap-source master=room.monitor", "-L",
                  "module-native-protocol-unix auth-anonymous=1 socket=" + socket});
    const auto ending = qScopeGuard([&] {
        server.kill();
        server.waitForFinished();
    });
    ASSERT_TRUE(until([&] { return QFile::exists(socket); })) << server.readAllStandardError().constData();
    qputenv("PULSE_SERVER", "unix:" + socket.toUtf8());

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
