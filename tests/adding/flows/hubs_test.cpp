#include "adding/gateway/wifihandover.h"
#include "model/dates.h"
#include "platform/settings.h"
#include "stepstest.h"

namespace {

class AddingHubs : public StepsTest {
protected:
    void joinHub()
    {
        home.call("joinHub");
        ASSERT_TRUE(sees([] { return home::currentWifiSSID().startsWith("RuruRed_"); }));
    }
    void goToWifiForm()
    {
        openList();
        tap("智能家庭主机");
        tap("下一步");
        joinHub();
        tap("下一步");
        ASSERT_TRUE(comes("ZuvoOnlineVC"));
    }
    void handOver(const QString& password = wifiPassword)
    {
        enterWifi("扫描并添加", password);
        wait(3s);
    }
    int handOvers() { return home.call("air")["handOvers"].toInt(); }
    void goToModuleWaiting()
    {
        openList();
        tap("智能家居主机+");
        ASSERT_TRUE(comes("MTOnlineVC"));
        picture("add module form");
        enterWifi("下一步");
        ASSERT_TRUE(comes("MTConfigVC"));
    }
};

TEST(HubAccessPoint, TellsTheHubsId)
{
    using Id = std::optional<QString>;
    const std::pair<const char*, Id> cases[] = {
        {"RURURED_Hub01", "Hub01"}, {"RuruRed", ""}, {"RuruRed_A_B", ""}, {"MyRuruRed_1", {}}, {"", {}}};
    for (const auto& [name, id] : cases)
        EXPECT_EQ(adding::hubIdOfAccessPoint(name), id) << name;
}

TEST_F(AddingHubs, ANewUserIsGreetedAndBindsAHubFromItsAccessPoint)
{
    startWithoutHub();
    picture("add greeting");
    const auto id = unbox("hub", {{"answers", 3}});
    const auto other = unbox("readyHub");
    tap("开始");
    picture("add first list");
    tap("智能家庭主机");
    ASSERT_TRUE(comes("ZuvoPrepareVC"));
    picture("add hub prepare");
    join("");
    tap("下一步");
    EXPECT_TRUE(toasted("请先将手机连接到wifi"));
    join();
    tap("下一步");
    ASSERT_TRUE(comes("ZuvoStartVC"));
    EXPECT_TRUE(shows(platform::settingText("hub.accessPointPassword")));
    tap("下一步");
    EXPECT_TRUE(toasted("请先连接到指定WIFI"));
    picture("add hub start");

    home.call("joinHub", {{"hub", id}});
    ASSERT_TRUE(sees([] { return home::currentWifiSSID() != homeWifi; }));
    tap("下一步");
    ASSERT_TRUE(comes("ZuvoOnlineVC"));
    EXPECT_EQ(form().ssidTF().text(), homeWifi);
    handOver();
    ASSERT_TRUE(comes("ZuvoConfigVC"));
    picture("add hub waiting");
    ASSERT_TRUE(sees([] { return home::currentWifiSSID() == homeWifi; }));
    find({other, id});
    ASSERT_TRUE(comes("ZuvoEditVC"));
    picture("add hub edit");
    EXPECT_TRUE(until([&] { return box(id)["timeZone"].toInt() == model::KRTimeZone::currentTimeZone(); }));
    EXPECT_EQ(box(id)["timesTold"], 1);
    tap("完成");
    ASSERT_TRUE(comes("KRMainVC"));
    EXPECT_EQ(stack().existViewController("KRGuideHelloVC"), nullptr);
    EXPECT_TRUE(owns(id));
    EXPECT_EQ(home::KRDataCache::sharedInstance().gateway_list().size(), 1);
    EXPECT_EQ(added, QStringList({id, "-"}));
    expectNothingLeft();
}

TEST_F(AddingHubs, AHandOverThatFailsIsSaidAndEndsWithThePage)
{
    const auto id = unbox("hub", {{"answers", 0}});
    goToWifiForm();
    enterWifi("扫描并添加", QString(129, 'p'));
    EXPECT_TRUE(toasted(adding::wifiTooLong));
    fill(form().ssidTF(), "");
    enterWifi("扫描并添加");
    EXPECT_TRUE(toasted("请输入要接入wifi的ssid"));
    fill(form().ssidTF(), homeWifi);
    handOver("wrong");
    wait(27s);
    EXPECT_TRUE(toasted("向主机发送wifi信息超时了。。"));
    wait(5s);

    home.call("box", {{"hub", id}, {"answers", 1}, {"status", 1}});
    handOver();
    EXPECT_TRUE(toasted("向主机发送wifi信息失败了。。"));
    wait(500ms);
    tapBack();
    ASSERT_TRUE(comes("ZuvoStartVC"));
    handOvers();
    wait(10s);
    EXPECT_FALSE(isConnected(id));
    EXPECT_EQ(handOvers(), 0);

    tap("下一步");
    handOver();
    EXPECT_TRUE(toasted("向主机发送wifi信息失败了。。"));
    home.call("box", {{"hub", id}, {"status", 0}});
    wait(3s);
    EXPECT_TRUE(comes("ZuvoConfigVC")) << "it may still accept";
}

TEST_F(AddingHubs, OfTheAccountAreOnlyToldTheNewWifi)
{
    const auto other = unboxOwn("moduleHub", "楼上主机"), id = unboxOwn("hub");
    goToWifiForm();
    handOver("wrong");
    ASSERT_TRUE(comes("ZuvoConfigVC"));
    home.call("switchOn", {{"hub", other}});
    find({other});
    EXPECT_EQ(pageName(), "ZuvoConfigVC") << "that hub alone is sought";
    join("RuruRed_hub");
    home.call("switchOn", {{"hub", id}});
    find({id});
    EXPECT_EQ(pageName(), "ZuvoConfigVC") << "it is heard on its own Wi-Fi";
    join();
    find({id});
    expectBack("书房设备");

    const auto module = unboxOwn("moduleHub", "楼下主机");
    openList();
    tap("智能家居主机+");
    enterWifi("下一步");
    find({module});
    expectBack("楼下主机");

    const auto byCode = unbox("moduleHub", {{"alias", "阁楼主机"}});
    addByCode(byCode);
    home.call("fault", {{"path", "/gw/update_gw"}, {"status", 500}, {"body", "{}"}});
    timesAsked("");
    goToModuleWaiting();
    find({byCode, unbox("readyHub")});
    expectBack("阁楼主机");
}

TEST_F(AddingHubs, AreToldTheWifiThatThePhoneCameFrom)
{
    goToWifiForm();
    fill(form().ssidTF(), "小明家_2G");
    fill(form().pwdTF(), "secret");
    for (const QString& wifi : {homeWifi, QStringLiteral("楼上")}) {
        tapBack();
        tapBack();
        ASSERT_TRUE(comes("ZuvoPrepareVC"));
        join(wifi);
        tap("下一步");
        joinHub();
        tap("下一步");
        ASSERT_TRUE(comes("ZuvoOnlineVC"));
        EXPECT_EQ(form().ssidTF().text(), wifi == homeWifi ? "小明家_2G" : wifi);
        EXPECT_EQ(form().pwdTF().text(), wifi == homeWifi ? "secret" : "");
    }
}

TEST_F(AddingHubs, AreNotToldTheirOwnWifi)
{
    openList();
    joinHub();
    tap("智能家庭主机");
    tap("下一步");
    tap("下一步");
    ASSERT_TRUE(comes("ZuvoOnlineVC"));
    enterWifi("扫描并添加");
    EXPECT_TRUE(toasted("请输入要接入wifi的ssid"));
    fill(form().ssidTF(), "小明家_2G");
    tapBack();
    tapBack();
    join();
    tap("下一步");
    joinHub();
    tap("下一步");
    EXPECT_EQ(form().ssidTF().text(), "小明家_2G");
    EXPECT_EQ(form().pwdTF().text(), wifiPassword);
    fill(form().ssidTF(), homeWifi);
    handOver();
    EXPECT_TRUE(comes("ZuvoConfigVC"));
}

TEST_F(AddingHubs, OneThatHasJoinedAfterTheFailureIsFoundAtTheNextTry)
{
    const auto id = unbox("hub");
    goToWifiForm();
    handOver("wrong");
    ASSERT_TRUE(comes("ZuvoConfigVC"));
    wait(180s);
    ASSERT_TRUE(comes("ZuvoFailureVC"));
    join();
    home.call("switchOn", {{"hub", id}});
    hear(id);
    tap("重试");
    ASSERT_TRUE(comes("ZuvoOnlineVC"));
    handOver();
    find({id});
    EXPECT_TRUE(comes("ZuvoEditVC"));
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(AddingHubs, TheOneThatWasToldTheWifiIsSought)
{
    unbox("hub");
    goToWifiForm();
    handOver("wrong");
    ASSERT_TRUE(comes("ZuvoConfigVC"));
    wait(180s);
    ASSERT_TRUE(comes("ZuvoFailureVC"));
    tap("重试");
    ASSERT_TRUE(comes("ZuvoOnlineVC"));
    const auto other = unbox("hub");
    joinHub();
    handOver();
    ASSERT_TRUE(comes("ZuvoConfigVC"));
    find({other});
    EXPECT_TRUE(comes("ZuvoEditVC"));
}

TEST_F(AddingHubs, AHubThatNeverJoinsFailsAndGivingUpEndsTheFlow)
{
    unbox("hub");
    goToWifiForm();
    handOver("wrong");
    ASSERT_TRUE(comes("ZuvoConfigVC"));
    find({unbox("readyHub")});
    wait(180s);
    ASSERT_TRUE(comes("ZuvoFailureVC"));
    pictureFailure("add hub failure");
    tap("重试");
    ASSERT_TRUE(comes("ZuvoOnlineVC"));
    join();
    handOver("wrong");
    EXPECT_TRUE(toasted("请先连接到指定WIFI"));
    joinHub();
    wait(3s);
    ASSERT_TRUE(comes("ZuvoConfigVC"));
    tap("取消");
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_EQ(added, QStringList("-"));
    expectNothingLeft();
}

TEST_F(AddingHubs, LeavingBeforeTheHubWasToldReloadsNothing)
{
    unbox("hub");
    goToWifiForm();
    for (const auto* name : {"ZuvoStartVC", "ZuvoPrepareVC", "KROneKeyVC"}) {
        tapBack();
        ASSERT_TRUE(comes(name));
    }
    EXPECT_EQ(added, QStringList());
    expectNothingLeft();
}

TEST_F(AddingHubs, AHubOnAModuleIsBoundAtOnceAndMayBeNamed)
{
    const auto id = unbox("moduleHub");
    goToModuleWaiting();
    EXPECT_TRUE(shows("90秒"));
    picture("add module waiting");
    find({unbox("wiredCamera"), id});
    ASSERT_TRUE(comes("MTSuccessVC"));
    picture("add module success");
    EXPECT_EQ(added, QStringList(id));
    EXPECT_TRUE(until([&] { return box(id)["timeZone"].toInt() == model::KRTimeZone::currentTimeZone(); }));
    tap("前往修改");
    ASSERT_TRUE(comes("MyZuvoEditVC"));
    EXPECT_TRUE(owns(id));
    tapBack();
    ASSERT_TRUE(comes("KRMainVC"));
    expectNothingLeft();
}

TEST_F(AddingHubs, HubsThatTheUserHasAddedByTheirCodeAreNotTakenForTheNewOne)
{
    const auto addReady = [&](const QString& name, const QString& password = {}) {
        const auto id = unbox("readyHub", {{"alias", name}, {"password", password}});
        addByCode(id);
        return id;
    };
    const auto expectGoesOn = [&](const QStringList& own) {
        for (const auto& id : own)
            EXPECT_TRUE(owns(id));
        EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
        ASSERT_TRUE(comes("MTConfigVC"));
        EXPECT_TRUE(isSending());
        EXPECT_TRUE(shows("秒"));
    };
    goToModuleWaiting();
    const QStringList open{addReady("阁楼主机"), addReady("车库主机")};
    timesAsked("");
    find(open);
    expectGoesOn(open);
    const auto locked = addReady("花园主机", "secret99");
    timesAsked("");
    find({locked});
    giveHubPassword("secret99");
    expectGoesOn({locked});

    const QStringList listed{addReady("楼上主机", "secret99"), addReady("楼下主机", "secret99")};
    timesAsked("");
    find(listed);
    ASSERT_TRUE(comes("MTListVC"));
    for (const auto* name : {"楼上主机", "楼下主机"}) {
        tap(name);
        giveHubPassword("secret99");
        EXPECT_TRUE(toasted("已在用户列表中"));
        wait(500ms);
    }
    expectGoesOn(listed);
    find({unbox("moduleHub")});
    ASSERT_TRUE(comes("MTSuccessVC"));
}

TEST_F(AddingHubs, AHubOnAModuleFailsAfterNinetySecondsOrWhenTheCloudRefuses)
{
    goToModuleWaiting();
    wait(90s);
    ASSERT_TRUE(comes("MTFailureVC"));
    EXPECT_TRUE(shows("智能家居主机+添加"));
    const auto id = unbox("moduleHub");
    tap("重试");
    refuseBinding(R"({"error": "不行"})");
    tap("下一步");
    find({id});
    EXPECT_TRUE(toasted("不行"));
    ASSERT_TRUE(comes("MTFailureVC"));
    tapBack();
    tapBack();
    ASSERT_TRUE(comes("KROneKeyVC"));
    expectNothingLeft();
}

TEST_F(AddingHubs, NoOtherHubIsBoundWhileOneIsAndItsLateAnswerMovesNoPage)
{
    const auto first = unbox("moduleHub"), second = unbox("moduleHub", {{"alias", "楼上主机"}});
    goToModuleWaiting();
    find({first, second});
    ASSERT_TRUE(comes("MTListVC"));
    home.call("fault", {{"path", "/gw/add_gw"}, {"hold", true}});
    tap("楼上主机");
    ASSERT_TRUE(sees([&] { return timesAsked("/gw/add_gw") == 1; }));
    wait(500ms);
    tapBack();
    ASSERT_TRUE(comes("MTConfigVC"));
    find({});
    home.call("fault", {{"path", "/gw/add_gw"}});
    EXPECT_TRUE(until([&] { return added == QStringList(second); }));
    EXPECT_EQ(pageName(), "MTConfigVC");
}

TEST_F(AddingHubs, OfSeveralHubsOnAModuleOneIsBoundOnce)
{
    const auto first = unbox("moduleHub"), second = unbox("moduleHub", {{"alias", "楼上主机"}});
    goToModuleWaiting();
    find({first, second});
    ASSERT_TRUE(comes("MTListVC"));
    tap("刷新");
    EXPECT_TRUE(shows("正在刷新"));
    picture("add module list");
    wait(1s);
    EXPECT_FALSE(shows("正在刷新"));

    home.call("fault", {{"path", "/gw/add_gw"}, {"hold", true}});
    tap("楼上主机");
    ASSERT_TRUE(sees([&] { return timesAsked("/gw/add_gw") == 1; }));
    wait(500ms);
    tap("智能主机+");
    EXPECT_FALSE(isConnected(first));
    home.call("fault", {{"path", "/gw/add_gw"}});
    ASSERT_TRUE(comes("MTSuccessVC"));
    EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
    tap("以后再说");
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_EQ(added, QStringList({second, "-"}));
    expectNothingLeft();
}

}  // namespace
