#include "app/pushhandler.h"
#include "cloud/data/error.h"
#include "home/notices.h"
#include "home/session.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/timeofday.h"
#include "support/application.h"
#include "ui/kit/alert.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/prompts.h"

using app::PushHandler;

namespace {

struct Push : ApplicationTest {
    void tapPush(const char* key = "epinfos", const QString& value = camera)
    {
        handler.setActive(false);
        handler.received({{"aps", QVariantMap{{"alert", "有人按门铃"}}}, {key, value}});
    }
    // Closes it again, too.
    bool isCameraOpen()
    {
        const bool isOpen = pageName() == "CMEventListVC" || pageName() == "CMLiveVC";
        stack().popToMain(false);
        return isOpen;
    }

    // At the first user's door.
    static inline const QString camera = "5d1f0a6c7b2e4f03/00124B0000000011/10090003";
    PushHandler& handler = PushHandler::sharedHandler();
};

}  // namespace

TEST_F(Push, OpensTheCameraThatATappedOneNames)
{
    startAtHome();
    const QString timed = R"({"appId": "5d1f0a6c7b2e4f03", "epId": "00124B0000000011", "epType": %1})";
    const std::tuple<const char*, QString, bool> cases[] = {
        {"timeInfo", timed.arg("\"10090003\""), true},
        {"timeInfo", timed.arg("10090003"), true},
        {"timeInfo", timed.arg("\"10080000\""), false},
        {"timeInfo", R"({"appId": "5d1f0a6c7b2e4f03")", false},
        {"epinfos", camera, true},
        {"epinfos", "broken,hub/x/1," + camera + ",hub/EP2/10090003", true},
        {"epinfos", camera + "/more", false},
        {"epinfos", "", false},
        {"epinfos", "5d1f0a6c7b2e4f03/00124B0000000012/10090003", false},
        {"epinfos", "another/00124B0000000011/10090003", false},
        {"other", camera, false},
    };
    for (const auto& [key, value, opens] : cases) {
        tapPush(key, value);
        settle();  // a camera that isn't known is looked for
        EXPECT_EQ(isCameraOpen(), opens) << key << ' ' << value.toStdString();
    }

    handler.setActive(true);
    handler.received(
        {{"aps", QVariantMap{{"alert", QVariantMap{{"body", "门口有动静"}}}}}, {"epinfos", camera}});
    handler.received({{"aps", QVariantMap{{"alert", "大门打开"}}}});
    EXPECT_TRUE(shows("门口有动静") && shows("大门打开")) << "neither hides the other";
    EXPECT_FALSE(isCameraOpen()) << "only its text is shown";

    handler.sessionEnded();
    handler.received({{"aps", QVariantMap{{"alert", "有烟"}}}});
    EXPECT_TRUE(shows("有烟") && !shows("大门打开")) << "that was for the former user";
}

TEST_F(Push, OpensNothingOfAnotherUser)
{
    logIn("13700000000");
    start({{PushHandler::launchOption, QVariantMap{{"epinfos", camera}}}});
    settle();
    EXPECT_FALSE(isCameraOpen());
    tapPush();
    settle();
    EXPECT_FALSE(isCameraOpen());

    ::home::endSession();
    tapPush();
    wait(500ms);
    EXPECT_EQ(pageName(), "KRLoginVC");
}

TEST_F(Push, WaitsForTheListOfDevices)
{
    logIn();
    home.call("fault", {{"path", "/gw/search_gw"}, {"status", 502}});
    start({{PushHandler::launchOption, QVariantMap{{"epinfos", camera}}}});
    settle();
    EXPECT_FALSE(isCameraOpen());
    home.call("fault", {{"path", "/gw/search_gw"}});
    platform::notify(::home::deviceAdded);
    wait(500ms);
    settle();
    EXPECT_TRUE(isCameraOpen());

    home.setGate("https", simulator::Faults{.refuse = true});
    restart();
    tapPush();
    settle();
    EXPECT_TRUE(isCameraOpen()) << "a stored list counts";
}

TEST_F(Push, OutlastsALoginThatHasRunOut)
{
    logIn();
    model::ZDUserDefault::sharedDefault().expiredTime.set("1");
    start({{PushHandler::launchOption, QVariantMap{{"epinfos", camera}}}});
    settle();
    EXPECT_TRUE(isCameraOpen());
}

TEST_F(Push, WakesAPhoneWhoseLoginHasRunOut)
{
    startAtHome();
    for (const int left : {-60, 20}) {  // seconds by the phone's clock; the cloud's may be ahead
        const auto ends = platform::timeOfDay().toSecsSinceEpoch() + left;
        model::ZDUserDefault::sharedDefault().expiredTime.set(QString::number(ends));
        home.call("endLogin", {{"expired", true}});
        for (const bool hasNetwork : {false, true}) {
            home.setGate("https", simulator::Faults{.refuse = !hasNetwork});
            setReachability(hasNetwork ? platform::Reachability::WiFi : platform::Reachability::None);
            if (!hasNetwork) {
                platform::notify(platform::phonenotice::willEnterForeground);
                tapPush();
            }
            settle();
        }
        EXPECT_TRUE(sees([this] { return isCameraOpen(); })) << left;
    }
    settle();
    model::ZDUserDefault::sharedDefault().expiredTime.set("1");
    platform::notify(cloud::tokenInvalid);
    tapPush();
    wait(0ms);  // the login page comes only now
    EXPECT_TRUE(sees([this] { return isCameraOpen(); }));
}

TEST_F(Push, OpensTheCameraFromAPageWhereTheLoginHasRunOut)
{
    startAtHome();
    openDevice("客厅开关");
    model::ZDUserDefault::sharedDefault().expiredTime.set("1");
    home.call("endLogin", {{"expired", true}});
    tapPush();
    EXPECT_TRUE(sees([] { return pageName() == "CMEventListVC"; }));
}

TEST_F(Push, LeavesWhatIsBeingMadeInACamerasSettings)
{
    model::ZDUserDefault::sharedDefault().guidStr.set(true, "camera_show");
    openDevice("门口摄像头");
    ASSERT_TRUE(sees([this] { return home.call("camera")["sessions"] == 1; }));
    tapRight();
    tap("定时推送");
    settle();
    wait(500ms);
    tapRight();
    fill("请输入名字", "孩子放学");
    const auto isLive = [] { return pageName() == "CMLiveVC"; };
    for (int push = 0; push < 2; ++push) {
        tapPush();
        EXPECT_TRUE(sees(isLive));
    }
    stack().pop();
    stack().pop();
    EXPECT_TRUE(reads("孩子放学"));
}

TEST_F(Push, TakesAwayTheQuestionsOfThePagesThatItCovers)
{
    startAtHome();
    home.call("setHubPassword", {{"hub", hub}, {"password", "theirs"}});
    openPage("OneKeyWaitingVC", hub);
    const auto asks = [&] { return !all<ui::ZuvoDialog>().isEmpty(); };
    ASSERT_TRUE(sees(asks));
    stack().popToMain(false);
    wait(500ms);
    EXPECT_FALSE(asks()) << "it goes with its page, whoever closes that";

    openPage("OneKeyWaitingVC", hub);
    ASSERT_TRUE(sees(asks));
    ui::showAlert({.title = "是否退出登录？", .buttons = {"取消", "确定"}});
    tapPush();
    wait(500ms);
    EXPECT_FALSE(asks() || shows("是否退出登录？"));
    EXPECT_TRUE(isCameraOpen());
}
