#include "platform/deskline.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/loop.h"
#include "support/sessionbus.h"

#include <gtest/gtest.h>
#include <QGuiApplication>
#include <QWindow>
#include <QtDBus/QDBusConnectionInterface>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusVirtualObject>

using namespace platform;

namespace {

const QString name = QStringLiteral("org.freedesktop.Notifications"),
              path = QStringLiteral("/org/freedesktop/Notifications");

// The desktop's side.
class Desktop : public QDBusVirtualObject {
public:
    Desktop() { EXPECT_TRUE(bus_.registerVirtualObject(path, this)); }
    void begin()
    {
        bus_.unregisterService(name);
        EXPECT_TRUE(bus_.registerService(name));
    }
    void tell(const QString& signal, const QVariantList& arguments)
    {
        auto message = QDBusMessage::createSignal(path, name, signal);
        message.setArguments(arguments);
        bus_.send(message);
    }

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
        if (call.member() == "Notify")
            notices.push_back(call.arguments());
        if (call.member() == "CloseNotification")
            closed += call.arguments();
        const QStringList abilities{"actions", "body", "body-markup"};
        return bus.send(call.createReply(call.member() == "Notify" ? QVariant(uint(notices.size()))
                                                                   : QVariant(abilities)));
    }

    std::vector<QVariantList> notices;
    QVariantList closed;

private:
    QDBusConnection bus_ = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");
};

}  // namespace

TEST(DesktopNotices, ShowEachPushAndTakeClicksForTaps)
{
    ASSERT_NO_FATAL_FAILURE(openSessionBus());
    Desktop desktop;
    QStringList opened;
    const auto heard = observe(phonenotice::remoteNotification, [&](const Notice& notice) {
        opened += notice.info["id"].toString() + qgetenv("XDG_ACTIVATION_TOKEN");
    });
    const auto push = [](const QString& id, const QVariant& alert) {
        const QVariantMap payload{{"id", id}, {"aps", QVariantMap{{"alert", alert}}}};
        notify(desknotice::push, {}, {{"alias", "me"}, {"payload", payload}});
    };
    QWindow window;
    window.setTitle("家");
    window.show();
    phone().launch();
    phone().push->setAlias("me");
    push("seen", "there is no service yet");
    EXPECT_FALSE(QDBusConnection::sessionBus().interface()->isServiceRegistered(name));
    desktop.begin();
    push("door", "<b>门</b>开了");
    EXPECT_EQ(opened.join(' '), "seen door");

    const auto minimise = [&] {
        window.showMinimized();
        ASSERT_TRUE(until([] { return phone().isInBackground(); }));
    };
    minimise();
    push("gas", QVariantMap{{"title", "厨房"}, {"body", "燃气泄漏"}});
    push("silent", {});
    ASSERT_TRUE(until([&] { return desktop.notices.size() == 2; }));
    const auto& door = desktop.notices[0];
    EXPECT_EQ(door[3].toString() + ": " + door[4].toString(), "家: &lt;b&gt;门&lt;/b&gt;开了");
    EXPECT_EQ(desktop.notices[1][3].toString(), "厨房");
    EXPECT_EQ(opened.size(), 2);

    desktop.tell("ActivationToken", {2U, "!"});
    desktop.tell("ActivationToken", {7U, "?"});  // another application's
    desktop.tell("ActionInvoked", {7U, "default"});
    desktop.tell("NotificationClosed", {2U, 2U});  // some desktops tell this first
    desktop.tell("ActionInvoked", {2U, "default"});
    ASSERT_TRUE(until([&] { return opened.size() > 2; }));
    EXPECT_EQ(opened.join(' '), "seen door gas!");
    EXPECT_FALSE(window.windowStates() & Qt::WindowMinimized);
    EXPECT_TRUE(until([&] { return desktop.closed == QVariantList{2U}; }));

    minimise();
    desktop.begin();
    desktop.tell("ActionInvoked", {1U, "default"});  // no longer the door's
    push("smoke", "有烟");
    ASSERT_TRUE(until([&] { return desktop.notices.size() == 3; }));
    phone().push->setAlias("another");
    desktop.tell("ActionInvoked", {3U, "default"});
    EXPECT_TRUE(until([&] { return !phone().isInBackground(); }));
    EXPECT_EQ(opened.join(' '), "seen door gas!") << "it was for the user before";

    minimise();
    window.close();
    notify(desknotice::push, {}, {{"alias", "another"}, {"tapped", true}});
    EXPECT_FALSE(window.isVisible()) << "the process may outlast it for a while";
}
