#include "devices/lighting/jlmcurtainvc.h"
#include "devices/lighting/jlmsettingvc.h"
#include "home/hubrequest.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "screens/openpage.h"
#include "support/application.h"
#include "ui/kit/switch.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/prompts.h"

using namespace devices;

namespace {

const QString study = "书房窗帘";

struct CurtainMotor : ApplicationTest {
    static JLMCurtainView& curtain() { return pageView<JLMCurtainView>(); }
    QJsonValue motor(QJsonObject how = {})
    {
        how["device"] = study;
        return home.call("curtain", how);
    }
    void setDeaf(bool deaf) { home.call("setDeaf", {{"device", study}, {"deaf", deaf}}); }
    void open()
    {
        openDevice(study);
        tap("知道了");
        ASSERT_TRUE(reads("开度 40 %"));
        wait(2s);
    }
    void openSettings()
    {
        open();
        tapRight();
        settle();
    }
    // As the page that is seen would hear it.
    void report(int dpId, const QString& value, int type = 0)
    {
        dynamic_cast<cloud::KRNotifyCallbackDelegate&>(page()).didReceiveNotifyMessageAtPointPath(
            QStringLiteral("hub/00124B0000000008/%1").arg(dpId), type, value, {});
        wait(0ms);
    }
    static QPointF onSlider(double x) { return {x, curtain().height() - 58}; }
    static QPointF mark(int level) { return onSlider(35.5 + 250.0 / 3 * level); }
    ui::Switch& switchOf(const QString& title)
    {
        const auto* row = screen.find(title)->superview()->superview();
        const auto switches = all<ui::Switch>();
        return **std::ranges::find_if(switches, [row](const auto* one) { return one->isInside(*row); });
    }
    bool knowsIt() { return platform::writeJson(home.call("devices")).contains(study.toUtf8()); }
    void askToDelete()
    {
        tap("删除设备");
        tap("确定");
    }
};

}  // namespace

TEST_F(CurtainMotor, RunsStopsAndIsFollowed)
{
    open();
    picture("curtain motor");
    motor({{"step", 600000}});
    screen.tap(curtain().btn_open());
    wait(400ms);
    EXPECT_FALSE(curtain().btn_open().isUserInteractionEnabled());
    screen.save("curtain motor opening");
    EXPECT_TRUE(reads("开度 50 %"));
    report(7, R"({"speed":2})");  // cancels nothing of the button's
    EXPECT_TRUE(sees([] { return !curtain().btn_open().isAnimating(); }));
    EXPECT_EQ(motor()["target"], 100);
    tap(curtain().btn_stop());
    EXPECT_TRUE(sees([&] { return motor()["target"] == 50; }));

    motor({{"step", 10}});  // much quicker than the picture
    tap(curtain().btn_open());
    EXPECT_TRUE(reads("开度100%"));
    picture("curtain motor open");
    tap(curtain().btn_close());
    EXPECT_TRUE(reads("开度 0 %"));
    picture("curtain motor closed");

    for (const auto& [opening, shown] : {std::pair{99, "开度100%"}, {1, "开度 0 %"}, {33, "开度 33 %"}}) {
        motor({{"opening", opening}});
        EXPECT_TRUE(reads(shown)) << opening;
    }
    motor({{"opening", 101}});
    settle();
    wait(2s);
    EXPECT_TRUE(shows("开度 33 %"));
    // A motor that doesn't know its travel brings the guide back.
    EXPECT_FALSE(shows("窗帘行程"));
    tapRight();
    tapBack();
    EXPECT_TRUE(reads("窗帘行程"));
}

TEST_F(CurtainMotor, CanBeStoppedWhileItsPageIsLoading)
{
    open();
    motor({{"step", 600000}});
    tap(curtain().btn_open());
    EXPECT_TRUE(sees([&] { return motor()["target"] == 100; }));
    tapBack();
    home.call("fault", {{"path", "/datapoint/get_last"}, {"hold", true}});
    stack().push(screens::pageOfDevice(device(study)));
    wait(1s);
    tap(curtain().btn_stop());
    EXPECT_TRUE(sees([&] { return motor()["target"] != 100; }));
    home.call("fault", {{"path", "/datapoint/get_last"}});
}

TEST_F(CurtainMotor, IsDraggedByEitherHalf)
{
    open();
    setDeaf(true);
    screen.press({100, 150});
    screen.moveTo({50, 150});
    screen.moveTo({-60, 150});
    report(3, R"({"setloc":20})");  // takes nothing from under the finger
    wait(2s);
    EXPECT_TRUE(shows("开度100%"));
    EXPECT_EQ(curtain().curtainRightView().frame().left(), 303);
    EXPECT_FALSE(curtain().curtainRightView().isUserInteractionEnabled());
    screen.release();
    wait(100ms);
    EXPECT_TRUE(shows("开度 20 %"));
    EXPECT_TRUE(sees([&] {
        return platform::writeJson(home.call("commands", {{"hub", hub}}))
            .replace('\\', "")
            .contains(R"("setloc":100)");
    }));

    screen.press({250, 150});
    screen.moveTo({300, 150});
    screen.window().cancelTouches();
    screen.release();
    wait(100ms);
    EXPECT_TRUE(shows("开度 20 %") && curtain().curtainLeftView().isUserInteractionEnabled());

    setDeaf(false);
    motor({{"step", 10}});
    screen.drag({200, 150}, {290, 150});
    EXPECT_TRUE(
        sees([&] { return motor()["opening"].toInt() > 60 && motor()["opening"] == motor()["target"]; }));
    EXPECT_TRUE(reads(QStringLiteral("开度 %1 %").arg(motor()["opening"].toInt())));
    screen.drag({310, 150}, {60, 150});  // over the middle
    EXPECT_TRUE(becomes(study, 3, {{"setloc", 0}}));
}

TEST_F(CurtainMotor, TheSliderSetsTheSpeedAndReturnsWhenThatFails)
{
    open();
    auto& slider = curtain().slider();
    EXPECT_EQ(slider.level(), 1);
    setDeaf(true);
    screen.tap(mark(0));
    EXPECT_FALSE(slider.isUserInteractionEnabled());
    EXPECT_TRUE(until([&] { return !home.call("commands", {{"hub", hub}}).toArray().isEmpty(); }));
    wait(1500ms);
    setDeaf(false);
    screen.tap(mark(2));
    EXPECT_TRUE(becomes(study, 7, {{"speed", 3}}));
    EXPECT_TRUE(until([&] { return slider.isUserInteractionEnabled(); }));

    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    screen.press(mark(2));
    screen.moveTo(onSlider(320));
    report(7, R"({"speed":3})");  // takes nothing from under the finger
    EXPECT_EQ(slider.thumb().frame().left(), 268);
    EXPECT_EQ(slider.level(), 3);
    screen.release();
    EXPECT_TRUE(toasted("请求失败"));
    EXPECT_EQ(slider.level(), 2);
    wait(1500ms);
    screen.drag(onSlider(75), mark(0));  // begins between the marks
    EXPECT_TRUE(slider.isUserInteractionEnabled());
    EXPECT_EQ(slider.level(), 2);
    report(7, R"({"speed":7})");
    EXPECT_EQ(slider.level(), 3);

    // After a failure a button turns until its own time is over.
    screen.tap(curtain().btn_close());
    wait(15s);
    EXPECT_TRUE(curtain().btn_close().isAnimating());
    wait(1s);
    EXPECT_TRUE(curtain().btn_close().isUserInteractionEnabled());
}

TEST_F(CurtainMotor, ItsSettingsReachItAtHomeAndAway)
{
    openSettings();
    picture("curtain motor settings");
    EXPECT_TRUE(switchOf("手拉感应").isOn());
    tap(switchOf("缓启缓停"));
    EXPECT_TRUE(becomes(study, 10, {{"slowstart", true}}));
    EXPECT_TRUE(until([&] { return switchOf("缓启缓停").isOn() && switchOf("缓启缓停").isEnabled(); }));

    // Without the motor's word a switch rests for five seconds, whatever the other one does.
    setDeaf(true);
    tap(switchOf("手拉感应"));
    settle();
    report(10, R"({"slowstart":true})");
    report(8, R"({"hand_auto":true})", 1);
    EXPECT_FALSE(switchOf("手拉感应").isOn() || switchOf("手拉感应").isEnabled());
    wait(5s);
    EXPECT_TRUE(switchOf("手拉感应").isEnabled());
    report(8, "");  // nothing readable, so the cloud is asked
    EXPECT_TRUE(until([&] { return switchOf("手拉感应").isOn(); }));
    setDeaf(false);

    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    tap("位置同步");
    EXPECT_TRUE(toasted("失败"));
    home.call("spoilCommands", {{"hub", hub}});
    tap("位置同步");
    EXPECT_TRUE(toasted("窗帘位置已同步"));
    goAway();
    timesAsked("");
    home.call("fault", {{"path", "/publish"}, {"hold", true}});
    tap("窗帘换向");
    EXPECT_TRUE(shows("加载中"));
    tap("窗帘换向");  // would turn it back
    home.call("fault", {{"path", "/publish"}});
    EXPECT_TRUE(toasted("已改变窗帘运动方向"));
    EXPECT_EQ(timesAsked("/publish"), 1);
    EXPECT_FALSE(shows("加载中"));
    EXPECT_TRUE(becomes(study, 3, {{"setloc", 60}}));
    tap("删除设备");
    EXPECT_TRUE(toasted("请将手机网络切换到与主机同一网络环境中"));

    home.call("fault", {{"path", "/publish"}, {"hold", true}});
    pageView<KRDevSettingView>().tabelView().scrollToRow({4, 0});
    tap("恢复出厂设置");
    tap("确定");
    EXPECT_TRUE(shows("正在恢复出厂设置，请稍候"));
    picture("curtain motor resetting");
    home.call("fault", {{"path", "/publish"}});
    EXPECT_TRUE(reads("设备已恢复出厂设置"));
    EXPECT_TRUE(sees([&] { return !switchOf("缓启缓停").isOn() && !shows("请稍候"); }));
}

TEST_F(CurtainMotor, ASettingRestsUntilItIsReadAndNoOlderReplyUndoesIt)
{
    open();
    home.call("fault", {{"path", "/datapoint/get_last"}, {"hold", true}});
    tapRight();
    EXPECT_FALSE(switchOf("手拉感应").isEnabled()) << "it is on, and looks off";
    EXPECT_FALSE(shows("状态未知"));
    wait(10s);
    EXPECT_TRUE(shows("状态未知"));
    picture("curtain motor settings unknown");
    tap(switchOf("缓启缓停"));
    EXPECT_TRUE(becomes(study, 10, {{"slowstart", true}}));
    home.call("fault", {{"path", "/datapoint/get_last"}});
    EXPECT_TRUE(sees([&] { return switchOf("手拉感应").isOn(); })) << "the replies are there";
    settle();
    EXPECT_TRUE(switchOf("缓启缓停").isOn());
    EXPECT_FALSE(shows("状态未知"));

    tapBack();
    change(study, 8, {{"hand_auto", false}});
    EXPECT_TRUE(becomes(study, 8, {{"hand_auto", false}}));
    home.call("fault", {{"path", "/datapoint/get_last"}, {"hold", true}});
    tapRight();
    EXPECT_FALSE(switchOf("手拉感应").isEnabled()) << "it has changed while the page was closed";
    home.call("fault", {{"path", "/datapoint/get_last"}});
    EXPECT_TRUE(sees([&] { return switchOf("手拉感应").isEnabled() && !switchOf("手拉感应").isOn(); }));
}

TEST_F(CurtainMotor, IsRemovedOnlyOnItsWordAndWhileThatIsAwaited)
{
    startAtHome();
    const auto mainPage = pageName();
    openSettings();
    report(11, R"({"unbound":false})");  // nobody has asked
    EXPECT_FALSE(shows("加载中"));
    setDeaf(true);
    askToDelete();
    EXPECT_TRUE(reads("加载中"));
    report(11, "{}");
    report(11, R"({"unbound":true})");
    wait(15s);
    EXPECT_TRUE(toasted("操作超时"));
    report(11, R"({"unbound":false})");  // too late
    wait(500ms);
    EXPECT_FALSE(shows("加载中"));
    EXPECT_TRUE(knowsIt());

    setDeaf(false);
    home.call("refuseRequests", {{"hub", hub}, {"request", "remove"}});
    askToDelete();
    EXPECT_TRUE(toasted("删除失败！"));
    home.call("refuseRequests", {{"hub", hub}, {"request", "remove"}, {"status", 0}});
    home.call("setHubPassword", {{"hub", hub}, {"password", "secret12"}});
    wait(1s);
    askToDelete();
    ASSERT_TRUE(sees([&] { return !all<ui::ZuvoDialog>().isEmpty(); }));
    wait(500ms);
    fill(*all<ui::TextField>().last(), "secret12");
    tap("确定");
    EXPECT_TRUE(sees([&] { return pageName() == mainPage; }));
    EXPECT_FALSE(knowsIt());
}

TEST_F(CurtainMotor, ABrokenOneCanBeRemoved)
{
    open();
    setOnline(study, false);
    tapRight();
    EXPECT_TRUE(reads("离线"));

    // Once it is back, which nobody tells, its word is awaited.
    setDeaf(true);
    for (const bool isBack : {true, false}) {
        setOnline(study, isBack);
        tap("删除设备");
        settle();
        tap("确定");
        EXPECT_TRUE(isBack ? reads("加载中") : sees([&] { return !knowsIt(); }));
        wait(15s);
        EXPECT_EQ(knowsIt(), isBack);
    }
}

TEST_F(CurtainMotor, ARemovalAfterItsTimeOutMovesNoPage)
{
    openSettings();
    int deletions = 0;
    const auto listening =
        platform::observe(::home::deviceDeleted, [&](const platform::Notice&) { ++deletions; });
    std::optional<::home::HubAnswer> otherVisit;  // the removal waits for its end
    ::home::openHub(hub, [&](const auto& answer) { otherVisit = answer; });
    ASSERT_TRUE(sees([&] { return otherVisit.has_value(); }));
    setDeaf(true);
    askToDelete();
    settle();
    report(11, R"({"unbound":false})");
    report(11, R"({"unbound":false})");
    wait(30s);
    EXPECT_TRUE(toasted("操作超时"));
    otherVisit.reset();
    EXPECT_TRUE(sees([&] { return deletions > 0; }));
    wait(1s);
    EXPECT_EQ(deletions, 1);
    EXPECT_FALSE(knowsIt());
    EXPECT_EQ(pageName(), "JLMSettingVC");
}
