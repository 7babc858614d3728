#include "gateway/kovraconfigsdk.h"

#include "gateway/protocol/constructors.h"
#include "platform/mainloop.h"
#include "platform/settings.h"
#include "support/home.h"
#include "support/loop.h"

#include <QJsonArray>
#include <QUdpSocket>

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

const QString hub = "A0B1C2D30001";
const QString otherHub = "A0B1C2D30002";
const QString lamp = "00124b0000000001";

struct Listener : platform::Owner {
    void heard(const Params& params, int event) { events.emplace_back(event, params); }
    // Whether the event comes; what it is about is told then, and what came before it is forgotten.
    bool hears(int event)
    {
        const auto come = [&] { return std::ranges::find(events, event, &Event::first); };
        if (!until([&] { return come() != events.end(); }))
            return false;
        told = come()->second;
        events.erase(events.begin(), come() + 1);
        return true;
    }

    using Event = std::pair<int, Params>;
    std::vector<Event> events;
    Params told;
};

class ConfigSDKTest : public testing::Test {
protected:
    ConfigSDKTest() { sdk.registerMainControlCallback(&listener, &Listener::heard); }
    ~ConfigSDKTest() override
    {
        sdk.terminateGateway();
        sdk.configWifiStop();
        clock.move(10s);  // no search goes on
        sdk.searchClearGateway();
    }

    void find(const QString& id)
    {
        sdk.searchGateway();
        home.call("announceHubs");
        ASSERT_TRUE(until([&] { return sdk.getBroadcastWithId(id) != nullptr; }));
    }

    void open(const QString& id)
    {
        find(id);
        ASSERT_EQ(sdk.connectGatewayWithId(id), 0);
        ASSERT_TRUE(listener.hears(event_connected));
        ASSERT_EQ(sdk.helloGatewayWithId(id, platform::settingText("hub.password")), 0);
        ASSERT_TRUE(listener.hears(event_hello_accepted));
        ASSERT_TRUE(listener.hears(event_endpoint_list));
    }

    platform::HandClock clock;
    SimulatedHome home;
    KovraConfigSDK& sdk = KovraConfigSDK::sharedConfigSDK();
    Listener listener;
};

}  // namespace

TEST_F(ConfigSDKTest, FindsHubs)
{
    sdk.searchGateway();
    ASSERT_TRUE(listener.hears(event_search_started));
    home.call("announceHubs");
    home.call("announceHubs");
    for (int hubs = 0; hubs < 4; ++hubs)
        ASSERT_TRUE(listener.hears(event_hub_found));
    EXPECT_TRUE(listener.told.getGwId().isNull());
    EXPECT_EQ(listener.told.getData()->gwId, sdk.getBroadcastWithPos(3)->gwId);

    EXPECT_EQ(sdk.getBroadcastSize(), 4);
    const auto found = sdk.getBroadcastWithId(hub);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->gwAlias, "客厅主机");
    EXPECT_EQ(found->gwSn, "SH20140001");
    EXPECT_EQ(found->gwIp, "10.77.0.10");
    EXPECT_EQ(found->gwCtlPort, 5683);
    EXPECT_EQ(found->gwAbility, 5);
    EXPECT_EQ(found->gwVerFlag, 0);
    EXPECT_FALSE(sdk.getBroadcastWithPos(4));
    EXPECT_FALSE(sdk.getBroadcastWithId({}));

    clock.move(10s);
    ASSERT_TRUE(until([&] { return !listener.events.empty(); }));
    EXPECT_EQ(listener.events.front().first, event_search_ended);  // nothing was told twice
    sdk.searchClearGateway();
    EXPECT_EQ(sdk.getBroadcastSize(), 0);
}

TEST_F(ConfigSDKTest, BytesThatAreNoUtf8AreNoText)
{
    ASSERT_EQ(sdk.searchGateway(), 0);
    message announcement = IGatewayBroadcast_New();
    announcement.ip = "10.77.0.99";
    for (const auto& [id, alias] : {std::pair("WRONG", "a\xff"), {"CUT", "a\xe4\xb8"}}) {
        announcement.gateway_id = id;
        announcement.alias = alias;
        bytes frame;
        ASSERT_EQ(ParserPacket(announcement, frame), 0);
        QUdpSocket().writeDatagram(reinterpret_cast<const char*>(frame.data()), qint64(frame.size()),
                                   QHostAddress::LocalHost, 12713);
        ASSERT_TRUE(until([&] { return sdk.getBroadcastWithId(id) != nullptr; }));
        const auto found = sdk.getBroadcastWithId(id);
        EXPECT_TRUE(found->gwAlias.isNull()) << id;
        EXPECT_EQ(found->gwIp, "10.77.0.99");
        EXPECT_TRUE(found->gwSn.isEmpty() && !found->gwSn.isNull()) << "an empty text is a text";
    }
}

TEST_F(ConfigSDKTest, WorksWithAHub)
{
    EXPECT_EQ(sdk.connectGatewayWithId(hub), 1);
    EXPECT_EQ(sdk.helloGatewayWithId(hub, "?"), 4);
    EXPECT_EQ(sdk.getEndPointSizeWithId(hub), -1);
    open(hub);

    const auto info = sdk.getGatewayInfoWithId(hub);
    ASSERT_TRUE(info);
    EXPECT_EQ(info->gwAlias(), "客厅主机");
    EXPECT_EQ(info->gwAppId, "5d1f0a6c7b2e4f01");
    EXPECT_EQ(info->gwVersion, "1.2.0");
    EXPECT_TRUE(info->gwVersions.empty());
    EXPECT_EQ(sdk.getEndPointSizeWithId(hub), home.deviceCount(hub));
    const auto first = sdk.getEndPointWithPos(hub, 0);
    EXPECT_EQ(first->eui, lamp);
    EXPECT_EQ(first->name, "客厅开关");
    EXPECT_EQ(first->type, 10030000);
    EXPECT_FALSE(sdk.getEndPointWithPos(hub, home.deviceCount(hub)));

    // Requests, each with its event. What changes the end points is followed by the new list.
    home.call("unbox", {{"kind", "endPoint"}, {"id", "0001"}});
    struct {
        std::function<int()> request;
        int event;
        bool listFollows = false;
        QString eui = {};
    } const cases[] = {
        {[&] { return sdk.queryEndPointWithId(hub, lamp); }, event_endpoint_queried, false, lamp},
        {[&] { return sdk.modifyEndPointWithId(hub, lamp, "灯"); }, event_endpoint_modified, true, lamp},
        {[&] { return sdk.modifyEndPointWithId(hub, "0000", "灯"); }, event_endpoint_modify_refused, false,
         "0000"},
        {[&] { return sdk.addEndPointWithId(hub, "0002", "无"); }, event_endpoint_add_refused, false, "0002"},
        {[&] { return sdk.addEndPointWithId(hub, "0001", "新灯"); }, event_endpoint_added, true, "0001"},
        {[&] { return sdk.addEndPointWithId(hub, "0001", "新灯"); }, event_endpoint_add_refused, false,
         "0001"},
        {[&] { return sdk.removeEndPointWithId(hub, "0001"); }, event_endpoint_removed, true, "0001"},
        {[&] { return sdk.removeEndPointWithId(hub, "0001"); }, event_endpoint_remove_refused, false, "0001"},
        {[&] { return sdk.gatewayConfigTimeZoneWithGwId(hub, 20); }, event_timezone_set},
        {[&] { return sdk.setGatewayWifi(hub, "Net", "secret", 6); }, event_gateway_wifi_set, false, hub},
        {[&] { return sdk.setGatewayWifi(hub, "", "", 6); }, event_gateway_wifi_refused, false, hub},
        {[&] { return sdk.gateWayUpgradeWithId(hub, 0, 1); }, event_upgrade_refused, false, hub},
        {[&] { return sdk.updateGatewayWithId(hub, "主机", "new"); }, event_gateway_updated},
        {[&] { return sdk.byeGatewayWithId(hub); }, event_bye_accepted},
        {[&] { return sdk.flashEndPointListWithId(hub); }, event_endpoint_list},
        {[&] { return sdk.disconnectGatewayWithId(hub); }, event_closed},
    };
    for (const auto& each : cases) {
        ASSERT_EQ(each.request(), 0) << each.event;
        if (each.event == event_endpoint_list)
            continue;
        ASSERT_TRUE(listener.hears(each.event)) << each.event;
        EXPECT_EQ(listener.told.getGwId(), hub);
        EXPECT_EQ(listener.told.getEui(), each.eui) << each.event;
        if (each.listFollows) {
            ASSERT_TRUE(listener.hears(event_endpoint_list));
        }
        if (each.event == event_endpoint_modified) {
            EXPECT_EQ(sdk.getEndPointWithEui(hub, lamp)->name, "灯");
        }
    }
    EXPECT_FALSE(sdk.getGatewayInfoWithId(hub));

    // The new password counts from now on.
    find(hub);
    ASSERT_EQ(sdk.connectGatewayWithId(hub), 0);
    ASSERT_TRUE(listener.hears(event_connected));
    sdk.helloGatewayWithId(hub, platform::settingText("hub.password"));
    ASSERT_TRUE(listener.hears(event_status_2));
    sdk.helloGatewayWithId(hub, "new");
    ASSERT_TRUE(listener.hears(event_hello_accepted));
    EXPECT_EQ(sdk.getGatewayInfoWithId(hub)->gwAlias(), "主机");
}

TEST_F(ConfigSDKTest, UpgradesFirmware)
{
    home.call("offerFirmware",
              {{"hub", hub}, {"endPoint", lamp}, {"version", "2.0"}, {"description", "更快"}});
    open(hub);
    EXPECT_EQ(sdk.getBroadcastWithId(hub)->gwVerFlag, 1);
    const auto newest = [&] {
        sdk.getGatewayVersionWithId(hub);
        return listener.hears(event_versions) ? *sdk.getGatewayInfoWithId(hub)->gwVersions.front()
                                              : Version();
    };
    const Version offered = newest();
    EXPECT_EQ(offered.verEpId, lamp);
    EXPECT_EQ(offered.verType, 2);
    EXPECT_EQ(offered.verCurrent, "1.0.0");
    EXPECT_EQ(offered.verString, "2.0");
    EXPECT_EQ(offered.verDesc, "更快");
    sdk.gateWayUpgradeWithId(hub, offered.verType, offered.verCode, offered.verEpId);
    ASSERT_TRUE(listener.hears(event_upgrade_accepted));
    EXPECT_EQ(newest().upgradeStatus, 2);
    EXPECT_EQ(newest().upgradeStatus, 3);
    const Version hubs = newest();  // nothing is on offer any more
    EXPECT_EQ(hubs.verCode, 0);
    EXPECT_TRUE(hubs.verDesc.isNull());
    EXPECT_EQ(sdk.getGatewayInfoWithId(hub)->gwVersions[1]->verCurrent, "2.0");
}

TEST_F(ConfigSDKTest, AddsAllEndPointsInReach)
{
    open(hub);
    home.call("bringEndPoint", {{"hub", hub}, {"id", "0A"}, {"type", 10080000}, {"alias", "门磁"}});
    sdk.endpointAddAllStartWithId(hub);
    ASSERT_TRUE(listener.hears(event_addall_started));
    ASSERT_TRUE(listener.hears(event_endpoint_new));
    EXPECT_EQ(listener.told.getEui(), "0A");
    EXPECT_EQ(sdk.getEndPointWithEui(hub, "0A")->battery, 100);
    home.call("endAddingAll", {{"hub", hub}});
    ASSERT_TRUE(listener.hears(event_addall_ended));
    sdk.endpointAddAllStopWithId(hub);
    ASSERT_TRUE(listener.hears(event_addall_stopped));
}

TEST_F(ConfigSDKTest, ReadsTwoHundredEndPointsHoweverTheyArrive)
{
    const auto large = home.call("addLanHubs", {{"hubs", 1}, {"endPointsEach", 200}})[0].toString();
    home.setGate(large, {.pieces = 7});
    open(large);
    EXPECT_EQ(sdk.getEndPointSizeWithId(large), 200);

    // Several answers in one piece.
    home.setGate(large, {.hold = true});
    for (int i = 0; i < 3; ++i)
        sdk.flashEndPointListWithId(large);
    sdk.getGatewayVersionWithId(large);
    home.setGate(large);
    ASSERT_TRUE(listener.hears(event_versions));
    EXPECT_EQ(sdk.getEndPointSizeWithId(large), 200);
    EXPECT_EQ(sdk.getGatewayInfoWithId(large)->gwVersions.size(), 32u);
}

TEST_F(ConfigSDKTest, LosesASilentHubAndKeepsTheOther)
{
    open(hub);
    open(otherHub);
    home.setGate(hub, {.hold = true});
    for (int seconds = 0; seconds < 65; seconds += 5) {
        EXPECT_EQ(sdk.getEndPointSizeWithId(hub), home.deviceCount(hub)) << seconds;
        clock.move(5s);
        // The other one is asked something, so that its heartbeat's answer has come too.
        sdk.flashEndPointListWithId(otherHub);
        ASSERT_TRUE(listener.hears(event_endpoint_list));
    }
    EXPECT_EQ(sdk.getEndPointSizeWithId(hub), -1);
    EXPECT_EQ(sdk.getEndPointSizeWithId(otherHub), home.deviceCount(otherHub));
    home.dropConnections(otherHub);
    ASSERT_TRUE(listener.hears(event_closed));
    EXPECT_EQ(listener.told.getGwId(), otherHub);
}

TEST_F(ConfigSDKTest, HandsTheWifiToANewHub)
{
    const auto sent = [&] {
        clock.move(3s);
        return until([&] { return home.call("air")["handOvers"] == 1; });
    };
    // A mobile line takes all other traffic.
    for (const QString command :
         {"link add wwan0 type veth peer name mobile", "link set up dev mobile", "link set up dev wwan0",
          "addr add 10.99.0.1/24 dev wwan0", "route replace 255.255.255.255 dev wwan0"})
        ASSERT_EQ(QProcess::execute("ip", command.split(' ')), 0);
    const auto id = home.call("unbox", {{"kind", "hub"}, {"status", 4}})["id"].toString();
    sdk.configWifiWithSSID("小明家", "wrong");
    ASSERT_TRUE(sent());
    EXPECT_EQ(home.call("box")["timesTold"], 0) << "the phone isn't at its access point";
    home.call("joinHub");
    ASSERT_TRUE(sent() && listener.hears(event_wifi_refused));
    home.call("box", {{"status", 0}});
    ASSERT_TRUE(sent() && listener.hears(event_wifi_accepted));
    EXPECT_EQ(home.call("box")["password"], "wrong");
    EXPECT_EQ(home.call("box")["joined"], false);

    sdk.configWifiWithSSID("小明家", "wifi-2014");
    ASSERT_TRUE(sent() && listener.hears(event_wifi_accepted));
    sdk.searchGateway();
    home.call("announceHubs");
    EXPECT_TRUE(until([&] { return sdk.getBroadcastWithId(id) != nullptr; }));
    for (int more = 0; more < 9; ++more)
        ASSERT_TRUE(sent());
    clock.move(3s);
    ASSERT_TRUE(listener.hears(event_wifi_stopped));
    EXPECT_EQ(home.call("air")["handOvers"], 0);
    QProcess::execute("ip", {"link", "del", "wwan0"});
    QProcess::execute("ip", {"route", "add", "255.255.255.255", "dev", "home"});
}

TEST_F(ConfigSDKTest, CallsListenersInOrder)
{
    std::string heard;
    platform::Owner first, second;
    struct Member : platform::Owner {
        void twice(const Params&, int) { *heard += 'm'; }
        std::string* heard;
    } member;
    member.heard = &heard;
    auto gone = std::make_unique<platform::Owner>();
    sdk.registerMainControlCallback(&first, [&](const Params&, int) {
        heard += '1';
        sdk.unregisterAllMainControlCallbackWithDelegate(&first);
        sdk.unregisterAllMainControlCallbackWithDelegate(&second);
        sdk.registerMainControlCallback(&first, [&](const Params&, int) { heard += 'n'; });
    });
    sdk.registerMainControlCallback(&second, [&](const Params&, int) { heard += '2'; });
    sdk.registerMainControlCallback(gone.get(), [&](const Params&, int) { heard += 'g'; });
    sdk.registerMainControlCallback(&member, &Member::twice);
    sdk.registerMainControlCallback(&member, &Member::twice);
    gone.reset();

    sdk.searchGateway();
    ASSERT_TRUE(listener.hears(event_search_started));
    EXPECT_EQ(heard, "1mm");
    sdk.unregisterMainControlCallback(&member, &Member::twice);
    clock.move(10s);
    ASSERT_TRUE(listener.hears(event_search_ended));
    EXPECT_EQ(heard, "1mmn");
}
