#include "cloud/data/notifychannel.h"

#include "platform/json.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "support/home.h"
#include "support/loop.h"

#include <QProcess>
#include <QTcpServer>
#include <QTemporaryFile>

#include <gtest/gtest.h>

using namespace cloud;
using namespace std::chrono_literals;

namespace {

struct Listener : KRNotifyCallbackDelegate, platform::Owner {
    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int> type,
                                            const QString& command, const QString& message) override
    {
        heard += QStringList{pointPath, type ? QString::number(*type) : "-", command, message}.join('|');
        if (onMessage)
            onMessage();
    }
    void didLoseNotify() override { ++losses; }

    QStringList heard;
    int losses = 0;
    std::function<void()> onMessage;
};

class NotifyChannelTest : public testing::Test {
protected:
    NotifyChannelTest() { channel.setNotifyDelegate(&listener); }

    void subscribe(const QStringList& topics, bool force)
    {
        channel.subscribeNotifyTopics(topics, force,
                                      [this](NotifyChannel::NotifyEvent event) { events += event; });
    }
    bool eventsAre(const QList<int>& expected)
    {
        until([&] { return events.size() >= expected.size(); });
        EXPECT_EQ(events, expected);
        return std::exchange(events, {}) == expected;
    }
    // Kept by the broker for those who subscribe later.
    static void publish(const QString& topic, const QByteArray& payload)
    {
        QProcess tool;
        tool.start("mosquitto_pub", {"-h", platform::settingText("mqtt.host"), "-p",
                                     platform::settingText("mqtt.port"), "-r", "-t", topic, "-m", payload});
        EXPECT_TRUE(until([&] { return tool.state() == QProcess::NotRunning; }));
        EXPECT_EQ(tool.exitCode(), 0);
    }
    bool hears(const QStringList& expected)
    {
        until([&] { return listener.heard.size() >= expected.size(); });
        EXPECT_EQ(listener.heard, expected);
        return std::exchange(listener.heard, {}) == expected;
    }

    platform::HandClock clock;
    Listener listener;
    NotifyChannel channel;
    QList<int> events;
};

// Says what it is told to, and notes what it gets.
struct Broker : QTcpServer {
    Broker()
    {
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        platform::changeSetting("mqtt.host", "127.0.0.1");
        platform::changeSetting("mqtt.port", serverPort());
        connect(this, &QTcpServer::newConnection, this, [this] {
            line = nextPendingConnection();
            received.clear();
            ++connections;
            connect(line, &QTcpSocket::readyRead, this, [this, from = line] {
                if (from == line)
                    received += from->readAll();
            });
        });
    }
    ~Broker() override { platform::loadSettings(); }
    bool gets(qsizetype bytes)
    {
        return until([&] { return received.size() >= bytes; });
    }

    QTcpSocket* line = nullptr;
    QByteArray received;
    int connections = 0;
};

constexpr int connectSize = 21;

}  // namespace

TEST_F(NotifyChannelTest, ReachesABrokerSomeOfWhoseAddressesLeadNowhere)
{
    QTemporaryFile hosts;
    ASSERT_TRUE(hosts.open() && hosts.write("::1 broker\n127.0.0.1 broker\n") > 0 && hosts.flush());
    ASSERT_EQ(QProcess::execute("mount", {"--bind", hosts.fileName(), "/etc/hosts"}), 0);
    Broker broker;
    platform::changeSetting("mqtt.host", "broker");
    for (const auto address : {QHostAddress::LocalHost, QHostAddress::LocalHostIPv6}) {
        broker.close();
        ASSERT_TRUE(broker.listen(address));
        platform::changeSetting("mqtt.port", broker.serverPort());
        broker.received.clear();
        subscribe({"hub"}, true);
        EXPECT_TRUE(until([&] {
            clock.move(1ms);
            return broker.received.size() >= connectSize;
        }));
        EXPECT_TRUE(eventsAre({0})) << "with the first try";
    }
    broker.close();
    subscribe({"hub"}, true);
    const auto began = platform::now();
    EXPECT_TRUE(until([&] {
        clock.move(1ms);
        return events.size() > 1;
    }));
    EXPECT_LT(platform::now() - began, 10s) << "when all have refused, nothing is waited for";
    EXPECT_TRUE(eventsAre({0, 4, 3}));
    EXPECT_EQ(QProcess::execute("umount", {"/etc/hosts"}), 0);
}

TEST_F(NotifyChannelTest, SpeaksMqtt31AndComesBackAfterEveryLoss)
{
    Broker broker;
    subscribe({"hub"}, true);
    ASSERT_TRUE(broker.gets(connectSize));
    EXPECT_EQ(broker.received.left(16), QByteArray::fromHex("10 13 0006 4d5149736470 03 02 003c 0005"));
    const auto clientId = broker.received.mid(16);
    subscribe({"hub", "b", "", "b"}, false);
    eventsAre({0, 6});
    broker.received.clear();
    broker.line->write(QByteArray::fromHex("20020000"));
    eventsAre({1, 7});
    ASSERT_TRUE(broker.gets(10 + 8));
    EXPECT_EQ(broker.received, QByteArray::fromHex("82 08 0001 0003 687562 01  82 06 0002 0001 62 01"))
        << "also the topics that were named while it connected";

    const struct {
        const char* what;
        std::function<void()> lose;
        QList<int> events;
    } losses[] = {
        {"refused", [&] { broker.line->write(QByteArray::fromHex("20020005")); }, {0, 2}},
        {"closed", [&] { broker.line->disconnectFromHost(); }, {0, 3}},
        {"no MQTT", [&] { broker.line->write(QByteArray::fromHex("f000")); }, {0, 5}},
        {"silent", [&] { clock.move(15s); }, {0, 4, 3}},
    };
    for (const auto& [what, lose, expected] : losses) {
        SCOPED_TRACE(what);
        broker.received.clear();
        subscribe({"hub"}, true);
        ASSERT_TRUE(broker.gets(connectSize));
        EXPECT_NE(broker.received.mid(16), clientId);
        const int before = broker.connections;
        lose();
        eventsAre(expected);
        clock.move(10s);
        EXPECT_TRUE(until([&] { return broker.connections == before + 1; }));
    }
}

TEST_F(NotifyChannelTest, AConnectionThatStoodIsMadeAgainAtOnce)
{
    Broker broker;
    subscribe({"hub"}, true);
    const struct {
        const char* what;
        std::function<void()> lose;
    } losses[] = {
        {"closed", [&] { broker.line->disconnectFromHost(); }},
        {"another network", [] { platform::notify(platform::phonenotice::reachabilityChanged); }},
        {"the phone slept", [] { platform::notify(platform::phonenotice::willEnterForeground); }},
    };
    for (const auto& [what, lose] : losses) {
        SCOPED_TRACE(what);
        ASSERT_TRUE(broker.gets(connectSize));
        broker.received.clear();
        broker.line->write(QByteArray::fromHex("20020000"));
        ASSERT_TRUE(broker.gets(10)) << "subscribes";
        clock.move(10s);
        const int before = broker.connections;
        lose();
        EXPECT_TRUE(until([&] {
            clock.move(0s);
            return broker.connections == before + 1;
        }));
    }
}

// Whoever hears of a subscription asks the cloud for all values.
TEST_F(NotifyChannelTest, AfterTwoLinesThatWereSoonDroppedTheNextHasToLast)
{
    Broker broker;
    const auto isToldAtOnce = [&] {
        EXPECT_TRUE(broker.gets(connectSize));
        broker.received.clear();
        broker.line->write(QByteArray::fromHex("20020000 9003000101 3007 0003 687562 7b7d"));
        hears({"|-||"});  // reports are passed on in any case
        return !channel.missesNotifies();
    };
    const auto drop = [&] {
        const int before = broker.connections, losses = listener.losses;
        broker.line->disconnectFromHost();
        clock.move(10s);
        EXPECT_TRUE(until([&] { return clock.move(0s), broker.connections > before; }));
        EXPECT_EQ(listener.losses, losses + 1) << "what was reported may have changed since";
    };
    subscribe({"hub"}, true);
    EXPECT_TRUE(isToldAtOnce());
    drop();
    EXPECT_TRUE(isToldAtOnce()) << "a single loss happens";
    drop();
    EXPECT_FALSE(isToldAtOnce());
    drop();
    EXPECT_FALSE(isToldAtOnce());
    platform::notify(platform::phonenotice::reachabilityChanged);
    EXPECT_TRUE(isToldAtOnce()) << "it may have been the network's fault";
    drop();
    EXPECT_TRUE(isToldAtOnce());
    drop();
    EXPECT_FALSE(isToldAtOnce());
    clock.move(20s);
    EXPECT_FALSE(channel.missesNotifies());

    subscribe({"hub"}, true);
    EXPECT_TRUE(isToldAtOnce());
    drop();
    EXPECT_TRUE(isToldAtOnce());
    clock.move(1h);
    subscribe({"hub"}, true);
    EXPECT_TRUE(isToldAtOnce());
    drop();
    EXPECT_TRUE(isToldAtOnce()) << "the line between the two losses lasted";
}

TEST_F(NotifyChannelTest, HearsOfChangesThroughLossesOfTheBroker)
{
    SimulatedHome home;
    home.setGate("mqtt", {.refuse = true});
    subscribe({"hub"}, true);
    eventsAre({0, 4, 3});
    home.setGate("mqtt");
    publish("hub", R"({"type":0,"path":"ep/1","command":"eyJzdyI6dHJ1ZX0=","message":"开"})");
    clock.move(10s);
    hears({R"(hub/ep/1|0|{"sw":true}|开)"});

    home.call("killBroker");
    home.call("startBroker");
    publish("hub", R"({"type":"1","path":5,"command":"eyJ\nzdyI6dHJ1ZX0="})");
    until([&] {
        clock.move(1s);
        return !listener.heard.isEmpty();
    });
    hears({"|-||"});

    channel.subscribeNotifyTopic("other");
    EXPECT_EQ(channel.alreadySubscribeTopics(), QStringList({"hub", "other"}));
    channel.unsubscribeNotifyTopic("hub");
    EXPECT_EQ(channel.alreadySubscribeTopics(), QStringList({"other"}));
    subscribe({"other"}, false);
    eventsAre({7});
    publish("hub", "{}");
    const QByteArray longest = "{\"type\":3}" + QByteArray((64 << 10) - 10, ' ');
    for (const auto& payload : {QByteArray("[1]"), QByteArray("no json"), longest + ' ', longest})
        publish("other", payload);
    hears({"|3||"});
    publish("other", "{\"type\":2}");
    hears({"|2||"});
    subscribe({"other"}, true);
    eventsAre({0, 1, 7});
    hears({"|2||"});
    channel.closeNotify();
    publish("other", "{}");
    clock.move(1min);
    EXPECT_TRUE(listener.heard.isEmpty());
}

// Takes as long as a user would wait: the system's own clock can't be moved.
TEST_F(NotifyChannelTest, TellsALineThatDiedWithoutAWordFromAnIdleOne)
{
    const auto route = [](const QString& command) {
        simulator::onSide(simulator::Side::Cloud, [&] {
            ASSERT_EQ(QProcess::execute("ip", QProcess::splitCommand("route " + command)), 0);
        });
    };
    SimulatedHome home;
    subscribe({"hub"}, true);
    eventsAre({0, 1, 7});
    Broker broker;  // of all later sessions
    NotifyChannel idle;
    idle.subscribeNotifyTopic("hub");
    ASSERT_TRUE(broker.gets(connectSize));
    broker.line->write(QByteArray::fromHex("20020000 9003000101"));
    ASSERT_TRUE(until([&] { return !idle.missesNotifies(); }));

    route("add blackhole 10.77.0.1");
    channel.subscribeNotifyTopic("other");
    const auto inTime = [&](auto condition, std::chrono::seconds atMost) {
        return until([&] { return clock.move(1s), condition(); }, atMost);
    };
    EXPECT_TRUE(inTime([&] { return broker.connections > 1; }, 30s));
    eventsAre({3});
    channel.closeNotify();
    EXPECT_FALSE(inTime([&] { return idle.missesNotifies(); }, 1s));
    route("del blackhole 10.77.0.1");
}

TEST_F(NotifyChannelTest, ListenersMayLeaveAndGoWhileTheyAreTold)
{
    SimulatedHome home;
    auto gone = std::make_unique<Listener>();
    Listener last;
    listener.onMessage = [&] {
        channel.unsetNotifyDelegate(&listener);
        gone.reset();
    };
    channel.setNotifyDelegate(gone.get());
    channel.setNotifyDelegate(&last);
    channel.setNotifyDelegate(&last);
    publish("hub", "{}");
    subscribe({"hub"}, false);
    ASSERT_TRUE(until([&] { return last.heard.size() == 1; }));
    publish("hub", "{}");
    ASSERT_TRUE(until([&] { return last.heard.size() == 2; }));
    EXPECT_EQ(listener.heard.size(), 1);
}
