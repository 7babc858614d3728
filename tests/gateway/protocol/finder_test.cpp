#include "peer.h"

using namespace std::chrono_literals;

namespace {

struct FinderTest : GatewayTest {
    HubPeer hub{"10.77.0.10", "HUB1"};

    std::vector<int> numbers()
    {
        std::vector<int> all;
        for (const auto& event : events())
            all.push_back(event.number);
        return all;
    }
};

TEST_F(FinderTest, ForgetsAHubAfterThreeSilentWindows)
{
    find({&hub});
    const auto found = mainctr_broadcast_by_id(ctr, "hub1");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->gwIp, "10.77.0.10");
    EXPECT_EQ(found->gwCtlPort, 5683);
    EXPECT_FALSE(mainctr_broadcast_at(ctr, 1));

    // Searching again doesn't make the window longer.
    clock.move(6s);
    EXPECT_EQ(mainctr_search(ctr), 0);
    clock.move(4s);
    EXPECT_EQ(numbers(), std::vector{int(event_search_ended)});
    clock.move(60s);
    EXPECT_EQ(numbers(), std::vector<int>());
    EXPECT_EQ(mainctr_broadcast_count(ctr), 1);

    for (int window = 1; window <= 3; ++window) {
        mainctr_search(ctr);
        clock.move(10s);
        EXPECT_EQ(numbers(), (std::vector<int>{event_search_started, event_search_ended}));
        EXPECT_EQ(mainctr_broadcast_count(ctr), window < 3 ? 1 : 0);
    }
}

TEST_F(FinderTest, HearsOnlyWholeAnnouncements)
{
    ASSERT_EQ(mainctr_search(ctr), 0);
    EXPECT_EQ(next().number, event_search_started);
    message other(gatewayconfigleave);
    other.gateway_id = "OTHER";
    message own(gatewaybroadcast);
    own.gateway_id = own.alias = "CUT";
    own.ip = "10.77.0.10";
    const auto whole = HubPeer::frame(own);
    for (const auto& bad : {whole.left(12), whole.left(whole.size() - 1), 'x' + whole, HubPeer::frame(other)})
        hub.broadcast(bad, 12713);
    hub.announce();
    EXPECT_EQ(next(), (RaisedEvent{event_hub_found, "", "HUB1"}));
    EXPECT_EQ(mainctr_broadcast_count(ctr), 1);

    // Known already; heard anew once the list was emptied.
    hub.announce();
    HubPeer second("10.77.0.11", "HUB2");
    second.announce();
    EXPECT_EQ(next(), (RaisedEvent{event_hub_found, "", "HUB2"}));
    mainctr_search_clear(ctr);
    EXPECT_EQ(mainctr_broadcast_count(ctr), 0);
    hub.announce();
    EXPECT_EQ(next(), (RaisedEvent{event_hub_found, "", "HUB1"}));
}

TEST_F(FinderTest, AFloodKeepsNoOwnHubOut)
{
    mainctr_set_own_hubs(ctr, {"hub1"});
    ASSERT_EQ(mainctr_search(ctr), 0);
    message forged(gatewaybroadcast);
    forged.ip = "10.77.0.10";
    for (int sent = 1; sent <= finder_capacity + 20; ++sent) {
        forged.gateway_id = forged.alias = std::to_string(sent);
        hub.broadcast(HubPeer::frame(forged), 12713);
        ASSERT_TRUE(until([&] { return mainctr_broadcast_count(ctr) >= std::min(sent, finder_capacity); }));
    }
    hub.announce();
    ASSERT_TRUE(until([&] { return mainctr_broadcast_by_id(ctr, "hub1").has_value(); }));
    EXPECT_EQ(mainctr_broadcasts(ctr).size(), finder_capacity + 1);
}

TEST_F(FinderTest, SaysWhenThePortIsTaken)
{
    QUdpSocket other;
    ASSERT_TRUE(other.bind(QHostAddress::AnyIPv4, 12713, QUdpSocket::DontShareAddress));
    EXPECT_EQ(mainctr_search(ctr), 1);
    EXPECT_EQ(numbers(), std::vector<int>());
    other.close();
    EXPECT_EQ(mainctr_search(ctr), 0);
}

TEST_F(FinderTest, SharesThePortWithTheApplicationOfAnotherUser)
{
    QUdpSocket other;
    ASSERT_TRUE(other.bind(QHostAddress::AnyIPv4, 12713, QUdpSocket::ShareAddress));
    find({&hub});
    EXPECT_TRUE(until([&] { return other.hasPendingDatagrams(); }));
}

TEST_F(FinderTest, ThereIsOneMainController)
{
    EXPECT_EQ(mainctr_new(1), ctr);
    EXPECT_EQ(mainctr_release(ctr), 1);
}

// Ten broadcasts, three seconds apart, whatever is answered; then it stops.
TEST_F(FinderTest, HandsTheWifiOver)
{
    QUdpSocket newHub;
    simulator::onSide(simulator::Side::Cloud, [&] { newHub.bind(QHostAddress::AnyIPv4, 19980); });
    EXPECT_EQ(mainctr_wifi_config(ctr, nullptr, "x", 6), 4);
    ASSERT_EQ(mainctr_wifi_config(ctr, "old", "x", 6), 0);
    clock.move(6s);
    ASSERT_EQ(mainctr_wifi_config(ctr, "Attic", std::string(200, 'p').c_str(), 3), 0);  // begins anew
    for (int i = 0; i < 10; ++i)
        clock.move(3s);
    for (int sent = 1; sent <= 12; ++sent) {
        ASSERT_TRUE(until([&] { return newHub.hasPendingDatagrams(); })) << sent;
        QByteArray data(int(newHub.pendingDatagramSize()), 0);
        newHub.readDatagram(data.data(), data.size());
        EXPECT_EQ(data[4], 30);
        const auto request = ParserMessage(HubPeer::view(data).subspan(12));
        ASSERT_TRUE(request);
        EXPECT_EQ(request->wifi_name, sent > 2 ? "Attic" : "old");
        EXPECT_EQ(request->wifi_password, sent > 2 ? std::string(127, 'p') : "x");
        EXPECT_EQ(request->wifi_auth, sent > 2 ? 3 : 6);
    }
    EXPECT_EQ(numbers(), std::vector<int>());
    for (const int status : {0, 4, -1}) {
        message answer(wificonfigsetresponse);
        answer.status = status;
        hub.broadcast(HubPeer::frame(answer, packet_version_session), 19980);  // of another kind
        hub.broadcast(HubPeer::frame(answer, packet_version_wifi), 19980);
        EXPECT_EQ(next().number, status ? event_wifi_refused : event_wifi_accepted);
    }
    clock.move(3s);
    EXPECT_EQ(numbers(), std::vector<int>{event_wifi_stopped});
    clock.move(30s);
    EXPECT_EQ(mainctr_wifi_config_stop(ctr), 0);
    EXPECT_EQ(numbers(), std::vector<int>());
}

}  // namespace
