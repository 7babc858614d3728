#include "cloud/user/usersdk.h"
#include "gatewaytest.h"
#include "home/session.h"
#include "support/answers.h"
#include "ui/kit/pages.h"

namespace {

// Hubs that the user has added by their code, which doesn't tell their id.
class HubsByCode : public GatewayTest {
protected:
    // What the cloud says of that hub: its id and its name.
    QString inCloud(const QString& id)
    {
        const auto hubs = testing_support::foundBy<QList<cloud::GatewayBinding>>([](auto done) {
            cloud::ZuvoUserSDK::sharedUserSDK().search_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                          done);
        });
        const auto hub = std::ranges::find(*hubs, box(id)["code"].toString(), &cloud::GatewayBinding::app_id);
        return hub == hubs->end() ? "none" : hub->gw_id + ' ' + hub->gw_alias;
    }
    static home::KRDataCache& cache() { return home::KRDataCache::sharedInstance(); }
};

TEST_F(HubsByCode, AreKnownOnceTheyAreHeardAndAreHubsLikeTheOthers)
{
    beAtHome();
    const auto first = readyHub("阁楼主机"), second = readyHub("车库主机"), other = readyHub("邻居主机");
    addByCode(first);
    addByCode(second);
    toasts();
    offer({first, second, other});
    EXPECT_TRUE(owns(first) && owns(second));
    EXPECT_EQ(inCloud(first), first + " 阁楼主机");
    EXPECT_EQ(inCloud(second), second + " 车库主机");
    EXPECT_TRUE(reads("添加 邻居主机"));
    EXPECT_FALSE(shows("添加 阁楼主机") || shows("添加 车库主机"));
    EXPECT_EQ(toasts(), QStringList());
    EXPECT_EQ(box(first)["timeZone"], 0);
    expectNothingLeft();
    tap("暂不添加");
    openPage("MyZuvoVC");
    EXPECT_TRUE(reads("阁楼主机") && shows("车库主机"));
}

TEST_F(HubsByCode, GetTheirNameInAListThatWasReadBefore)
{
    beAtHome();
    const auto id = readyHub("阁楼主机");
    addByCode(id);
    home.call("fault", {{"path", "/gw/update_gw"}, {"late", true}});
    timesAsked("");
    offer({id});
    ASSERT_TRUE(isAsked("/gw/update_gw"));
    stack().push(ui::makePage("MyZuvoVC"));
    ASSERT_TRUE(reads("客厅主机"));
    std::optional<bool> isRead;
    cache().gateWay_list([&](const auto& hubs, const auto&) { isRead = hubs.has_value(); });
    ASSERT_TRUE(until([&] { return isRead.has_value(); }));
    EXPECT_FALSE(shows("阁楼主机"));
    release("/gw/update_gw");
    EXPECT_TRUE(reads("阁楼主机"));
}

TEST_F(HubsByCode, WorkTheirDevicesOnTheHomeNetworkFromThenOn)
{
    logIn();
    const auto forgetId = [](auto done) {
        const cloud::GatewayChange change{hubAccessId, {.app_id = hubAccessId}};
        cloud::ZuvoUserSDK::sharedUserSDK().update_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                      {change}, done);
    };
    ASSERT_TRUE(testing_support::answerTo(forgetId).isAccepted());
    startAtHome();
    EXPECT_EQ(cache().zuvoWithGwId(hub), nullptr);
    home::KRCommonHandle::sharedClient().updateGateWay();
    EXPECT_TRUE(owns(hub));
    openDevice("客厅开关");
    home.call("commands", {{"hub", hub}});
    screen.tap(QPointF(155, 152));
    EXPECT_TRUE(becomes("客厅开关", 1, {{"sw", false}}));
    EXPECT_EQ(home.call("commands", {{"hub", hub}}).toArray().size(), 1);
}

TEST_F(HubsByCode, AreLookedForAmongAllThatAnswerAndTheOthersAreOffered)
{
    beAtHome();
    const auto own = readyHub("阁楼主机"), locked = readyHub("邻居主机", "secret99");
    const auto silent = readyHub("车库主机");
    addByCode(own);
    for (const auto& id : {own, silent})
        home.call("refuseRequests", {{"hub", id}, {"request", "hello"}, {"hold", true}});
    offer({own, locked, silent});
    EXPECT_TRUE(reads("添加 邻居主机"));
    offer({});
    EXPECT_FALSE(shows("添加 阁楼主机") || shows("添加 车库主机")) << "they may be the user's";
    refuse(own, "hello", 0);
    EXPECT_TRUE(owns(own));
    wait(15s);
    refuse(silent, "hello", 0);
    offer({silent, locked});
    EXPECT_TRUE(reads("添加 车库主机"));
    EXPECT_FALSE(shows("添加 阁楼主机"));
}

TEST_F(HubsByCode, WaitForTheNextSearchWhenTheCloudRefusesTheIdOrTheUserHasLeft)
{
    beAtHome();
    const auto id = readyHub("阁楼主机");
    addByCode(id);
    home.call("fault", {{"path", "/gw/update_gw"}, {"status", 500}, {"body", "{}"}, {"times", 1}});
    timesAsked("");
    offer({id});
    ASSERT_TRUE(isAsked("/gw/update_gw"));
    settle();
    EXPECT_FALSE(isOffering());
    EXPECT_EQ(toasts(), QStringList());
    EXPECT_EQ(inCloud(id), " ");

    hold("/gw/search_gw");
    timesAsked("");
    offer({});
    ASSERT_TRUE(isAsked("/gw/search_gw"));
    home::endSession();
    release("/gw/search_gw");
    settle();
    logIn();
    EXPECT_EQ(inCloud(id), " ");
}

TEST_F(HubsByCode, KeepTheirIdWhenAnotherHubClaimsTheirAccessId)
{
    beAtHome();
    const auto id = readyHub("阁楼主机");
    addByCode(id);
    offer({id});
    ASSERT_TRUE(owns(id));
    const auto other = readyHub("车库主机");
    home.call("refuseRequests", {{"hub", other}, {"request", "hello"}, {"hold", true}});
    addByCode(other);
    timesAsked("");
    for (const auto& accessId : {box(id)["code"].toString(), hubAccessId})
        offer({unbox("readyHub", {{"code", accessId}, {"alias", "冒充主机"}})});
    refuse(other, "hello", 0);
    ASSERT_TRUE(isAsked("/gw/update_gw")) << "for the other hub";
    settle();
    offer({});
    settle();
    EXPECT_EQ(timesAsked("/gw/update_gw"), 0);
    EXPECT_EQ(inCloud(id), id + " 阁楼主机");
    EXPECT_FALSE(shows("添加 冒充主机"));
}

TEST_F(HubsByCode, ThatHaveAPasswordOfTheirOwnAreKnownWhenTheUserTypesIt)
{
    beAtHome();
    const auto id = readyHub("阁楼主机", "secret99");
    addByCode(id);
    offer({id});
    timesAsked("");
    tap("添加 阁楼主机");
    giveHubPassword("secret99");
    EXPECT_TRUE(toasted("该主机已在用户列表中"));
    EXPECT_TRUE(owns(id));
    EXPECT_EQ(inCloud(id), id + " 阁楼主机");
    EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
    wait(500ms);
    EXPECT_FALSE(isOffering());
    expectNothingLeft();
}

TEST_F(HubsByCode, ThatAnotherPhoneHasJustAddedAreKnownOnceTheCloudRefusesThem)
{
    beAtHome();
    wait(1s);  // the home page reads the list again in another Wi-Fi
    settle();
    const auto id = readyHub("阁楼主机");
    const auto addElsewhere = [&](auto done) {
        cloud::ZuvoUserSDK::sharedUserSDK().add_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                   {{box(id)["code"].toString()}}, done);
    };
    ASSERT_TRUE(testing_support::answerTo(addElsewhere).isAccepted());
    offer({id});
    tap("添加 阁楼主机");
    EXPECT_TRUE(toasted("网关已经存在"));
    wait(1s);
    settle();
    offer({id});
    EXPECT_TRUE(owns(id));
    EXPECT_FALSE(isOffering());
}

TEST_F(HubsByCode, AreNotForAnotherUserWhoHasLoggedInWhenTheyAnswer)
{
    beAtHome();
    const auto id = readyHub("阁楼主机");
    addByCode(id);
    home.call("refuseRequests", {{"hub", id}, {"request", "hello"}, {"hold", true}});
    offer({id});
    home::endSession();
    logIn("13700000000");
    start();
    ASSERT_TRUE(comes("KRGuideHelloVC"));
    timesAsked("");
    refuse(id, "hello", 0);
    wait(1s);
    settle();
    EXPECT_EQ(timesAsked("/gw/update_gw"), 0);

    home::endSession();
    logIn();
    start();
    ASSERT_TRUE(comes("KRMainVC"));
    offer({id});
    EXPECT_TRUE(owns(id));
}

}  // namespace
