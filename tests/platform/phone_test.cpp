#include "platform/phone.h"
#include "platform/files.h"
#include "platform/notifications.h"
#include "platform/registry.h"
#include "platform/settings.h"
#include "support/loop.h"

#include <gtest/gtest.h>
#include <QFileOpenEvent>
#include <QGuiApplication>
#include <QWindow>
#include <QtMultimedia/QMediaPlayer>

using namespace platform;

TEST(Phone, TellsEveryStepOfItsLife)
{
    QStringList steps;
    std::vector<Registration> registrations;
    for (const char* name :
         {phonenotice::didLaunch, phonenotice::willResignActive, phonenotice::didEnterBackground,
          phonenotice::willEnterForeground, phonenotice::didBecomeActive, phonenotice::openedUrl})
        registrations.push_back(observe(name, [&](const Notice& notice) { steps += notice.name.mid(6); }));
    phone().launch();
    EXPECT_EQ(steps.value(0), "didLaunch");
    const auto after = [&](Qt::ApplicationState state) {
        steps.clear();
        Q_EMIT qGuiApp->applicationStateChanged(state);
        return steps.join(' ');
    };
    after(Qt::ApplicationActive);
    EXPECT_EQ(after(Qt::ApplicationInactive), "");  // another window has the keyboard, this one is still seen
    EXPECT_EQ(after(Qt::ApplicationSuspended), "willResignActive didEnterBackground");
    EXPECT_EQ(after(Qt::ApplicationHidden), "");
    EXPECT_EQ(after(Qt::ApplicationActive), "willEnterForeground didBecomeActive");

    QWindow window;
    window.show();
    steps.clear();
    window.showMinimized();
    EXPECT_TRUE(until([&] { return steps.join(' ') == "willResignActive didEnterBackground"; }));
    EXPECT_TRUE(phone().isInBackground());
    EXPECT_EQ(after(Qt::ApplicationInactive), "");
    window.showNormal();
    EXPECT_TRUE(until([&] { return steps.join(' ') == "willEnterForeground didBecomeActive"; }));

    steps.clear();
    QFileOpenEvent opened(QUrl("smarthome://safepay/?x=1"));
    QCoreApplication::sendEvent(qGuiApp, &opened);
    EXPECT_EQ(steps.join(' '), "openedUrl");
}

TEST(Phone, SettingsFillInWhatADesktopLacks)
{
    EXPECT_FALSE(phone().location());
    changeSetting("phone",
                  QJsonObject{{"model", "P1"}, {"latitude", 31.2}, {"longitude", 121.5}, {"pushToken", "t"}});
    EXPECT_EQ(phone().info().model, "P1");
    EXPECT_EQ(phone().location().value().longitude, 121.5);
    QString token;
    const auto heard = observe(phonenotice::pushToken,
                               [&](const Notice& notice) { token = std::any_cast<QString>(notice.object); });
    phone().push->registerDevice();
    EXPECT_EQ(token, "");
    EXPECT_TRUE(until([&] { return token == "t"; }));
    changeSetting("phone", {});
}

TEST(Phone, SchedulesNotificationsOnTheRunningClock)
{
    HandClock clock;
    QStringList texts;
    const auto heard = observe(phonenotice::localNotification,
                               [&](const Notice& notice) { texts += notice.info["text"].toString(); });
    phone().system->schedule(10s, {{"text", "first"}});
    phone().system->schedule(20s, {{"text", "second"}});
    clock.move(10s);
    phone().system->cancelScheduled();
    clock.move(1min);
    EXPECT_EQ(texts, QStringList("first"));
    phone().system->playSound("../missing");  // no such sound: nothing happens
}

TEST(Phone, HasTheSoundThatFindsIt)
{
    phone();  // chooses who plays
    QFile file(resource("sounds/ios7铃声-煎茶.caf"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    QMediaPlayer player;
    player.setSource(QUrl::fromLocalFile("/dev/fd/" + QString::number(file.handle())));
    EXPECT_TRUE(until([&] { return player.mediaStatus() == QMediaPlayer::LoadedMedia; }));
    EXPECT_TRUE(player.hasAudio());
    EXPECT_NEAR(double(player.duration()), 2400, 50);
}

TEST(Registry, MakesByNameOrNothing)
{
    Registry<std::shared_ptr<int>(int)> numbers;
    numbers.add("twice", [](int n) { return std::make_shared<int>(2 * n); });
    EXPECT_EQ(*numbers.make("twice", 4), 8);
    EXPECT_EQ(numbers.make("thrice", 4), nullptr);
    Registry<void()> work;
    int done = 0;
    work.add("work", [&] { ++done; });
    work.make("work");
    work.make("other");
    EXPECT_EQ(done, 1);
}
