#include "peer.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {

struct HubTest : GatewayTest {
    HubPeer hub{"10.77.0.10", "HUB1"};
    const char* id = "HUB1";

    HubTest()
    {
        find({&hub});
        clock.move(10s);
        EXPECT_EQ(next().number, event_search_ended);
    }
};

TEST_F(HubTest, ReadsALongListInPieces)
{
    connect(hub);
    hello(hub);
    auto list = hub.reply(endpointlistresponse);
    for (int i = 0; i < 200; ++i) {
        auto& item = list.endpoints.emplace_back();
        item.eui = "EUI" + std::to_string(i);
        item.name = "Lamp " + std::to_string(i);
        item.type = i;
    }
    auto known = hub.reply(endpointnewnotify);
    known.eui = "eui7";
    known.signal = 60;
    auto nameless = known;
    nameless.eui.clear();
    const auto data = HubPeer::frame(list) + HubPeer::frame(nameless) + HubPeer::frame(known);
    ASSERT_GT(data.size(), 5120);
    for (const auto& piece : {data.left(5), data.mid(5, 6000), data.mid(6005)}) {
        hub.line->write(piece);
        ASSERT_TRUE(until([this] { return hub.line->bytesToWrite() == 0; }));
    }
    EXPECT_EQ(next(), (RaisedEvent{event_endpoint_list, id}));
    EXPECT_EQ(next(), (RaisedEvent{event_endpoint_new, id, "eui7"}));
    EXPECT_EQ(mainctr_endpoint_count(ctr, id), 200);
    EXPECT_EQ(mainctr_endpoint_at(ctr, id, 199)->name, "Lamp 199");
    EXPECT_FALSE(mainctr_endpoint_at(ctr, id, 200));

    // An answer to a query changes what it carries, and no more.
    auto query = hub.reply(endpointqueryresponse);
    query.eui = "EUI7";
    query.name = "Desk";
    query.endpoint_type = 7;
    query.battery = 50;
    hub.send(query);
    EXPECT_EQ(next(), (RaisedEvent{event_endpoint_queried, id, "EUI7"}));
    const auto lamp = mainctr_endpoint_by_eui(ctr, id, "EUI7");
    ASSERT_TRUE(lamp);
    EXPECT_EQ(lamp->name, "Desk");
    EXPECT_EQ(lamp->battery, 50);

    hub.send(hub.reply(endpointlistresponse, 3));
    EXPECT_EQ(next(), (RaisedEvent{event_endpoint_list, id}));
    EXPECT_EQ(mainctr_endpoint_count(ctr, id), 200) << "a refused list empties nothing";
}

TEST_F(HubTest, EndsASilentConnection)
{
    connect(hub);
    const auto beat = [this](int times) {
        for (int i = 0; i < times; ++i) {
            clock.move(5s);
            EXPECT_EQ(hub.take(heartbeatrequest).mark, "L");
        }
    };
    beat(11);
    hub.send(hub.reply(heartbeatresponse));
    hub.send(hub.reply(endpointaddallstopnotify));
    EXPECT_EQ(next(), (RaisedEvent{event_addall_ended, id}));  // by now the heartbeat was heard too
    beat(12);
    EXPECT_TRUE(events().empty());
    clock.move(5s);
    EXPECT_EQ(events(), (std::vector{RaisedEvent{event_closed, id}}));
    EXPECT_EQ(mainctr_endpoint_count(ctr, id), -1);
    EXPECT_EQ(mainctr_gateway_hello(ctr, id, "x"), 4);
}

TEST_F(HubTest, ConnectsOnce)
{
    EXPECT_EQ(mainctr_gateway_connect(ctr, nullptr), 4);
    EXPECT_EQ(mainctr_gateway_connect(ctr, "unknown"), 1);
    io_run([this] {  // given up before it can succeed
        EXPECT_EQ(mainctr_gateway_connect(ctr, id), 0);
        EXPECT_EQ(mainctr_gateway_disconnect(ctr, id), 0);
    });
    EXPECT_EQ(events(), (std::vector{RaisedEvent{event_connect_failed, id}}));
    io_run([this] {
        EXPECT_EQ(mainctr_gateway_connect(ctr, id), 0);
        EXPECT_EQ(mainctr_gateway_connect(ctr, id), 1);
    });
    EXPECT_EQ(next(), (RaisedEvent{event_connected, id}));
    EXPECT_EQ(mainctr_gateway_connect(ctr, id), 0);
    EXPECT_EQ(next(), (RaisedEvent{event_connected, id}));
    ASSERT_TRUE(until([this] { return hub.line; }));
    EXPECT_EQ(hub.connections, 1);

    EXPECT_EQ(mainctr_gateway_disconnect(ctr, id), 0);
    EXPECT_EQ(events(), (std::vector{RaisedEvent{event_closed, id}}));
    EXPECT_EQ(mainctr_gateway_disconnect(ctr, id), 1);
    hub.stopListening();
    EXPECT_EQ(mainctr_gateway_connect(ctr, id), 0);
    EXPECT_EQ(next(), (RaisedEvent{event_connect_failed, id}));
    EXPECT_EQ(mainctr_gateway_disconnect(ctr, id), 1);
}

TEST_F(HubTest, FollowsAHubToItsNewAddress)
{
    connect(hub);
    HubPeer moved("10.77.0.11", id);
    EXPECT_EQ(mainctr_search(ctr), 0);
    EXPECT_EQ(next().number, event_search_started);
    moved.announce();
    ASSERT_TRUE(until([this] { return mainctr_broadcast_by_id(ctr, id)->gwIp == "10.77.0.11"; }));
    EXPECT_EQ(mainctr_gateway_connect(ctr, "hub1"), 0);
    EXPECT_EQ(next(), (RaisedEvent{event_closed, id}));
    EXPECT_EQ(next(), (RaisedEvent{event_connected, id}));
    EXPECT_TRUE(until([&moved] { return moved.line; }));
}

TEST_F(HubTest, RefusedHello)
{
    connect(hub);
    for (const int status : {1, 2}) {
        EXPECT_EQ(mainctr_gateway_hello(ctr, id, "wrong"), 0);
        hub.take(gatewayquery);
        hub.send(hub.reply(gatewayqueryresponse, status));
        EXPECT_EQ(next(), (RaisedEvent{status == 2 ? event_status_2 : event_hello_refused, id}));
        EXPECT_EQ(mainctr_gateway_info(ctr, id)->gwStatus, status);
        EXPECT_EQ(mainctr_gateway_info(ctr, id)->gwAlias, "");
    }
    clock.move(5s);
    hub.take(heartbeatrequest);  // no list was asked for
}

// What ends a connection: a frame that isn't one, or a line that closes.
TEST_F(HubTest, ClosesOnBadFrames)
{
    const auto good = HubPeer::frame(hub.reply(heartbeatresponse));
    auto unknown = good, empty = good.left(12), negative = good;
    unknown[17] = 99;
    empty[6] = empty[7] = 0;
    negative[6] = char(0x80);
    for (const auto& bad : {'x' + good, unknown, empty, negative, QByteArray()}) {
        connect(hub);
        if (bad.isEmpty())
            hub.line->disconnectFromHost();
        else
            hub.line->write(good + bad);
        EXPECT_EQ(next(), (RaisedEvent{event_closed, id})) << bad.toHex().constData();
        hub.line = nullptr;
    }
}

// Each request with the message that carries it, and the events for its acceptance and refusal.
TEST_F(HubTest, TellsTheOutcomeOfRequests)
{
    struct {
        message_type request, reply;
        int accepted, refused;
        const char* data;
        bool list_first;
    } const cases[] = {
        {endpointaddrequest, endpointaddresponse, 14, 15, "E1", true},
        {endpointmodifyrequest, endpointmodifyresponse, 16, 17, "E1", true},
        {endpointremoverequest, endpointremoveresponse, 18, 19, "E1", true},
        {gatewayupgraderequest, gatewayupgraderesponse, 24, 25, "HUB1", false},
        {gatewaywifisetrequest, gatewaywifisetresponse, 29, 30, "HUB1", false},
        {endpointaddallstartrequest, endpointaddallstartresponse, 31, 32, "", false},
        {endpointaddallstoprequest, endpointaddallstopresponse, 33, 34, "", false},
        {gatewayconfigtimezonerequest, gatewayconfigtimezoneresponse, 37, 38, "", false},
        {gatewaymodifyrequest, gatewaymodifyresponse, 8, 9, "", false},
    };
    EXPECT_EQ(mainctr_endpoint_add(ctr, id, "E1", "Lamp"), 4) << "not connected yet";
    connect(hub);
    hello(hub);
    const auto ask = [this](message_type type) {
        switch (type) {
            case endpointaddrequest:
                return mainctr_endpoint_add(ctr, id, "E1", "Lamp");
            case endpointmodifyrequest:
                return mainctr_endpoint_modify(ctr, id, "E1", "Lamp");
            case endpointremoverequest:
                return mainctr_endpoint_remove(ctr, id, "E1");
            case gatewayupgraderequest:
                return mainctr_gateway_upgrade(ctr, id, 1, 2, "E1");
            case gatewaywifisetrequest:
                return mainctr_gateway_wifi_set(ctr, id, "Attic", "secret", 6);
            case endpointaddallstartrequest:
                return mainctr_endpoint_addall_start(ctr, id);
            case endpointaddallstoprequest:
                return mainctr_endpoint_addall_stop(ctr, id);
            case gatewayconfigtimezonerequest:
                return mainctr_config_timezone(ctr, id, 20);
            default:
                return mainctr_gateway_update(ctr, id, "Attic", nullptr);
        }
    };
    for (const auto& each : cases) {
        for (const int status : {5, 2, 0}) {
            EXPECT_EQ(ask(each.request), 0);
            const auto request = hub.take(each.request);
            EXPECT_EQ(request.gateway_id, id);
            EXPECT_EQ(request.session_key, "session");
            hub.send(hub.reply(each.reply, status));
            const int event = status == 0 ? each.accepted : status == 2 ? int(event_status_2) : each.refused;
            EXPECT_EQ(next(), (RaisedEvent{event, id, status == 2 ? "" : each.data}));
            if (status == 0 && each.list_first)
                hub.take(endpointlistrequest);
        }
    }
    EXPECT_EQ(mainctr_endpoint_modify(ctr, id, "E1", nullptr), 4);
    EXPECT_EQ(mainctr_gateway_update(ctr, id, nullptr, nullptr), 4);
    EXPECT_EQ(mainctr_gateway_update(ctr, id, nullptr, std::string(64, 'k').c_str()), 4);

    EXPECT_EQ(mainctr_gateway_upgrade_check(ctr, id), 0);
    hub.take(gatewayversionrequest);
    auto versions = hub.reply(gatewayversionresponse);
    versions.versions.resize(2);
    versions.versions[1].verDesc = std::string(3000, 'd');
    hub.send(versions);
    EXPECT_EQ(next(), (RaisedEvent{event_versions, id, id}));
    EXPECT_EQ(mainctr_gateway_info(ctr, id)->versions.at(1).verDesc.size(), 3000u);

    EXPECT_EQ(mainctr_gateway_bye(ctr, id), 0);
    hub.take(gatewayconfigleave);
    hub.send(hub.reply(gatewayconfigleaveack));
    EXPECT_EQ(next(), (RaisedEvent{event_bye_accepted, id}));
}

TEST_F(HubTest, LogsNoSecrets)
{
    connect(hub);
    testing::internal::CaptureStdout();
    mainctr_gateway_hello(ctr, id, "secret");
    mainctr_gateway_update(ctr, id, "Attic", "secret");
    mainctr_gateway_wifi_set(ctr, id, "Attic", "secret", 6);
    mainctr_wifi_config(ctr, "Attic", "secret", 6);
    mainctr_wifi_config(ctr, "Cellar", nullptr, 6);
    const auto log = testing::internal::GetCapturedStdout();
    EXPECT_THAT(log, testing::HasSubstr("[I] local HUB1, set key = ***\n"));
    EXPECT_THAT(log, testing::HasSubstr("[I] wificonfig_config pass=***\n"));
    EXPECT_THAT(log, testing::HasSubstr("[I] wificonfig_config pass=\n"));
    EXPECT_THAT(log, testing::Not(testing::HasSubstr("secret")));
}

// Two renames at once, answered the other way round, the first refused.
TEST_F(HubTest, KeepsTwoHubsApart)
{
    HubPeer second("10.77.0.11", "HUB2");
    find({&second});
    for (auto* each : {&hub, &second}) {
        connect(*each);
        hello(*each);
    }
    EXPECT_EQ(mainctr_gateway_update(ctr, "HUB1", "Attic", nullptr), 0);
    EXPECT_EQ(mainctr_gateway_update(ctr, "HUB2", "Cellar", nullptr), 0);
    second.send(second.reply(gatewaymodifyresponse));
    EXPECT_EQ(next(), (RaisedEvent{event_gateway_updated, "HUB2"}));
    hub.send(hub.reply(gatewaymodifyresponse, 1));
    EXPECT_EQ(next(), (RaisedEvent{event_gateway_update_refused, "HUB1"}));
    EXPECT_EQ(mainctr_gateway_info(ctr, "HUB1")->gwAlias, "Home");
    EXPECT_EQ(mainctr_gateway_info(ctr, "HUB2")->gwAlias, "Cellar");

    mainctr_terminate(ctr);
    EXPECT_EQ(events(), (std::vector<RaisedEvent>{{event_closed, "HUB1"}, {event_closed, "HUB2"}}));
}

}  // namespace
