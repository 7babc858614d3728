#include "platform/keystore.h"
#include "platform/mainloop.h"
#include "support/loop.h"
#include "support/sessionbus.h"

#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusObjectPath>
#include <QtDBus/QDBusVirtualObject>

#include <gtest/gtest.h>

using namespace platform;

namespace {

// The desktop's store for secrets, which is locked. The user dismisses the question for its password.
class LockedStore : public QDBusVirtualObject {
public:
    const QString path = "/org/freedesktop/secrets";
    bool hasEntry = false;
    bool hangsThen = false;  // after the question
    int unanswered = 0;

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
        if (hangs_)
            return ++unanswered;
        const QString what = call.member();
        const auto none = QVariant::fromValue(Paths());
        const auto nothing = QVariant::fromValue(QDBusVariant(""));
        const auto object = QVariant::fromValue(QDBusObjectPath(path + "/object"));
        if (what == "OpenSession" && call.arguments()[0] != "plain")
            return bus.send(call.createErrorReply(QDBusError::NotSupported, "it isn't encrypted"));
        const QMap<QString, QVariantList> answers{
            {"GetAll", {QVariantMap()}},
            {"OpenSession", {nothing, object}},
            {"SearchItems", {none, hasEntry ? QVariant::fromValue(Paths{QDBusObjectPath(path)}) : none}},
            {"Unlock", {none, object}},
        };
        bus.send(call.createReply(answers[what]));
        if (what == "Prompt") {
            hangs_ = hangsThen;
            auto answer =
                QDBusMessage::createSignal(call.path(), "org.freedesktop.Secret.Prompt", "Completed");
            bus.send(answer << true << QVariant::fromValue(QDBusVariant(none)));
        }
        return true;
    }

private:
    using Paths = QList<QDBusObjectPath>;
    bool hangs_ = false;
};

}  // namespace

TEST(KeyStoreTest, TakesNoLockedEntryForNone)
{
    ASSERT_NO_FATAL_FAILURE(openSessionBus());
    LockedStore locked;
    auto desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");
    ASSERT_TRUE(desktop.registerVirtualObject(locked.path, &locked, QDBusConnection::SubPath));
    ASSERT_TRUE(desktop.registerService("org.freedesktop.secrets"));

    std::vector<std::optional<QByteArray>> found;
    const auto read = [&] {
        found.clear();
        systemKeyStore().read([&](const auto& entry) { found.push_back(entry); });
    };
    const auto isAnswered = [&] { return !found.empty(); };
    read();
    EXPECT_TRUE(until(isAnswered));
    EXPECT_THAT(found, testing::ElementsAre(QByteArray())) << "there is none";

    locked.hasEntry = true;
    read();
    EXPECT_TRUE(until(isAnswered));
    EXPECT_THAT(found, testing::ElementsAre(std::nullopt));

    HandClock clock;
    locked.hangsThen = true;
    read();
    EXPECT_TRUE(until([&] { return locked.unanswered > 0; }));
    clock.move(1min);
    EXPECT_FALSE(isAnswered()) << "the user may still be typing";
    clock.move(5min);
    EXPECT_THAT(found, testing::ElementsAre(std::nullopt));

    read();  // it hangs from the beginning
    EXPECT_FALSE(isAnswered());
    clock.move(10s);
    EXPECT_THAT(found, testing::ElementsAre(std::nullopt));
}
