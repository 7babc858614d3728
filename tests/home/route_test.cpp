#include "home/route.h"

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
    QJsonArray commandsOf(const QString& id) { return home.call("commands", {{"hub", id}}).toArray(); }

    Reports reports;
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
