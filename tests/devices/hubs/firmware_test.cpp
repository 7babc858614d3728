#include "devices/hubs/krdeviceupdatevc.h"
#include "devices/hubs/krlowenergyupdatevc.h"
#include "hubtest.h"
#include "platform/phone.h"
#include "ui/pages/jjnavigationcontroller.h"

using namespace devices;

namespace {

class Firmware : public HubTest {
protected:
    void offer(const QString& gwId, const QString& endPoint = {})
    {
        home.call("offerFirmware", {{"hub", gwId},
                                    {"endPoint", endPoint},
                                    {"version", "2.0.0"},
                                    {"description", "更稳定。\n更省电。"}});
        awaitAnnouncement(gwId, true);
    }
    void awaitAnnouncement(const QString& gwId, bool ofUpgrade)
    {
        auto& sdk = KovraConfigSDK::sharedConfigSDK();
        ASSERT_TRUE(until([&] {
            sdk.searchGateway();
            home.call("announceHubs");
            return (sdk.getBroadcastWithId(gwId)->gwVerFlag > 0) == ofUpgrade;
        }));
    }
    void upgrade(const QString& title)
    {
        wait(350ms);  // who sees the rows close up aims anew
        tap(title);
        tap("确定");
    }
    // The hub has been asked for its versions, and whoever asked has the answer.
    void awaitVisits(const QString& gwId = hub)
    {
        settle();
        bool isFree = false;
        home::openHub(gwId, [&](const home::HubAnswer&) { isFree = true; });
        ASSERT_TRUE(until([&] { return isFree; }));
    }
    void poll()
    {
        wait(15s);
        awaitVisits();
    }

    const QString allNewest = "所有设备固件已是最新", unread = "有设备的固件版本获取失败";
    const QString wallSwitch = "客厅开关", tapSensor = "敲敲";
};

}  // namespace

TEST_F(Firmware, ShowsTheCloudsVersionsAwayFromHome)
{
    goAway();
    home.call("offerFirmware", {{"hub", hub}, {"version", "2.0.0"}});
    device("走廊开关")->setAlias("旧名");  // another phone has renamed it since the devices were read
    openPage("KRDeviceUpdateVC");
    EXPECT_TRUE(shows("客厅主机") && shows("1.2.0") && shows("走廊开关"));
    EXPECT_TRUE(shows("无法检查其更新") && !shows(allNewest));
    picture("firmware away");
    tap("客厅主机");
    EXPECT_TRUE(toasted("请将手机网络切换到与主机同一网络环境中") && !shows("固件版本已最新"));
}

TEST_F(Firmware, FollowsThePhoneIntoTheHubsNetwork)
{
    goAway();
    openPage("KRDeviceUpdateVC");
    EXPECT_TRUE(shows("无法检查其更新"));
    goAway(false);
    endSearch();
    EXPECT_TRUE(shows(allNewest) && !shows("无法检查其更新"));
}

TEST_F(Firmware, AsksAFailingCloudForNoMoreThanTheHubs)
{
    openPage("KRDeviceUpdateVC");
    home.call("fault", {{"path", ""}, {"status", 502}});
    timesAsked("");
    platform::notify(platform::phonenotice::willEnterForeground);
    EXPECT_TRUE(reads(unread));
    settle();
    EXPECT_LT(timesAsked(""), 5);
    EXPECT_TRUE(shows("客厅主机") && shows("1.2.0")) << "what is known stays";
    home.call("fault", {{"path", ""}});
    EXPECT_TRUE(sees([this] { return shows(allNewest); }));
}

TEST_F(Firmware, IsTheNewestWhenNoHubAtHomeOffersAnother)
{
    openPage("KRDeviceUpdateVC");
    EXPECT_TRUE(shows(allNewest));
    picture("firmware newest");
    tap("客厅主机");
    EXPECT_TRUE(shows("固件版本已最新"));
    wait(2500ms);
    EXPECT_FALSE(shows("固件版本已最新"));
}

TEST_F(Firmware, SaysThatAVersionCouldNotBeRead)
{
    for (const char* path : {"/device/list_ep", "/endpoint/get_info", "/device/get_info"}) {
        SCOPED_TRACE(path);
        home.call("fault", {{"path", path}, {"status", 200}, {"body", R"({"error_code":1})"}});
        openPage("KRDeviceUpdateVC");
        EXPECT_TRUE(shows(unread) && !shows(allNewest));
        EXPECT_NE(shows("客厅主机"), QString(path) == "/device/get_info") << "the others are listed";
        home.call("fault", {{"path", path}});
        page<KRDeviceUpdateVC>().versionData();
        settle();
        EXPECT_TRUE(shows(allNewest) && !shows(unread));
        tapBack();
    }
    offer(hub);
    refuse("hello");
    openPage("KRDeviceUpdateVC");
    EXPECT_TRUE(reads(unread));
    picture("firmware unread");
    refuse("hello", {{"status", 0}});
    tap("加载失败，点击重试");
    EXPECT_TRUE(sees([this] { return !shows(unread) && !shows("加载失败"); }));
}

TEST_F(Firmware, UpgradesAndFollowsTheHub)
{
    offer(hub, wallSwitch);
    offer(otherHub);
    openPage("KRDeviceUpdateVC");
    EXPECT_TRUE(reads(wallSwitch) && reads("二楼主机"));
    EXPECT_FALSE(shows(allNewest));
    picture("firmware offers");
    tap("二楼主机");
    EXPECT_TRUE(shows("升级到最新固件版本2.0.0? (当前版本1.0.7)") && shows("更省电"));
    picture("firmware question");
    tap("取消");

    refuse("upgrade");
    upgrade(wallSwitch);
    EXPECT_TRUE(toasted("升级失败"));
    timesAsked("");
    endSearch();
    EXPECT_EQ(timesAsked("/gw/search_gw"), 0) << "nothing to follow";
    refuse("upgrade", {{"status", 0}});
    refuse("hello");
    upgrade(wallSwitch);
    EXPECT_TRUE(toasted("主机连接失败"));
    refuse("hello", {{"status", 0}});

    // The simulated hub's upgrade takes a step with each reading of the page, and the page reads when a
    // search has ended. So the search under way ends now, and no other begins by itself.
    home::KRCommonHandle::sharedClient().closeGatewayTimer();
    wait(10s);
    upgrade(wallSwitch);
    EXPECT_TRUE(reads("固件升级中。。"));
    wait(2500ms);
    refuse("versions", {}, otherHub);  // it answers without a list
    for (int step = 0; step < 2; ++step) {
        endSearch();
        awaitVisits();
    }
    awaitVisits(otherHub);
    EXPECT_FALSE(shows("二楼主机"));
    tap(wallSwitch);
    EXPECT_TRUE(toasted("版本升级中..."));
    picture("firmware installing");
    endSearch();
    EXPECT_TRUE(reads("2.0.0") && reads(unread));
    EXPECT_FALSE(shows(allNewest)) << "the other hub announces an upgrade and doesn't tell of it";
    refuse("versions", {{"status", 0}}, otherHub);
    endSearch();
    EXPECT_TRUE(reads("二楼主机"));
    EXPECT_FALSE(shows(unread) || shows("加载失败"));
}

TEST_F(Firmware, AsksForOnePasswordAtATimeAndTakesNoForAnAnswer)
{
    for (const auto& id : {hub, otherHub}) {
        offer(id);
        changePasswordElsewhere(id);
    }
    openPage("KRDeviceUpdateVC");
    awaitVisits(hub);
    awaitVisits(otherHub);
    ASSERT_TRUE(asksForPassword());
    EXPECT_FALSE(shows(allNewest));
    const auto declined = all<ui::ZuvoDialog>()[0]->messageLabel().text();
    const QString other = declined == "客厅主机" ? "二楼主机" : "客厅主机";
    tap("取消");
    typePassword("theirs");
    upgrade(other);
    EXPECT_TRUE(reads("固件升级中。。"));
    endSearch();
    awaitVisits(hub);
    awaitVisits(otherHub);
    EXPECT_TRUE(all<ui::ZuvoDialog>().isEmpty());
    EXPECT_FALSE(shows(declined) || shows(allNewest));
}

TEST_F(Firmware, LeadsThroughTheUpgradeOfALowEnergyDevice)
{
    offer(hub, tapSensor);
    openPage("KRDeviceUpdateVC");
    upgrade(tapSensor);
    ASSERT_EQ(pageName(), "KRLowEnergyUpdateVC");
    picture("low energy start");
    changePasswordElsewhere();
    tap("开始");
    ASSERT_TRUE(asksForPassword());
    tap("取消");
    EXPECT_FALSE(shows("升级中，请稍后"));
    refuse("upgrade");
    tap("开始");
    typePassword("theirs");
    EXPECT_TRUE(toasted("升级失败"));
    timesAsked("");
    poll();
    EXPECT_EQ(timesAsked("/gw/search_gw"), 0) << "nothing to follow";

    refuse("upgrade", {{"status", 0}});
    tap("开始");
    EXPECT_TRUE(reads("固件升级中。。"));
    awaitVisits();
    poll();
    EXPECT_TRUE(shows("开始")) << "the device still sleeps";
    home.call("syncEndPoint", {{"hub", hub}, {"endPoint", tapSensor}});
    poll();
    EXPECT_TRUE(shows("固件下载中...") && !shows("开始"));
    picture("low energy downloading");
    home.call("loseUpgrades", {{"hub", hub}});
    poll();
    EXPECT_TRUE(shows("开始") && !shows("升级完成") && !shows("完成"));
    picture("low energy lost");
    hear(hub);
    tap("开始");
    EXPECT_TRUE(reads("固件升级中。。"));
    awaitVisits();
    home.call("syncEndPoint", {{"hub", hub}, {"endPoint", tapSensor}});
    poll();
    EXPECT_TRUE(shows("固件下载中..."));
    stack().push(std::make_shared<ui::Controller>());  // as when a push is tapped meanwhile
    wait(1s);
    stack().pop();
    poll();
    EXPECT_TRUE(shows("安装固件，请勿断电..."));

    // Out of the hub's reach, the cloud's old version doesn't mean that it is done.
    goAway();
    poll();
    EXPECT_FALSE(shows("完成"));
    goAway(false);
    hear(hub);
    poll();
    EXPECT_TRUE(shows("升级完成"));
    awaitAnnouncement(hub, false);
    poll();
    EXPECT_TRUE(shows("固件版本:2.0.0"));
    picture("low energy done");
    timesAsked("");
    poll();
    EXPECT_EQ(timesAsked("/endpoint/get_info"), 0);
    tap("完成");
    EXPECT_EQ(pageName(), "KRMainVC");
}

TEST_F(Firmware, OffersNoUpgradeThatWasDoneMeanwhile)
{
    offer(hub, tapSensor);
    offer(otherHub);
    openPage("KRDeviceUpdateVC");
    EXPECT_TRUE(reads(tapSensor) && reads("二楼主机"));  // no row moves under the finger any more
    upgrade(tapSensor);
    tap("开始");
    EXPECT_TRUE(reads("固件升级中。。"));
    home.call("syncEndPoint", {{"hub", hub}, {"endPoint", tapSensor}});
    for (int step = 0; step < 3; ++step)
        poll();
    awaitAnnouncement(hub, false);
    tapBack();
    EXPECT_TRUE(sees([&] { return !shows(tapSensor) && shows("客厅主机"); }));
    settle();  // its rows come anew, and none may do so under the finger

    upgrade("二楼主机");
    EXPECT_TRUE(reads("固件升级中。。"));
    for (int step = 0; step < 4; ++step) {
        endSearch();
        awaitVisits(otherHub);
    }
    awaitAnnouncement(otherHub, false);
    endSearch();
    EXPECT_TRUE(reads(allNewest)) << "it listens again";
}

TEST_F(Firmware, IsFollowedOnlyUntilThePageIsLeft)
{
    offer(hub, tapSensor);
    openPage("KRDeviceUpdateVC");
    upgrade(tapSensor);
    tap("开始");
    EXPECT_TRUE(reads("固件升级中。。"));
    awaitVisits();
    refuse("versions", {{"silent", true}});
    wait(15s);
    settle();
    const std::weak_ptr<const ui::Controller> page = stack().viewControllers().back();
    stack().popToRoot(false);
    // The last visit has up to 15 seconds to be let in, and as many for the answer.
    for (int second = 0; second < 35; ++second, settle())
        wait(1s);
    EXPECT_TRUE(page.expired()) << "it still asks a hub that is silent";
}
