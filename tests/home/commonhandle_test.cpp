#include "home/commonhandle.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/signedinhome.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/window.h"

using namespace home;

namespace {

constexpr auto lastHub = "A0B1C2D30004";  // to announce itself

class KRMainVC : public ui::Controller {};

class CommonHandleTest : public SignedInHome {
protected:
    CommonHandleTest() { platform::changeSetting("phone.wifiName", "家"); }
    ~CommonHandleTest() override
    {
        handle.closeGatewayTimer();
        handle.setPopup({});
        platform::changeSetting("phone.wifiName", {});
    }

    KRCommonHandle& handle = KRCommonHandle::sharedClient();
};

}  // namespace

TEST_F(CommonHandleTest, ListensToTheHomeNetwork)
{
    platform::Owner owner;
    auto gone = std::make_unique<platform::Owner>();
    QList<int> heard;
    handle.setBlock(&owner, [&](const Broadcasts& hubs) { heard += int(hubs.size()); });
    handle.setBlock(gone.get(), [&](const Broadcasts&) { heard += -1; });
    gone.reset();
    handle.openGatewayTimer();
    handle.openGatewayTimer();
    EXPECT_EQ(std::exchange(heard, {}), QList<int>({0, 0}));
    hear(hub);
    hear(lastHub);
    clock.move(10s);  // the search ends
    EXPECT_TRUE(until([&] { return heard == QList<int>({4}); }));
    clock.move(10s);
    EXPECT_EQ(std::exchange(heard, {}), QList<int>({4, 4}));

    // In another network nobody has been heard yet.
    platform::notify(platform::phonenotice::reachabilityChanged);
    EXPECT_EQ(std::exchange(heard, {}), QList<int>({0}));
    handle.unSetBlock(&owner);
    handle.updateGateWay();
    EXPECT_TRUE(heard.isEmpty());
}

TEST_F(CommonHandleTest, OffersNewHubs)
{
    const auto main = std::make_shared<KRMainVC>();
    const auto pages = std::make_shared<ui::NavigationController>(main);
    const auto window = std::make_shared<ui::Window>();
    window->setRootController(pages);
    window->makeKeyAndVisible();
    QStringList notices, popups;
    const auto ids = [](const Broadcasts& hubs) {
        QStringList ids;
        for (const auto& hub : hubs)
            ids += hub->gwId;
        return ids.join(' ');
    };
    const auto observed = platform::observe(
        findBroadCast, [&](const auto& notice) { notices += ids(std::any_cast<Broadcasts>(notice.object)); });
    handle.setPopup([&](ui::View& host, const Broadcasts& hubs) {
        EXPECT_EQ(&host, window.get());
        popups += ids(hubs);
    });
    hear(otherHub);
    handle.updateGateWay();
    EXPECT_TRUE(notices.isEmpty());  // the user's hubs aren't known yet
    loadAll();
    handle.updateGateWay();
    EXPECT_EQ(std::exchange(notices, {}), QStringList({""}));

    const auto added = home.call("addLanHubs", {{"hubs", 1}, {"endPointsEach", 1}})[0].toString();
    hear(added);
    handle.updateGateWay();
    EXPECT_EQ(std::exchange(notices, {}), QStringList({added}));
    EXPECT_TRUE(popups.isEmpty());
    handle.setRootView(window);
    handle.updateGateWay();
    EXPECT_EQ(std::exchange(notices, {}), QStringList({added}));
    EXPECT_EQ(std::exchange(popups, {}), QStringList({added}));
    const cloud::GatewayBinding binding{.app_id = "new", .gw_id = added};
    answerTo([&](auto done) { user.add_gw(preferences.userToken(), {binding}, done); });
    loadAll();
    handle.updateGateWay();
    EXPECT_EQ(std::exchange(notices, {}), QStringList({""}));
    EXPECT_EQ(std::exchange(popups, {}), QStringList({""}));  // which closes it

    for (const QString wifi : {"Rurured_0A1B", ""}) {
        platform::changeSetting("phone.wifiName", wifi);
        handle.updateGateWay();
    }
    platform::changeSetting("phone.wifiName", "家");
    pages->push(std::make_shared<ui::Controller>(), false);
    handle.updateGateWay();
    EXPECT_TRUE(notices.isEmpty() && popups.isEmpty());
}

TEST_F(CommonHandleTest, FindsTheWayToAHub)
{
    const auto cloudUrl = platform::settingText("cloud.data") + "/datapoint/publish";
    EXPECT_EQ(handle.localUrlWithGwId(hub), cloudUrl);
    EXPECT_TRUE(handle.localIpAndPortWithGwId(hub).isNull());

    const auto searched = std::make_shared<std::optional<Broadcasts>>();
    ZuvoManager::searchLocalZuvo([=](const auto& heard) { *searched = heard; });
    hear(lastHub);
    clock.move(10s);
    ASSERT_TRUE(until([&] { return searched->has_value(); }));
    EXPECT_EQ((*searched)->size(), 4);

    EXPECT_EQ(handle.localUrlWithGwId(hub.toLower()), "http://10.77.0.10:5683/v1/datapoint/publish");
    EXPECT_EQ(handle.localIpAndPortWithGwId(hub.toLower()), R"({"ip":"10.77.0.10","port":5683})");
    EXPECT_EQ(handle.localBroadcastWithGwId(hub.toLower())->gwId, hub);
    EXPECT_EQ(handle.localUrlWithGwId({}), cloudUrl);

    EXPECT_TRUE(ZuvoManager::searchMyZuvoEX().isEmpty());
    loadAll();
    EXPECT_TRUE(ZuvoManager::searchMyZuvoEX()[0]->islocal);
    sdk.searchClearGateway();
    EXPECT_FALSE(ZuvoManager::searchMyZuvoEX()[0]->islocal);
}
