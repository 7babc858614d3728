#include "platform/keystore.h"
#include "support/loop.h"
#include "support/sessionbus.h"

#include <QThread>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusVirtualObject>

#include <gtest/gtest.h>

using namespace platform;

namespace {

// KDE's store for secrets, which is still starting.
class Wallet : public QDBusVirtualObject {
public:
    std::atomic<int> handle = 1, questions = 0;

    Wallet() { age_.start(); }
    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
        questions += call.member() == "open" && handle < 0;
        const QMap<QString, QVariant> answers{{"networkWallet", "kdewallet"},
                                              {"open", int(handle)},
                                              {"entryType", 2},
                                              {"readEntry", QByteArray("login")}};
        const auto answer = [=] { bus.send(call.createReply(answers[call.member()])); };
        QTimer::singleShot(std::max(800 - int(age_.elapsed()), 0), this, answer);
        return true;
    }

private:
    QElapsedTimer age_;
};

}  // namespace

TEST(WalletTest, IsReadOnceItHasStarted)
{
    ASSERT_NO_FATAL_FAILURE(openSessionBus());
    qputenv("XDG_CURRENT_DESKTOP", "KDE");
    qputenv("KDE_SESSION_VERSION", "5");
    auto desktop = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");
    QThread ownThread;  // some calls wait for their answer
    Wallet wallet;
    wallet.moveToThread(&ownThread);
    ownThread.start();
    ASSERT_TRUE(desktop.registerVirtualObject("/modules/kwalletd5", &wallet));
    ASSERT_TRUE(desktop.registerService("org.kde.kwalletd5"));

    std::vector<std::optional<QByteArray>> found;
    const auto read = [&] {
        found.clear();
        systemKeyStore().read([&](const auto& entry) { found.push_back(entry); });
        EXPECT_TRUE(until([&] { return !found.empty(); }));
    };
    read();
    EXPECT_THAT(found, testing::ElementsAre("login"));

    wallet.handle = -1;  // the user dismisses the question for its password
    read();
    EXPECT_THAT(found, testing::ElementsAre(std::nullopt));
    EXPECT_EQ(wallet.questions, 1);
    ownThread.quit();
    ownThread.wait();
}
