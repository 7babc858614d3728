#include "home/zuvomodel.h"

#include "home/listedendpoint.h"
#include "support/signedinhome.h"

using namespace home;

namespace {

class HubWorkTest : public SignedInHome {
protected:
    HubWorkTest() { hear(hub); }

    HubAnswer work(const std::function<void(HubDone)>& start) { return ask<HubAnswer>(start); }
    // "1 16" for good and ended by event 16.
    std::string outcome(const std::function<void(HubDone)>& start)
    {
        const auto answer = work(start);
        return std::to_string(answer.ok) + ' ' + std::to_string(answer.event);
    }
    HubAnswer connect(ZuvoModel& model)
    {
        return work([&](HubDone done) { model.connectWithBlock(done); });
    }
    static EPDevice endPoint(const QString& gwId, const QString& epId)
    {
        EPDevice device;
        device.gwId = gwId;
        device.setEpId(epId);
        return device;
    }
    std::shared_ptr<ZuvoModel> model(const QString& gwId, const QString& appId = {})
    {
        ZuvoModel device;
        device.gwId = gwId;
        device.appId = appId;
        return ZuvoModel::zuvoWithDevice(device);
    }
    // The name of a hub in the cloud.
    QString nameInCloud(const QString& appId)
    {
        const auto hubs = foundBy<QList<cloud::GatewayBinding>>(
            [&](auto done) { user.search_gw(preferences.userToken(), done); });
        const auto found = std::ranges::find(*hubs, appId, &cloud::GatewayBinding::app_id);
        return found == hubs->end() ? QString() : found->gw_alias;
    }

    const QString accessId = "5d1f0a6c7b2e4f01";
};

}  // namespace

TEST_F(HubWorkTest, ChangesTheHubAndItsEndPoints)
{
    const auto living = model("a0b1c2d30001");
    const auto rename = [&](const QString& epId) {
        return [epId](HubDone done) { endPoint(hub, epId).updateAlias("灯", done); };
    };
    const auto remove = [&](const QString& epId) {
        return [living, epId](HubDone done) { living->deleteDevice(epId, done); };
    };
    const auto update = [&](const QString& alias) {
        return [living, alias](HubDone done) { living->updateAlias(alias, "new", done); };
    };
    // One right after the other, each over a connection of its own.
    EXPECT_EQ(outcome(rename(wallSwitch)), "1 16");
    EXPECT_EQ(outcome(rename("0000")), "0 17");
    EXPECT_EQ(outcome(remove("00124b0000000002")), "1 18");
    EXPECT_EQ(outcome(remove("00124b0000000002")), "0 19");
    EXPECT_EQ(outcome([&](HubDone done) {
                  rename(wallSwitch)(done);
                  sdk.searchClearGateway();
              }),
              "1 16");
    EXPECT_EQ(nameInCloud(accessId), "客厅主机");  // it isn't the end point's own
    hear(hub);

    const auto updated = work(update("主机"));
    EXPECT_TRUE(updated.ok);
    ASSERT_TRUE(updated.gateway);
    EXPECT_NE(updated.gateway->gwAppId, accessId);
    EXPECT_EQ(living->alias(), "主机");
    // The password that is remembered is no longer the hub's.
    EXPECT_EQ(outcome(update("客厅")), "0 13");
    EXPECT_EQ(living->alias(), "主机");
    preferences.setGwPwd("new", hub);
    ASSERT_TRUE(connect(*living).ok);
    EXPECT_TRUE(until([&] {
        const auto device = sdk.getEndPointWithEui(hub, wallSwitch);
        return device && device->name == "灯";
    }));
}

TEST_F(HubWorkTest, DoesOneThingAfterTheOther)
{
    const auto living = model("a0b1c2d30001");
    QStringList order;
    const auto note = [&](const QString& what) {
        return [&order, what](const HubAnswer& answer) { order += what + QString::number(answer.event); };
    };
    endPoint(hub, wallSwitch).updateAlias("灯", note("rename "));
    living->connectWithBlock([&](const HubAnswer&) { living->versionWithBlock(note("versions ")); });
    endPoint(hub, "0000").updateAlias("无", note("rename "));
    living->deleteDevice("00124b0000000002", note("remove "));
    endPoint(hub, wallSwitch).updateAlias("大灯", note("rename "));
    ASSERT_TRUE(until([&] { return order.size() == 5; }));
    EXPECT_EQ(order, QStringList({"rename 16", "versions 23", "rename 17", "remove 18", "rename 16"}));
}

TEST_F(HubWorkTest, UpgradesFirmware)
{
    home.call("offerFirmware", {{"hub", hub}, {"endPoint", wallSwitch}, {"version", "2.0"}});
    const auto living = model(hub);
    EXPECT_EQ(outcome([&](HubDone done) { living->versionWithBlock(done); }), "0 0");  // not connected
    ASSERT_TRUE(connect(*living).ok);
    const auto versions = work([&](HubDone done) { living->versionWithBlock(done); });
    ASSERT_TRUE(versions.ok);
    living->version = versions.gateway->gwVersions.front();
    EXPECT_EQ(living->version->verString, "2.0");
    for (const auto* expected : {"1 24", "0 25"}) {
        ASSERT_TRUE(connect(*living).ok);
        EXPECT_EQ(outcome([&](HubDone done) { living->upgradeWithBlock(done); }), expected);
        living->version->verEpId = "0000";
    }
}

TEST_F(HubWorkTest, EndsWhenTheHubIsSilentOrGone)
{
    const auto living = model(hub);
    living->version = std::make_shared<Version>();
    EXPECT_EQ(outcome([&](HubDone done) { model("unheard")->connectWithBlock(done); }), "0 3");

    struct {
        std::function<void(HubDone)> start;
        bool connects;  // by itself
        std::chrono::seconds timeout;
        int event;
    } const cases[] = {
        {[&](HubDone done) { living->connectWithBlock(done); }, true, 15s, 3},
        {[&](HubDone done) { living->updateAlias("x", "y", done); }, true, 15s, 3},
        {[&](HubDone done) { living->versionWithBlock(done); }, false, 15s, 0},
        {[&](HubDone done) { living->upgradeWithBlock(done); }, false, 20s, 0},
    };
    for (const auto& each : cases) {
        if (!each.connects)
            ASSERT_TRUE(connect(*living).ok);
        home.setGate(hub, {.hold = true});
        std::vector<HubAnswer> answers;
        each.start([&](const HubAnswer& answer) { answers.push_back(answer); });
        // Another hub's connection comes and goes meanwhile.
        const auto other = model(otherHub);
        ASSERT_TRUE(connect(*other).ok);
        other->disconnect();
        clock.move(each.timeout - 1ms);
        EXPECT_TRUE(answers.empty());
        clock.move(1ms);
        ASSERT_EQ(answers.size(), 1u);
        EXPECT_FALSE(answers[0].ok);
        EXPECT_EQ(answers[0].event, each.event);
        home.setGate(hub);
        hear(hub);
    }

    ASSERT_TRUE(connect(*living).ok);
    home.setGate(hub, {.hold = true});
    EXPECT_EQ(outcome([&](HubDone done) {
                  living->versionWithBlock(done);
                  home.dropConnections(hub);
              }),
              "0 1");
}

TEST_F(HubWorkTest, TellsTheCloudWhatTheHubIsCalled)
{
    const auto sync = [&](const std::shared_ptr<ZuvoModel>& model) {
        return answerTo([&](cloud::Done done) { model->synToUser(done); }).isAccepted();
    };
    const auto living = model(hub, accessId);
    living->setAlias("一楼");
    EXPECT_TRUE(sync(living));
    EXPECT_EQ(nameInCloud(accessId), "一楼");
    EXPECT_TRUE(until([&] { return living->alias() == "客厅主机"; }));  // as the hub says itself

    // A hub that has got a new access id.
    Gateway gateway;
    gateway.gwAppId = "new";
    EXPECT_TRUE(answerTo([&](cloud::Done done) { living->synWithGateway(gateway, done); }).isAccepted());
    EXPECT_EQ(nameInCloud("new"), "客厅主机");
    EXPECT_FALSE(sync(model("unheard")));  // nothing to call it by
    EXPECT_FALSE(sync(model("unheard", "unknown")));

    // Out of reach, a hub keeps its access id.
    const auto far = model("unheard", "new");
    EXPECT_TRUE(answerTo([&](cloud::Done done) { far->synWithGateway({}, done); }).isAccepted());
    clock.move(15s);
    EXPECT_EQ(far->appId, "new");
    EXPECT_TRUE(ask<bool>([&](auto done) { far->remoteDelete(done); }));
    EXPECT_FALSE(ask<bool>([&](auto done) { far->remoteDelete(done); }));
}

TEST_F(HubWorkTest, TakesOverALongNameAsTheHubKeepsIt)
{
    const auto renamed = model(hub);
    const auto answer = work([&](HubDone done) { renamed->updateAlias('a' + QString(30, u'家'), "", done); });
    ASSERT_TRUE(answer.gateway);
    const QString kept = 'a' + QString(20, u'家');
    EXPECT_EQ(answer.gateway->gwAlias(), kept);
    EXPECT_EQ(renamed->alias(), kept);
    EXPECT_EQ(connect(*renamed).gateway->gwAlias(), kept);
}

TEST_F(HubWorkTest, RenamesADeviceThatIsItsOwnHub)
{
    const auto own =
        home.call("addLanHubs", {{"hubs", 1}, {"endPointsEach", 1}, {"ability", 0}})[0].toString();
    hear(own);
    const auto itself = model(own);
    const auto connected = connect(*itself);
    ASSERT_TRUE(connected.ok);
    ASSERT_TRUE(until([&] { return sdk.getEndPointWithPos(own, 0) != nullptr; }));
    auto device = endPoint(own, sdk.getEndPointWithPos(own, 0)->eui);
    device.appId = connected.gateway->gwAppId;
    itself->disconnect();
    const cloud::GatewayBinding binding{.app_id = device.appId, .gw_id = own, .gw_alias = "旧"};
    answerTo([&](auto done) { user.add_gw(preferences.userToken(), {binding}, done); });
    EXPECT_EQ(outcome([&](HubDone done) { device.updateAlias("插座", done); }), "1 16");
    EXPECT_EQ(nameInCloud(device.appId), "插座");
}

// The hub tells the cloud some seconds later. Meanwhile another phone may have named the device, too.
TEST_F(HubWorkTest, ANewNameHoldsAgainstThoseThatItReplacedHere)
{
    const auto listed = [this](const QString& name) {
        const QJsonObject entry{{"ep_id", wallSwitch.toUpper()}, {"ep_status", QJsonObject{{"alias", name}}}};
        return listedEndPoint(accessId, entry);
    };
    const auto shown = [&](const QString& name) { return listed(name)->alias(); };
    const auto rename = [&](const QString& before, const QString& name) {
        const auto device = listed(before);
        device->gwId = hub;
        EXPECT_TRUE(work([&](HubDone done) { device->updateAlias(name, done); }).ok);
    };
    rename({}, "灯");
    EXPECT_EQ(shown({}), "灯");
    rename({}, "灯1");
    EXPECT_EQ(shown({}), "灯1");
    EXPECT_EQ(shown("灯"), "灯1");
    EXPECT_EQ(shown("门"), "门");  // it is newer
    EXPECT_EQ(shown("灯"), "灯");

    rename("灯", "门");
    rename("灯", "灯");  // back again
    EXPECT_EQ(shown("灯"), "灯");
    EXPECT_EQ(shown("门"), "灯");
    clock.move(30s);
    EXPECT_EQ(shown("门"), "门");
}

TEST_F(HubWorkTest, ReadsEndPointsInTheCloud)
{
    auto device = endPoint(hub, wallSwitch);
    device.appId = accessId;
    const auto points = ask<std::optional<QJsonArray>>([&](auto done) { device.dpList(done); });
    EXPECT_EQ(points->size(), 3);
    EXPECT_EQ(device.dataPoints, *points);
    const auto last = [&](int point) {
        return answerTo([&](cloud::Done done) { device.lastDataFromDP(point, done); }).object();
    };
    EXPECT_TRUE(last(1)->contains("sw"));
    EXPECT_FALSE(last(0));
    EXPECT_FALSE(last(99));
    const auto status = [&] {
        return answerTo([&](cloud::Done done) { device.getStatus(done); }).object().has_value();
    };
    EXPECT_TRUE(status());
    EXPECT_TRUE(device.online);
    home.call("setOnline", {{"accessId", accessId}, {"online", false}});
    EXPECT_TRUE(status());
    EXPECT_FALSE(device.online);
    const auto answer = [this](int code, const char* body) {
        home.call("fault", {{"path", "/device/get_status"}, {"status", code}, {"body", body}, {"times", 1}});
    };
    home.call("setOnline", {{"accessId", accessId}, {"online", true}});
    answer(200, R"({"online":"true"})");
    EXPECT_TRUE(status());
    EXPECT_TRUE(device.online);
    answer(500, "{}");
    EXPECT_FALSE(status());
    EXPECT_TRUE(device.online);  // nobody has said otherwise
}
