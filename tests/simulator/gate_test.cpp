#include "simulator/gate.h"

#include "support/loop.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <gtest/gtest.h>

using simulator::Faults;
using simulator::Gate;
using namespace std::chrono_literals;

namespace {

// A server that answers each piece by the same in capitals, and a caller whose line to it leads through a
// gate.
class GateTest : public testing::Test {
protected:
    GateTest()
    {
        server.listen(QHostAddress::LocalHost);
        QObject::connect(&server, &QTcpServer::newConnection, &server, [this] {
            auto* peer = server.nextPendingConnection();
            QObject::connect(peer, &QTcpSocket::readyRead, peer, [this, peer] {
                const auto question = peer->readAll();
                asked += question;
                peer->write(question.toUpper());
            });
        });
        gate.emplace(QHostAddress::LocalHost, 0, server.serverPort());
    }

    void ask(const QByteArray& question)
    {
        if (caller.state() == QAbstractSocket::UnconnectedState)
            caller.connectToHost(QHostAddress::LocalHost, gate->port());
        caller.write(question);
    }

    bool answered(const QByteArray& answer)
    {
        return until([&] { return caller.bytesAvailable() >= answer.size(); }) && caller.readAll() == answer;
    }

    bool cut()
    {
        return until([&] { return caller.state() == QAbstractSocket::UnconnectedState; });
    }

    bool waits()
    {
        return until([&] { return gate->waiting() == 1; });
    }

    QTcpServer server;
    QByteArray asked;
    std::optional<Gate> gate;
    QTcpSocket caller;
};

}  // namespace

TEST_F(GateTest, DelaysBothWays)
{
    platform::HandClock clock;
    gate->set({.delay = 200ms});
    ask("one");
    ASSERT_TRUE(waits());
    clock.move(199ms);
    EXPECT_EQ(gate->waiting(), 1);
    clock.move(1ms);
    EXPECT_EQ(gate->waiting(), 0);
    ASSERT_TRUE(waits());
    EXPECT_EQ(asked, "one");
    clock.move(200ms);
    EXPECT_TRUE(answered("ONE"));
}

TEST_F(GateTest, HoldsUntilSetAnew)
{
    gate->set({.hold = true});
    ask("one");
    ASSERT_TRUE(waits());
    gate->set({.hold = true, .garble = true});
    EXPECT_EQ(gate->waiting(), 1);
    gate->set({});
    EXPECT_TRUE(answered("ONE"));
}

TEST_F(GateTest, PassesAHeldEndOnce)
{
    platform::HandClock clock;
    ask("one");
    ASSERT_TRUE(answered("ONE"));
    gate->set({.hold = true});
    caller.abort();
    ASSERT_TRUE(waits());
    gate->set({.delay = 10ms});
    clock.move(10ms);
    EXPECT_EQ(gate->waiting(), 0);
}

TEST_F(GateTest, CutsWithinAnAnswer)
{
    ask("one");
    ASSERT_TRUE(answered("ONE"));
    gate->set({.cutAfter = 5});
    ask("two");
    EXPECT_TRUE(cut());
    EXPECT_EQ(caller.readAll(), "TW");
}

TEST_F(GateTest, Garbles)
{
    gate->set({.garble = true});
    ask("one");
    ASSERT_TRUE(until([&] { return caller.bytesAvailable() == 3; }));
    EXPECT_EQ(asked, "one");
    EXPECT_NE(caller.readAll(), "ONE");
}

TEST_F(GateTest, RefusesAndOpensAgain)
{
    ask("one");
    ASSERT_TRUE(answered("ONE"));
    gate->set({.refuse = true});
    EXPECT_TRUE(cut());
    caller.connectToHost(QHostAddress::LocalHost, gate->port());
    EXPECT_TRUE(cut());
    EXPECT_EQ(caller.error(), QAbstractSocket::ConnectionRefusedError);
    gate->set({});
    ask("three");
    EXPECT_TRUE(answered("THREE"));
}
