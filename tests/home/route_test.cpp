#include "home/route.h"

#include "model/login.h"
#include "platform/http.h"
#include "support/signedinhome.h"

using namespace home;

namespace {

struct Reports : cloud::KRNotifyCallbackDelegate, platform::Owner {
    void didReceiveNotifyMessageAtPointPath(const QString& pointPath, std::optional<int>,
                                            const QString& command, const QString&) override
    {
        heard += pointPath + ' ' + command;
    }
    QStringList heard;
};

class RouteTest : public SignedInHome {
protected:
    RouteTest()
    {
        loadAll();
        data.setNotifyDelegate(&reports);
        follow({"5d1f0a6c7b2e4f01", "5d1f0a6c7b2e4f02"});
    }
    ~RouteTest() override { data.closeNotify(); }

    bool send(const QString& epId, int dpId, const QString& command)
    {
        const auto device = cache.getDeviceWithEpId(epId);
        device->dpid = dpId;
        device->dpCommand = command;
        return answerTo([&](cloud::Done done) { route(*device, done); }).ok;
    }
    // Taps, as a page gives them: with one record, and without waiting.
    void give(int dpId, bool on)
    {
        const auto device = cache.getDeviceWithEpId(wallSwitch);
        device->dpid = dpId;
        device->dpCommand = on ? R"({"sw":true})" : R"({"sw":false})";
        route(*device, [=, this](const cloud::Answer& answer) {
            answers += QString("%1 %2 %3").arg(dpId).arg(on ? "on" : "off", answer.ok ? "taken" : "failed");
        });
    }
    // What the switch has done since the last question.
    QStringList done()
    {
        QStringList done;
        for (const auto& report : std::exchange(reports.heard, {}))
            done += report.section('/', 2).remove(R"({"sw":)").remove('}');
        return done;
    }
    QJsonArray commandsOf(const QString& id) { return home.call("commands", {{"hub", id}}).toArray(); }

    Reports reports;
    QStringList answers;
    const QString purifier = "00124b0000000101";  // behind the other hub
};

}  // namespace

TEST_F(RouteTest, TakesTheShortestWay)
{
    const QString switchPath = "5d1f0a6c7b2e4f01/00124b0000000001/1 ";
    const QString purifierPath = "5d1f0a6c7b2e4f02/00124B0000000101/1 ";
    const auto isHeard = [&](const QString& path, const QString& command) {
        return until([&] { return reports.heard.contains(path + command); });
    };
    EXPECT_TRUE(send(wallSwitch, 1, R"({"sw":true})"));
    EXPECT_TRUE(isHeard(switchPath, R"({"sw":true})"));
    EXPECT_TRUE(commandsOf(hub).isEmpty());  // it went through the cloud

    hear(hub);
    hear(otherHub);
    EXPECT_TRUE(send(wallSwitch, 1, R"({"sw":false})"));
    EXPECT_TRUE(isHeard(switchPath, R"({"sw":false})"));
    const QJsonValue datagram = commandsOf(hub)[0];
    EXPECT_EQ(datagram["way"], "coap");
    EXPECT_EQ(datagram["app_token"].toString(), preferences.userToken());
    EXPECT_TRUE(send(purifier, 1, R"({"power":false})"));
    EXPECT_TRUE(isHeard(purifierPath, R"({"power":false})"));
    const QJsonValue post = commandsOf(otherHub)[0];
    EXPECT_EQ(post["way"], "http");
    EXPECT_TRUE(post["user_token"].isUndefined());
}

TEST_F(RouteTest, TellsWhetherTheCommandWasTaken)
{
    EXPECT_FALSE(send(wallSwitch, 99, R"({"sw":true})"));  // refused by the cloud
    EXPECT_FALSE(send(wallSwitch, 1, "sw"));
    hear(hub);
    hear(otherHub);
    for (const auto& id : {hub, otherHub})
        home.call("spoilCommands", {{"hub", id}, {"refuse", 403}});
    EXPECT_FALSE(send(wallSwitch, 1, R"({"sw":true})"));
    EXPECT_FALSE(send(purifier, 1, R"({"power":true})"));
    home.call("spoilCommands", {{"hub", hub}, {"lose", 9}});
    bool isAnswered = false;
    route(*cache.getDeviceWithEpId(wallSwitch), [&](const cloud::Answer& answer) {
        EXPECT_FALSE(answer.ok);
        isAnswered = true;
    });
    clock.move(2500ms);
    EXPECT_TRUE(until([&] { return isAnswered; }));
}

TEST_F(RouteTest, DoesNothingLaterThatHasBeenGivenUp)
{
    EXPECT_TRUE(send(wallSwitch, 1, R"({"sw":true})"));
    EXPECT_TRUE(until([&] { return done() == QStringList{"1 true"}; }));
    const auto wayOut = [](const char* change) {
        ASSERT_EQ(QProcess::execute("ip", {"route", change, "blackhole", "10.77.0.2"}), 0);
    };
    wayOut("add");
    give(1, false);
    int turns = 0;
    EXPECT_TRUE(until([&] { return ++turns > 20; })) << "it is on its way";
    clock.move(10s);
    EXPECT_TRUE(until([&] { return answers == QStringList{"1 off failed"}; }));
    wayOut("del");
    EXPECT_FALSE(until([&] { return !done().isEmpty(); }, 1s));
}

TEST_F(RouteTest, QuickTapsArriveInOrder)
{
    const auto comes = [&](int count) { return until([&] { return reports.heard.size() == count; }); };
    home.call("fault", {{"path", "/datapoint/publish"}, {"late", 300}, {"times", 1}});
    for (const bool on : {true, false, true})
        give(1, on);
    ASSERT_TRUE(comes(3));
    EXPECT_EQ(done(), QStringList({"1 true", "1 false", "1 true"})) << "through the cloud";

    // A lost packet takes its time on the long way.
    home.call("fault", {{"path", "/datapoint/publish"}, {"hold", true}, {"times", 1}});
    for (const bool on : {false, true})
        give(1, on);
    ASSERT_TRUE(comes(1));
    clock.move(2900ms);
    EXPECT_EQ(platform::requestsUnderWay(), 1);
    clock.move(100ms);
    ASSERT_TRUE(comes(2));
    EXPECT_EQ(done(), QStringList({"1 false", "1 true"}));
    home.call("fault", {{"path", "/datapoint/publish"}});

    // The first way is slower than the second.
    home.call("fault", {{"path", "/datapoint/publish"}, {"late", 300}, {"times", 1}});
    give(1, false);
    hear(hub);
    give(1, true);
    ASSERT_TRUE(comes(2));
    EXPECT_EQ(done(), QStringList({"1 false", "1 true"})) << "from the cloud to the hub";

    // The hub misses one, which is sent again.
    home.call("spoilCommands", {{"hub", hub}, {"lose", 1}});
    give(1, false);
    settle();
    give(1, true);
    give(2, true);
    ASSERT_TRUE(comes(1));
    EXPECT_EQ(done(), QStringList("2 true")) << "another data point doesn't wait";
    clock.move(500ms);
    ASSERT_TRUE(comes(2));
    EXPECT_EQ(done(), QStringList({"1 false", "1 true"}));
}

TEST_F(RouteTest, ACommandWaitsForALostPacketAtMostAlsoBeyondALogOut)
{
    const auto token = preferences.userToken();
    hear(hub);
    home.call("spoilCommands", {{"hub", hub}, {"loseAnswers", 99}});
    for (const bool on : {true, false, true})
        give(1, on);
    bool hadTurns = false;
    afterCommands([&] {
        EXPECT_EQ(model::Login::atWork().token, token);
        hadTurns = true;
    });
    preferences.logOut();
    for (const auto* sent : {R"({"sw":true})", R"({"sw":false})", R"({"sw":true})"}) {
        QJsonArray commands;
        EXPECT_TRUE(until([&] { return !(commands = commandsOf(hub)).isEmpty(); })) << sent;
        EXPECT_EQ(commands.size(), 1);
        const QJsonValue command = commands.first();
        EXPECT_EQ(command["command"], sent);
        EXPECT_EQ(command["app_token"], token);
        clock.move(1400ms);
        EXPECT_TRUE(commandsOf(hub).isEmpty() && !hadTurns);
        clock.move(100ms);
    }
    EXPECT_TRUE(hadTurns);
    clock.move(2500ms);
    EXPECT_TRUE(until([&] { return answers.size() == 3; }));
    afterCommands([&] { hadTurns = false; });
    EXPECT_FALSE(hadTurns) << "none is waiting";
}
