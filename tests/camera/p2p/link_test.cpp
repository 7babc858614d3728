#include "camera/p2p/p2p.h"
#include "camera/p2p/probe.h"
#include "platform/settings.h"
#include "simulator/cameras/line.h"
#include "support/home.h"
#include "support/loop.h"

#include <gtest/gtest.h>

#include <future>
#include <thread>

namespace {

using namespace p2p;
using namespace std::chrono_literals;

constexpr auto did = "abcd123efgh";
constexpr auto noSuchHost = "JABHLOBPFHCBMCEKFCEDAPIJKPDDAFCGLABLFDHKDL";  // no.such.host.invalid
// The same, then 10.77.0.4 and 10.77.0.5.
constexpr auto oneIsGone =
    "JABHLOBPFHCBMCEKFCEDAPIJKPDDAFCGLABLFDHKDLNODMHKCLEPLBMDHCDDLOEOBGGMIFDNACAMFFPHPP";
const st_P2P_DeviceId id{"ABCD", 123, "EFGH"};
const st_P2P_DeviceId otherId{"ABCD", 124, "EFGH"};

// A server, relay or camera that the test plays: it remembers what it hears and answers as it is told to.
class Actor {
public:
    Actor(const char* host, std::uint16_t port)
    {
        simulator::onSide(simulator::Side::Cloud, [&] {
            port_.emplace(line_, Address{simulator::hostOf(host), port},
                          [this](const Message& message, Address from) {
                              phone = from;
                              heard[message.type].push_back(message);
                              for (const auto& answer : answers[message.type])
                                  send(answer);
                          });
        });
    }

    Address address() const { return port_->address(); }
    void send(const Message& message) { send(message, phone); }
    void send(const Message& message, Address to) { port_->send(message, to); }
    int count(MessageType type) { return int(heard[type].size()); }
    bool hears(MessageType type, int times = 1)
    {
        return until([&] { return count(type) >= times; });
    }

    Address phone;
    std::map<MessageType, std::vector<Message>> heard;
    std::map<MessageType, std::vector<Message>> answers;

private:
    simulator::Line line_;
    std::optional<simulator::LinkPort> port_;
};

// A call that blocks, on a thread of its own.
class Call {
public:
    explicit Call(std::function<int(std::stop_token)> call)
        : result_(std::async(std::launch::async, std::move(call), stop.get_token()))
    {
    }
    ~Call() { stop.request_stop(); }

    bool hasEnded() const { return result_.wait_for(0s) == std::future_status::ready; }
    std::optional<int> result() const
    {
        return until([this] { return hasEnded(); }) ? std::optional(result_.get()) : std::nullopt;
    }

    std::stop_source stop;

private:
    std::shared_future<int> result_;
};

Call connecting(int flags)
{
    return Call([flags](std::stop_token stop) { return P2P_ConnectByDID(did, flags, 0, stop); });
}

Message data(int index, const QByteArray& payload)
{
    return {.type = MSG_DRW, .rest = QByteArray::fromHex("d10100") + char(index) + payload};
}

struct Stage {
    Stage()
    {
        for (auto& server : servers)
            server.answers[MSG_HELLO] = {{.type = MSG_HELLO_ACK, .address = {0x01020304, 5000}}};
        camera.answers[MSG_PUNCH_PKT] = {{.type = MSG_P2P_RDY, .id = id}};
    }

    // The handle of a session, by way of a punched hole.
    int open()
    {
        servers[0].answers[MSG_P2P_REQ] = {{.type = MSG_PUNCH_TO, .address = camera.address()}};
        return connecting(0).result().value_or(TimeOut);
    }

    platform::HandClock clock;
    Actor servers[3] = {{"10.77.0.3", serverPort}, {"10.77.0.4", serverPort}, {"10.77.0.5", serverPort}};
    Actor search{"0.0.0.0", lanSearchPort};
    Actor camera{"10.77.0.12", 0};
    Actor relay{"10.77.0.6", 0};
    Actor stranger{"10.77.0.66", serverPort};
};

class CameraLink : public testing::Test, public Stage {
protected:
    CameraLink() { prepare(); }
    ~CameraLink() override { P2P_ForceClose(handle); }

    // Also what an earlier call has sent, and the server hasn't read yet.
    void forgetAll(Actor& server)
    {
        stranger.send({MSG_ALIVE}, server.address());
        ASSERT_TRUE(server.hears(MSG_ALIVE));
        server.heard.clear();
    }

    // Returns when the connect has handled all that was sent to it so far.
    void meetConnect(Address phone)
    {
        const int before = stranger.count(MSG_PUNCH_PKT);
        stranger.send({.type = MSG_PUNCH_PKT, .id = id}, phone);
        ASSERT_TRUE(stranger.hears(MSG_PUNCH_PKT, before + 1));
    }

    // The same for a session.
    void meetSession()
    {
        const int before = camera.count(MSG_ALIVE_ACK);
        camera.send({MSG_ALIVE});
        ASSERT_TRUE(camera.hears(MSG_ALIVE_ACK, before + 1));
    }

    std::pair<int, std::string> read(int length, int timeOut = 5000)
    {
        std::string bytes(length, '\0');
        const int result = P2P_Read(handle, 1, bytes.data(), &length, timeOut);
        return {result, bytes.substr(0, length)};
    }

    static std::pair<int, std::string> got(int result, const std::string& bytes) { return {result, bytes}; }
    int state() const { return P2P_Query_Buffer(handle, 0, nullptr, nullptr); }

    int handle = -1;
};

TEST(CameraLinkAtFirst, WantsToBeInitializedOnce)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // a new process
    const auto begin = [] {
        std::stop_source source;
        for (const int result :
             {P2P_NetworkDetect(nullptr, 0), P2P_ConnectByDID("", 0, 0), P2P_Connect("A", 1, "B", 0, 0, ""),
              P2P_Connect_Break(source), P2P_Send(1, 0, "x", 1), P2P_Read(1, 0, nullptr, nullptr, 0),
              P2P_Query_Buffer(1, 0, nullptr, nullptr), P2P_Check(1, nullptr), P2P_Close(1),
              P2P_ForceClose(1)})
            EXPECT_EQ(result, NotInitialized);
        EXPECT_EQ(P2P_Initialize(platform::settingText("camera.servers").toStdString()), Success);
        EXPECT_EQ(P2P_Initialize("JPFLLOEABOCHMIEC"), AlreadyInitialized);
        EXPECT_EQ(Stage().open(), 1);
        P2P_ForceClose(1);
        std::_Exit(testing::Test::HasFailure());
    };
    EXPECT_EXIT(begin(), testing::ExitedWithCode(0), "");
}

TEST_F(CameraLink, ProbesHowTheServersSeeThePhone)
{
    Actor otherPort("10.77.0.3", 0);
    const struct {
        std::vector<std::pair<Actor*, std::uint16_t>> answers;  // who, and the port that it has seen
        int type;
    } cases[] = {
        {{{&servers[0], 7}}, 0},
        {{{&servers[0], 7}, {&stranger, 8}, {&servers[1], 7}}, 2},
        {{{&servers[0], 7}, {&servers[1], 8}, {&servers[2], 8}}, 3},
        {{{&otherPort, 9}, {&servers[0], 7}, {&servers[1], 7}, {&servers[2], 7}}, 1},
        {{}, 0},
    };
    for (auto& server : servers)
        server.answers.clear();
    for (const auto& [answers, type] : cases) {
        forgetAll(servers[2]);
        st_P2P_NetworkInfo info;
        Call probe([&](std::stop_token stop) { return P2P_NetworkDetect(&info, 20000, stop); });
        ASSERT_TRUE(servers[2].hears(MSG_HELLO));
        for (const auto& [actor, port] : answers)
            actor->send({.type = MSG_HELLO_ACK, .address = {0x01020304, port}}, servers[2].phone);
        // The socket is empty when the kernel's table says so.
        ASSERT_TRUE(until([&] {
            QFile table("/proc/net/udp");
            return table.open(QFile::ReadOnly) &&
                   !QString(table.readAll()).contains(QRegularExpression(":4E20 \\S+ \\S+ \\S+:0*[1-9A-F]"));
        }));
        ASSERT_TRUE(until([&] { return clock.move(500ms), probe.hasEnded(); }));
        EXPECT_EQ(probe.result(), Success);
        EXPECT_EQ(info.NATType, type);
        EXPECT_TRUE(info.namesResolved);
        EXPECT_EQ(info.internet && info.serverHello, !answers.empty());
        EXPECT_EQ(info.MyWanIP, answers.empty() ? "0.0.0.0" : "1.2.3.4");
        EXPECT_EQ(info.MyLanIP, answers.empty() ? "0.0.0.0" : "10.77.0.1");
    }

    // A server that goes on answering from another port is no reason to wait for longer.
    const auto limit = platform::now() + 7s;
    forgetAll(servers[2]);
    st_P2P_NetworkInfo late;
    Call probe([&](std::stop_token stop) { return P2P_NetworkDetect(&late, 20000, stop); });
    ASSERT_TRUE(servers[2].hears(MSG_HELLO));
    EXPECT_TRUE(until([&] {
        otherPort.send({.type = MSG_HELLO_ACK, .address = {0x01020304, 9}}, servers[2].phone);
        if (platform::now() < limit)  // there the clock stands: the probe's thread may see it late
            clock.move(200ms);
        return probe.hasEnded();
    }));

    QUdpSocket taken;
    taken.bind(QHostAddress::AnyIPv4, 20000, QUdpSocket::DontShareAddress);
    st_P2P_NetworkInfo info;
    EXPECT_EQ(P2P_NetworkDetect(&info, 20000), NoSocket);
    EXPECT_EQ(P2P_ConnectByDID(did, 0, 20000), NoSocket);
    EXPECT_EQ(P2P_NetworkDetect(nullptr, 0), InvalidParameter);
}

TEST_F(CameraLink, ProbesAgainAfterADay)
{
    int hellos = 0;
    for (const auto& [pause, probes] : {std::pair(0h, true), {23h, false}, {2h, true}}) {
        clock.move(pause);
        P2P_ForceClose(open());
        EXPECT_EQ(servers[0].count(MSG_HELLO), hellos += 1 + probes);
    }
}

TEST_F(CameraLink, RefusesBadIdsAndUnknownServers)
{
    for (const auto* bad : {"ABCD-123456-EFGH-7", "ABCDEFGH-1-A", "A-1-ABCDEFGH", ""})
        EXPECT_EQ(P2P_ConnectByDID(bad, LanSearch, 0), InvalidId) << bad;
    EXPECT_EQ(P2P_Connect("A", -1, "B", 0, 0, ""), InvalidId);

    const auto askAt = [](const char* serverString) {
        return Call([=](auto stop) {
            return P2P_Connect("ABCD", 123, "EFGH", OnlineDetectOnly, 0, serverString, stop);
        });
    };
    EXPECT_EQ(askAt(noSuchHost).result(), NameNotResolved);
    EXPECT_TRUE(Servers::resolve(oneIsGone, {}).include(servers[2].address()));
    // The clock stands: the probe waits for nobody whom it couldn't ask.
    for (const auto* names : {noSuchHost, oneIsGone})
        EXPECT_EQ(Call([=](auto stop) { return probeNetwork(names, 0, stop).result; }).result(), Success);
    Actor foreign("10.77.0.22", serverPort);
    foreign.answers[MSG_P2P_REQ] = {{.type = MSG_P2P_REQ_ACK, .result = DeviceOnline}};
    EXPECT_EQ(askAt("MPBHLOFLFBGKNBFJBLFFEGIFLNGGAJGLLCEFEKDFGJJBHCCKGCAGOBINCCHJOKBJFN").result(), Success);
    EXPECT_EQ(servers[0].count(MSG_P2P_REQ), 0);
}

TEST_F(CameraLink, TriesEveryWayInTurnUntilItsTimeIsUp)
{
    const struct {
        int flags;
        platform::Ms time;
        int searches, requests, relayLists;
    } cases[] = {
        {LanSearch, 11900ms, 7, 9, 20},      {NoRelay, 4500ms, 0, 9, 0},
        {NoRelay | 2 << 1, 2000ms, 0, 4, 0}, {NoDirectPhase, 6000ms, 0, 0, 20},
        {OnlineDetectOnly, 5000ms, 0, 1, 0},
    };
    auto& server = servers[2];
    for (const auto& [flags, time, searches, requests, relayLists] : cases) {
        SCOPED_TRACE(flags);
        search.heard.clear();
        server.heard.clear();
        const auto tries = [&] {
            return std::array{search.count(MSG_LAN_BROADCAST), server.count(MSG_P2P_REQ),
                              server.count(MSG_LIST_REQ1)};
        };
        const auto call = connecting(flags);
        ASSERT_TRUE(until([&] { return tries() != std::array{0, 0, 0}; }));
        clock.move(time - 1ms);
        EXPECT_TRUE(until([&] { return tries() == std::array{searches, requests, relayLists}; }));
        EXPECT_FALSE(call.hasEnded());
        clock.move(1ms);
        EXPECT_EQ(call.result(), TimeOut);
    }
}

TEST_F(CameraLink, TakesTheServersFirstDefiniteAnswer)
{
    const std::pair<std::vector<std::int8_t>, int> cases[] = {
        {{-1}, InvalidId},  {{-3}, InvalidPrefix}, {{-2, -2}, NotOnline}, {{-2, 0}, TimeOut},
        {{0, -2}, TimeOut}, {{-2, -1}, InvalidId}, {{0, -1}, TimeOut},    {{9}, InvalidParameter},
    };
    for (const auto& [answers, result] : cases) {
        forgetAll(servers[2]);
        const auto call = connecting(0);
        ASSERT_TRUE(servers[2].hears(MSG_P2P_REQ));
        const auto phone = servers[2].phone;
        stranger.send({.type = MSG_P2P_REQ_ACK, .result = UnknownPrefix}, phone);
        for (size_t i = 0; i < answers.size(); ++i)
            servers[i].send({.type = MSG_P2P_REQ_ACK, .result = answers[i]}, phone);
        if (result == TimeOut || result == NotOnline) {
            meetConnect(phone);
            clock.move(result == TimeOut ? 8300ms
                                         : 2300ms);  // with an answer the direct phase runs twice as fast
        }
        EXPECT_EQ(call.result(), result) << int(answers[0]);
    }
}

TEST_F(CameraLink, FindsTheCameraAtHomeAmongOthers)
{
    const auto call = connecting(LanSearch);
    ASSERT_TRUE(search.hears(MSG_LAN_BROADCAST));
    for (const auto type : {MSG_PUNCH_PKT, MSG_P2P_RDY, MSG_RLY_RDY, MSG_PUNCH_TO, MSG_DEV_LGN_ACK_CRC})
        stranger.send({.type = type, .id = otherId, .address = stranger.address()}, search.phone);
    servers[0].send({.type = MSG_DEV_LGN_ACK_CRC, .rest = "x"}, search.phone);
    camera.send({.type = MSG_PUNCH_PKT, .id = id}, search.phone);
    handle = call.result().value();
    EXPECT_TRUE(stranger.heard.empty());
    EXPECT_EQ(servers[0].count(MSG_P2P_REQ), 0);

    clock.move(3s);
    st_P2P_SessionInfo info;
    ASSERT_EQ(P2P_Check(handle, &info), Success);
    EXPECT_EQ(info.DID, "ABCD-000123-EFGH");
    EXPECT_EQ(info.RemoteAddr, camera.address());
    EXPECT_EQ(info.MyLocalAddr, search.phone);
    EXPECT_EQ(info.ConnectTime, 3u);
    EXPECT_EQ(info.ConnectionMode, 0);
}

// The login goes to whoever knows the camera's id, so nobody is told it who was sent by no server.
TEST_F(CameraLink, ShowsTheIdOnlyToWhomAServerOrAListedRelayNames)
{
    Actor otherPort("10.77.0.4", 0), unasked("10.77.0.7", 0), relaysOtherPort("10.77.0.6", 0);
    const Message to{.type = MSG_RLY_TO, .address = stranger.address(), .magicWord = 5};
    const std::tuple<int, Actor*, MessageType> phases[] = {{LanSearch, &search, MSG_LAN_BROADCAST},
                                                           {0, &servers[2], MSG_P2P_REQ},
                                                           {NoDirectPhase, &servers[2], MSG_LIST_REQ1}};
    for (const auto& [flags, actor, message] : phases) {
        SCOPED_TRACE(flags);
        stranger.heard.clear();
        actor->heard.clear();
        const auto call = connecting(flags);
        ASSERT_TRUE(actor->hears(message));
        const auto phone = actor->phone;
        stranger.send({.type = MSG_LIST_REQ_ACK, .relays = {stranger.address()}}, phone);
        for (auto* nobody : {&stranger, &relaysOtherPort, &unasked, &camera})
            nobody->send(to, phone);
        meetConnect(phone);
        EXPECT_EQ(stranger.count(MSG_RLY_PKT), 0);

        servers[0].send({.type = MSG_LIST_REQ_ACK, .relays = {relay.address()}}, phone);
        meetConnect(phone);
        int heard = 0;
        for (auto* trusted : {&servers[0], &otherPort, &relay, &relaysOtherPort}) {
            trusted->send(to, phone);
            EXPECT_TRUE(stranger.hears(MSG_RLY_PKT, heard += 4));
        }
    }
}

TEST_F(CameraLink, RepeatsEachStepToARelayAndFallsBackOnTheEighth)
{
    Actor lastResort("10.77.0.7", 0);
    std::vector<Address> relays(7, relay.address());
    relays.push_back(lastResort.address());
    servers[0].answers[MSG_LIST_REQ1] = {{MSG_LIST_REQ_ACK}};  // it has none
    auto& server = servers[1];
    server.answers[MSG_LIST_REQ1] = {{.type = MSG_LIST_REQ_ACK, .relays = relays}};
    const auto call = connecting(NoDirectPhase);
    ASSERT_TRUE(relay.hears(MSG_RLY_HELLO, 7) && lastResort.hears(MSG_RLY_HELLO));
    stranger.send({MSG_RLY_HELLO_ACK}, relay.phone);
    relay.send({MSG_RLY_HELLO_ACK});
    ASSERT_TRUE(relay.hears(MSG_RLY_PORT));
    clock.move(600ms);
    ASSERT_TRUE(relay.hears(MSG_RLY_PORT, 2));

    stranger.send({.type = MSG_RLY_PORT_ACK, .magicWord = 66, .relayPort = 66}, relay.phone);
    relay.send({.type = MSG_RLY_PORT_ACK, .magicWord = 77, .relayPort = 4000});
    ASSERT_TRUE(server.hears(MSG_RLY_REQ));
    clock.move(600ms);
    ASSERT_TRUE(server.hears(MSG_RLY_REQ, 2));
    EXPECT_EQ(server.heard[MSG_RLY_REQ][1].address, (Address{relay.address().host, 4000}));
    EXPECT_EQ(server.heard[MSG_RLY_REQ][1].magicWord, 77u);

    servers[0].answers[MSG_LIST_REQ1] = {{.type = MSG_LIST_REQ_ACK, .relays = {relay.address()}}};
    server.send({MSG_RLY_REQ_ACK});
    meetConnect(server.phone);
    clock.move(600ms);
    ASSERT_TRUE(lastResort.hears(MSG_RLY_HELLO, 2));
    EXPECT_EQ(relay.count(MSG_RLY_HELLO), 7);

    server.send({.type = MSG_RLY_TO, .address = lastResort.address(), .magicWord = 88});
    ASSERT_TRUE(lastResort.hears(MSG_RLY_PKT, 4));
    EXPECT_EQ(lastResort.heard[MSG_RLY_PKT][3].magicWord, 88u);
    lastResort.send({.type = MSG_RLY_RDY, .id = id});
    st_P2P_SessionInfo info;
    ASSERT_EQ(P2P_Check(handle = call.result().value(), &info), Success);
    EXPECT_EQ(info.RemoteAddr, lastResort.address());
    EXPECT_EQ(info.ConnectionMode, 1);
    EXPECT_EQ(stranger.count(MSG_RLY_PORT), 0);
}

// The clock stands, so nothing but the break can end them.
TEST_F(CameraLink, IsBrokenInEveryPhaseWithoutHarmToOthers)
{
    std::stop_source early;
    EXPECT_EQ(P2P_Connect_Break(early), Success);
    EXPECT_EQ(P2P_ConnectByDID(did, LanSearch, 0, early.get_token()), ConnectBroken);

    const auto other = connecting(LanSearch);
    ASSERT_TRUE(search.hears(MSG_LAN_BROADCAST));
    const auto otherPhone = search.phone;
    const std::tuple<int, Actor*, MessageType> phases[] = {
        {LanSearch, &search, MSG_LAN_BROADCAST},     {0, &servers[2], MSG_P2P_REQ},
        {NoDirectPhase, &servers[2], MSG_LIST_REQ1}, {OnlineDetectOnly, &servers[2], MSG_P2P_REQ},
        {LanSearch, &servers[2], MSG_HELLO},
    };
    for (const auto& [flags, actor, message] : phases) {
        actor->heard.clear();
        if (message == MSG_HELLO) {  // a probe that waits
            prepare();
            actor->answers.clear();
        }
        auto call = connecting(flags);
        ASSERT_TRUE(actor->hears(message));
        P2P_Connect_Break(call.stop);
        EXPECT_EQ(call.result(), ConnectBroken) << flags;
    }
    camera.send({.type = MSG_P2P_RDY, .id = id}, otherPhone);
    EXPECT_GE(handle = other.result().value(), 0);
}

TEST_F(CameraLink, HandsOutHandlesInACircleAsLongAsThereAreAny)
{
    handle = open();
    servers[0].answers.erase(MSG_P2P_REQ);
    servers[0].heard.clear();
    {
        std::deque<Call> calls;
        for (int i = 1; i <= 255; ++i) {
            calls.emplace_back([](auto stop) { return P2P_ConnectByDID(did, 0, 0, stop); });
            ASSERT_TRUE(servers[0].hears(MSG_P2P_REQ, i));
        }
        EXPECT_EQ(P2P_ConnectByDID(did, 0, 0), TooManySessions);
        EXPECT_EQ(P2P_Close((handle + 1) % 256), InvalidHandle) << "it still connects";
    }
    const int next = open();
    EXPECT_EQ(next, (handle + 1) % 256);
    P2P_ForceClose(next);
}

TEST_F(CameraLink, ChecksArgumentsBeforeTheHandle)
{
    char byte = 0;
    int length = 1;
    for (const int result : {P2P_Send(300, 8, "x", 1), P2P_Send(300, 0, nullptr, 1), P2P_Send(300, 0, "x", 0),
                             P2P_Read(300, -1, &byte, &length, 0), P2P_Read(300, 0, nullptr, &length, 0),
                             P2P_Query_Buffer(300, 8, nullptr, nullptr), P2P_Check(300, nullptr)})
        EXPECT_EQ(result, InvalidParameter);
    for (const int result : {P2P_Send(256, 0, "x", 1), P2P_Read(5, 0, &byte, &length, 0), P2P_Close(-1)})
        EXPECT_EQ(result, InvalidHandle);
    EXPECT_EQ(length, 0);
}

TEST_F(CameraLink, ReadsWhatHasComeAlsoAfterTheCameraHasClosed)
{
    handle = open();
    stranger.send(data(0, "forged"), camera.phone);
    stranger.send({MSG_CLOSE}, camera.phone);
    camera.send(data(1, "def"));
    camera.send(data(0, "abc"));
    EXPECT_EQ(read(2), got(Success, "ab"));
    EXPECT_EQ(read(1, 0), got(TimeOut, "c"));
    std::uint32_t unread = 0;
    P2P_Query_Buffer(handle, 1, nullptr, &unread);
    EXPECT_EQ(unread, 3u);
    EXPECT_EQ(read(9, 20), got(TimeOut, "def"));

    camera.send(data(2, "ghi"));
    camera.send(data(4, "behind a gap"));
    camera.send({MSG_CLOSE});
    ASSERT_TRUE(until([&] { return state() == ClosedByRemote; }));
    EXPECT_EQ(read(1), got(Success, "g"));
    EXPECT_EQ(read(9), got(Success, "hi"));
    EXPECT_EQ(read(9), got(ClosedByRemote, ""));
    EXPECT_EQ(P2P_Send(handle, 0, "x", 1), ClosedByRemote);
    EXPECT_EQ(P2P_Close(handle), Success);
    EXPECT_EQ(state(), InvalidHandle);
}

TEST_F(CameraLink, GivesUpASilentCameraButNotForALeapOfTheClock)
{
    handle = open();
    meetSession();
    const int alives = camera.count(MSG_ALIVE);
    clock.move(1h);
    ASSERT_TRUE(camera.hears(MSG_ALIVE, alives + 2));
    EXPECT_EQ(state(), Success);

    const Call reader([&](auto) { return read(1, 60000).first; });
    EXPECT_TRUE(until([&] {
        stranger.send({MSG_ALIVE}, camera.phone);
        clock.move(1s);
        return state() == ClosedByTimeOut;
    }));
    EXPECT_GE(camera.count(MSG_ALIVE), alives + 6);
    EXPECT_EQ(reader.result(), ClosedByTimeOut);
}

TEST_F(CameraLink, ClosesWhenAllHasArrivedOrAtOnce)
{
    for (const auto* ending : {"acknowledged", "forced", "vanished"}) {
        SCOPED_TRACE(ending);
        camera.heard.clear();
        handle = open();
        const Call reader([&](auto) { return read(1, 60000).first; });
        EXPECT_EQ(P2P_Send(handle, 0, "bye", 3), 3);
        const Call closer([&](auto) { return P2P_Close(handle); });
        EXPECT_EQ(reader.result(), ClosedByCaller);
        ASSERT_TRUE(camera.hears(MSG_DRW));
        meetSession();
        EXPECT_FALSE(closer.hasEnded());
        if (ending[0] == 'a')
            camera.send({.type = MSG_DRW_ACK, .rest = QByteArray::fromHex("d100 0001 0000")});
        else if (ending[0] == 'f')
            P2P_ForceClose(handle);
        else
            until([&] { return clock.move(1s), closer.hasEnded(); });
        EXPECT_EQ(closer.result(), Success);
        EXPECT_TRUE(camera.hears(MSG_CLOSE));
    }
}

// Against the simulated cameras; ten at a time, each with a reader and a writer that the end takes by
// surprise.
TEST(CameraLinks, LeaveNothingBehindAfterTwoHundredSessions)
{
    SimulatedHome home;
    prepare();
    const auto use = [](int round) {
        std::stop_source source;
        std::jthread breaker([&] {
            if (round % 4 == 0)
                P2P_Connect_Break(source);
        });
        const int handle = P2P_ConnectByDID("HOMECAM-000101-DOORS", LanSearch, 0, source.get_token());
        EXPECT_TRUE(handle >= 0 || (round % 4 == 0 && handle == ConnectBroken)) << handle;
        const auto request = QByteArray::fromHex("010a 0000 0100 0000 78");
        const std::jthread writer([&] {
            while (P2P_Send(handle, 0, request.data(), int(request.size())) > 0)
                std::this_thread::sleep_for(2ms);
        });
        const auto read = [handle](int channel) {
            char bytes[8];
            int length = sizeof bytes;
            return P2P_Read(handle, channel, bytes, &length, 60000);
        };
        const std::jthread reader([&] { EXPECT_LT(read(1), TimeOut); });
        EXPECT_EQ(read(0), handle >= 0 ? Success : InvalidHandle);
        P2P_ForceClose(handle);
    };
    const auto held = [] {
        return std::pair(QDir("/proc/self/fd").count(), QDir("/proc/self/task").count());
    };
    use(1);
    home.call("camera");
    const auto before = held();
    for (int round = 0; round < 200; round += 10) {
        std::vector<std::jthread> users;
        for (int i = 0; i < 10; ++i)
            users.emplace_back(use, round + i);
    }
    EXPECT_TRUE(until([&] { return held() <= before; }));
    EXPECT_TRUE(until([&] { return home.call("camera")["sessions"] == 0; }));
}

}  // namespace
