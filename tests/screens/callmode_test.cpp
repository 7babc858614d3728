#include "support/application.h"
#include "support/joining.h"

#include "devices/lighting/curtainview.h"

using namespace devices;

// The hub misses two commands, so the third one is still waiting when the scene is called.
TEST_F(ApplicationTest, ASceneComesAfterWhatWasTappedBefore)
{
    const QString curtain = "主卧窗帘";  // shut by the scene
    startAtHome();
    openDevice(curtain);
    home.call("spoilCommands", {{"hub", hub}, {"lose", 4}});
    for (const auto move : {CurtainMove::Pause, CurtainMove::Close, CurtainMove::Open})
        screen.tap(pageView<CurtainView>().column(CurtainView::Left).button(move));
    tapBack();
    tap("睡眠");
    EXPECT_TRUE(toasted("已切换到睡眠"));
    EXPECT_TRUE(becomes(curtain, 1, {{"control", 2}}));
    wait(2s);
    settle();
    EXPECT_EQ(valueOf(curtain, 1)["control"], 2);
}

TEST_F(ApplicationTest, ASceneTellsThatADeviceIsOffLineOnlyWhileItIs)
{
    const QString lamp = "餐厅调光灯", curtain = "主卧窗帘", offline = "有设备不在线";
    setOnline(lamp, false);
    setOnline(curtain, false);
    restart();  // the home page has them grey
    tap("睡眠");
    EXPECT_TRUE(toasted("已切换到睡眠") && toasted(offline));
    EXPECT_NE(valueOf(lamp, 2)["light"], 10);
    home.call("fault", {{"path", "/query_mode"}, {"hold", true}});
    tap("睡眠");
    EXPECT_TRUE(toasted("已切换到睡眠"));
    tap("回家");
    home.call("fault", {{"path", "/query_mode"}});
    settle();
    EXPECT_EQ(toasts(), QStringList{"已切换到回家"}) << "it isn't among the devices of the scene called last";
    setOnline(lamp, true);
    tap("睡眠");
    EXPECT_TRUE(toasted("已切换到睡眠") && toasted(offline)) << "the other one isn't back";
    setOnline(curtain, true);
    tap("睡眠");
    settle();
    EXPECT_EQ(toasts(), QStringList{"已切换到睡眠"}) << "both are back, though still grey";
    EXPECT_TRUE(becomes(lamp, 2, {{"light", 10}}));
}

TEST_F(ApplicationTest, ASceneDoesWithoutTheFormerHubOfADevice)
{
    const auto lamp = device("餐厅调光灯");
    addToHub(home, *lamp, otherHub);
    wait(3s);  // until the scene names it
    settle();
    const auto setOnline = [&](const QString& accessId, bool online) {
        home.call("setOnline", {{"accessId", accessId}, {"endPoint", lamp->epId()}, {"online", online}});
    };
    setOnline(hubAccessId, false);
    setOnline(otherHubAccessId, false);
    restart();
    setOnline(otherHubAccessId, true);
    toasts();
    tap("睡眠");
    settle();
    EXPECT_EQ(toasts(), QStringList{"已切换到睡眠"});
}
