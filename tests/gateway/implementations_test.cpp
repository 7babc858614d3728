#include "gateway/socketimplementation.h"
#include "gateway/timerimplementation.h"
#include "support/loop.h"

#include <gtest/gtest.h>

#include <QTcpServer>
#include <QTcpSocket>
#include <QUdpSocket>

using namespace std::chrono_literals;

namespace {

const QString here = "127.0.0.1";

}  // namespace

TEST(SocketImplementationTest, HandsOverAsManyBytesAsAreAskedFor)
{
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress(here)));
    SocketImplementation socket(here, server.serverPort(), socket_tcp);
    QList<int> statuses, written;
    QByteArrayList heard;
    socket.onStatus = [&](int status) { statuses += status; };
    socket.onWritten = [&](int result) { written += result; };
    socket.onRead = [&](int result, const QByteArray& data) {
        heard += QByteArray::number(result) + data;
        socket.setReadLength(heard.size() == 1 ? 3 : 2);
    };
    EXPECT_EQ(socket.send("early"), 1);
    EXPECT_EQ(socket.start(), 0);
    ASSERT_TRUE(until([&] { return server.hasPendingConnections() && !statuses.isEmpty(); }));
    auto* peer = server.nextPendingConnection();
    EXPECT_EQ(socket.send("hello"), 0);
    ASSERT_TRUE(until([&] { return peer->bytesAvailable() == 5; }));
    peer->write("abbbccd");
    peer->disconnectFromHost();
    ASSERT_TRUE(until([&] { return heard.size() == 4; }));
    EXPECT_EQ(heard, QByteArrayList({"0a", "0bbb", "0cc", "1"}));
    EXPECT_EQ(socket.send("late"), 1);
    socket.close();
    EXPECT_EQ(socket.start(), 1);
    EXPECT_EQ(statuses, QList<int>({socket_connected, socket_was_closed}));
    EXPECT_EQ(written, QList<int>({1, 0, 1}));
}

TEST(SocketImplementationTest, TellsThatNobodyAnswers)
{
    SocketImplementation socket(here, 1, socket_tcp);
    int status = -1;
    socket.onStatus = [&](int s) { status = s; };
    socket.start();
    ASSERT_TRUE(until([&] { return status == socket_connect_failed; }));
    EXPECT_EQ(socket.result(), -1);
}

TEST(SocketImplementationTest, SharesNoPort)
{
    QUdpSocket peer;
    ASSERT_TRUE(peer.bind(QHostAddress(here)));
    QByteArrayList heard;
    const auto listen = [&](int result, const QByteArray& data) {
        heard += QByteArray::number(result) + data;
    };
    SocketImplementation taken(here, peer.localPort(), socket_udp);
    taken.onRead = listen;
    EXPECT_EQ(taken.start(), 1);
    EXPECT_EQ(heard, QByteArrayList{"-1"});

    EXPECT_EQ(taken.send("question"), 0);
    ASSERT_TRUE(until([&] { return peer.hasPendingDatagrams(); }));
    const quint16 port = peer.localPort();
    peer.close();
    SocketImplementation socket(here, port, socket_udp);
    socket.onRead = listen;
    EXPECT_EQ(socket.start(), 0);
    EXPECT_EQ(socket.send("one"), 0);  // to itself
    EXPECT_EQ(socket.send("two"), 0);
    ASSERT_TRUE(until([&] { return heard.size() == 3; }));
    EXPECT_EQ(heard, QByteArrayList({"-1", "0one", "0two"}));
}

TEST(TimerImplementationTest, RunsTenAtATime)
{
    platform::HandClock clock;
    TimerImplementation timer;
    static QList<int> fired;
    const auto note = [](TimerImplementation&, void* argument) { fired += *static_cast<int*>(argument); };
    int numbers[10];
    for (int i = 0; i < 10; ++i) {
        numbers[i] = i;
        EXPECT_EQ(timer.add(10 - i, note, &numbers[i]), i);
    }
    EXPECT_EQ(timer.add(1, note, numbers), -1);
    timer.cancel(note, &numbers[8]);
    clock.move(3s);
    EXPECT_EQ(fired, QList<int>({9, 7}));
    EXPECT_EQ(timer.add(1, note, &numbers[8]), 7);
    EXPECT_EQ(timer.add(0, note, numbers), -1);
    timer.cancel(note);
    clock.move(60s);
    EXPECT_EQ(fired.size(), 2);
}
