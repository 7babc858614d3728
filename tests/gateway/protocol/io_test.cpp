#include "gateway/protocol/socket.h"
#include "gateway/protocol/timers.h"
#include "support/home.h"
#include "support/loop.h"

#include <QTcpServer>

#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>
#include <atomic>

using namespace std::chrono_literals;

namespace {

std::vector<int> fired;  // by the input/output thread, which has rested when the clock's move returns

void note(timer_object*, void* argument)
{
    fired.push_back(*static_cast<int*>(argument));
}

TEST(Timers, TenAtATime)
{
    platform::HandClock clock;
    fired.clear();
    timer_object* timer = timer_new();
    int numbers[10];
    for (int i = 0; i < 10; ++i) {
        numbers[i] = i;
        EXPECT_EQ(set_a_timer(10 - i, note, &numbers[i]), i);
    }
    EXPECT_EQ(set_a_timer(1, note, numbers), -1);
    EXPECT_EQ(set_a_timer(0, note, numbers), -1);
    my_timer_cancel(note, &numbers[8]);
    clock.move(3s);
    EXPECT_EQ(fired, (std::vector{9, 7}));
    EXPECT_EQ(set_a_timer(1, note, &numbers[8]), 7);
    clock.move(1s);
    EXPECT_EQ(fired, (std::vector{9, 7, 6, 8}));
    my_timer_cancel(note, nullptr);
    clock.move(60s);
    EXPECT_EQ(fired.size(), 4u);
    EXPECT_EQ(timer_release(timer), 0);
}

TEST(Timers, FollowTheClockWhenItRunsAgain)
{
    std::atomic<bool> done = false;
    {
        platform::HandClock clock;
        io_run([&done] { io_after(10ms, [&done] { done = true; }); });
    }
    EXPECT_TRUE(until([&done] { return done.load(); }));
}

TEST(HeartbeatTimer, CountsUntilItIsReloaded)
{
    platform::HandClock clock;
    static std::vector<int> codes;
    codes.clear();
    const auto callback = [](void*, int code) { codes.push_back(code); };
    auto* timer = heartbeat_timer_new();
    io_run([&] {
        heartbeat_timer_start(timer, 5, 2, callback, nullptr);
        heartbeat_timer_start(timer, 1, 9, callback, nullptr);  // runs already
    });
    clock.move(9s);
    EXPECT_EQ(codes, std::vector{1});
    io_run([timer] { heartbeat_timer_reload(timer); });
    clock.move(60s);
    EXPECT_EQ(codes, (std::vector{1, 1, 1, 2}));
    io_run([timer] {
        heartbeat_timer_stop(timer);
        heartbeat_timer_release(timer);
    });
    EXPECT_EQ(codes.back(), 3);
}

struct Connection {
    std::atomic<int> status = -1;
    socket_object* socket = nullptr;

    Connection(const char* name, unsigned port)
    {
        io_run([&] {
            socket = socket_new(name, port, socket_tcp);
            socket_set_status_cb(
                socket,
                [](socket_object*, void* user, int status) {
                    static_cast<Connection*>(user)->status = status;
                },
                this);
            EXPECT_EQ(socket_start_tcp(socket), 0);
        });
    }
    ~Connection()
    {
        io_run([this] { socket_release(socket); });
    }
};

TEST(Socket, TellsHowTheConnectEnded)
{
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress("127.0.0.1")));
    Connection good("localhost", server.serverPort());
    EXPECT_TRUE(until([&] { return good.status == socket_connected; }));
    Connection unnamed("no such host", 1);
    EXPECT_TRUE(until([&] { return unnamed.status == socket_connect_failed; }));
    Connection refused("127.0.0.1", 1);
    EXPECT_TRUE(until([&] { return refused.status == socket_connect_failed; }));

    io_run([&] {
        EXPECT_EQ(socket_send(good.socket, "x", 1), 0);
        socket_close(good.socket);
        EXPECT_EQ(socket_send(good.socket, "x", 1), 1);
        EXPECT_EQ(socket_start_tcp(good.socket), 1);
    });
    EXPECT_EQ(good.status, socket_was_closed);
}

// A host whose queue is full answers nothing at all.
TEST(Socket, WaitsTwentySecondsForAConnection)
{
    platform::HandClock clock;
    const int deaf = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(deaf, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(deaf, 0), 0);
    getsockname(deaf, reinterpret_cast<sockaddr*>(&address), &size);
    const unsigned port = ntohs(address.sin_port);

    Connection first("127.0.0.1", port);
    ASSERT_TRUE(until([&] { return first.status == socket_connected; }));
    Connection second("127.0.0.1", port);
    io_run([] {});  // the connect has begun
    clock.move(19s);
    EXPECT_EQ(second.status, -1);
    clock.move(1s);
    EXPECT_EQ(second.status, socket_connect_failed);
    close(deaf);
}

}  // namespace
