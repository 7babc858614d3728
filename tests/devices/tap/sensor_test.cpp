#include "taptest.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "ui/kit/switch.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/alerts.h"

#include <QGuiApplication>

namespace {

struct Speaker : platform::PhoneSystem {
    void playSound(const QString& name) override { played += name; }
    QStringList played;
};

class TapSensor : public TapTest {
protected:
    void openSettings()
    {
        tapRight();
        settle();
    }
    ui::Switch& switchOf(const QString& title)
    {
        for (auto* cell : all<ui::TableViewCell>())
            for (auto* knob : all<ui::Switch>())
                if (knob->isInside(*cell) && screen.find(title)->isInside(*cell))
                    return *knob;
        throw std::runtime_error("No switch is called " + title.toStdString());
    }
    ui::Switch& push() { return switchOf("按钮敲击消息推送"); }
    ui::Switch& powerLow() { return switchOf("低电量报警"); }
    qsizetype batteryRules() { return linkages(linkage::noticesOf(sensorId, {2})).size(); }
};

}  // namespace

TEST_F(TapSensor, ThePagesLieSideBySideBehindTheGuide)
{
    store.guidStr.set(false, "pellik_show");
    open();
    picture("tap guide");
    tap("知道了");
    auto& pager = pageView<PKMainView>();
    for (const auto [x, page] : {std::pair(159, 0), {160, 1}, {479, 1}, {1280, 4}}) {
        pager.scrollView().setContentOffset(QPointF(x, 0));
        EXPECT_EQ(pager.pageControl().currentPage(), page) << x;
    }
    screen.tap({115, screen.window().height() - 20});
    wait(1s);
    EXPECT_EQ(pager.scrollView().contentOffset().x(), 960);
    reopen();
    EXPECT_FALSE(shows("知道了"));
}

TEST_F(TapSensor, ALowBatteryIsToldOnceForEachReport)
{
    const auto warnings = [&] { return all<ui::ZuvoSingleAlertView>().size(); };
    open();
    EXPECT_EQ(warnings(), 0);
    change(sensor, 2, {{"power", true}});
    change(sensor, 2, {{"power", true}});
    EXPECT_TRUE(reads("敲敲电池电量低，请及时更换电池\n电池型号：CR2032"));
    picture("tap battery");
    EXPECT_EQ(warnings(), 1);
    tap("知道了");
    change(sensor, 2, {{"power", true}});
    tap("知道了");

    device(sensor)->setAlias({});
    tapBack();
    openDevice(sensorId);
    EXPECT_TRUE(reads("Pellik电池电量低"));
    tap("知道了");

    // Also when it wasn't left by its own button.
    const auto left = stack().topViewController()->shared_from_this();
    stack().popToMain(false);
    openDevice("电视插座");
    change(sensorId, 2, {{"power", true}});
    wait(1s);
    settle();
    EXPECT_EQ(warnings(), 0);
}

TEST_F(TapSensor, FiveTapsRingThePhoneInTheBackground)
{
    open(5);
    EXPECT_TRUE(isOn(5));
    picture("tap five");
    platform::phone().system = std::make_unique<Speaker>();
    const auto& speaker = static_cast<Speaker&>(*platform::phone().system);
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationActive);
    bool isBehind = false;
    const auto behind = platform::observe(platform::phonenotice::didEnterBackground,
                                          [&](const platform::Notice&) { isBehind = true; });
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationSuspended);
    ASSERT_TRUE(isBehind);
    for (const int rings : {1, 2}) {
        knock(5);
        EXPECT_TRUE(sees([&] { return speaker.played.size() == rings; }));
        EXPECT_EQ(alerts(), QStringList{"敲敲找手机"});
    }
    EXPECT_EQ(speaker.played.value(0), "ios7铃声-煎茶.caf");
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationActive);  // for the next test
}

TEST_F(TapSensor, FindingThePhoneIsOnUntilTheUserSwitchesItOff)
{
    startAtHome();
    refuse("/rule_list", -1);
    open(5);
    mend("/rule_list");
    EXPECT_FALSE(isOn(5));
    EXPECT_EQ(linkages(0).size(), 0);

    // One that was disabled elsewhere is made anew.
    reopen();
    const int first = linkages(5).value(0).ruleId;
    answerTo([&](auto done) {
        cloud::userSDK().rule_property_modify(store.userToken(), {{first, "", {false}}}, done);
    });
    reopen(5);
    ASSERT_EQ(linkages(5).size(), 1);
    EXPECT_TRUE(linkages(5).first().ruleId != first && linkages(5).first().enabled && isOn(5));

    refuse("/del_rule_list");
    touch(view(5).enableButton());
    EXPECT_TRUE(toasted("不行") && isOn(5));
    touch(view(5).enableButton());
    restart();
    open(5);
    EXPECT_FALSE(isOn(5));
    EXPECT_EQ(linkages(5).size(), 0);
    touch(view(5).enableButton());
    EXPECT_TRUE(isOn(5));
    EXPECT_EQ(linkages(5).size(), 1);
}

TEST_F(TapSensor, ThePushSwitchChangesOnlyTheAlerts)
{
    open();
    touch(view(2).enableButton());
    openSettings();
    EXPECT_FALSE(push().isOn());

    // What has come since the settings were read is kept, and gets its alert too.
    storeActions(tapLinkage(4), device("电视插座"), 6, {{"sw", false}});
    touch(push());
    EXPECT_TRUE(push().isOn());
    picture("tap settings");
    EXPECT_EQ(linkages(0).size(), 6);
    for (const int taps : {2, 3, 3, 4})
        knock(taps);
    EXPECT_TRUE(becomes("电视插座", 6, {{"sw", false}}));
    EXPECT_EQ(alerts(), (QStringList{"敲敲3击通知", "敲敲3击通知", "敲敲4击通知"}));

    // New actions follow the switch.
    tapBack();
    reopen(6);
    edit(6);
    touch(row("厨房开关(开关1)"));
    confirm();
    EXPECT_TRUE(linkages(6).value(0).hasAlert());

    restart();
    open();
    openSettings();
    EXPECT_TRUE(push().isOn());
    refuse("/build_mode");
    touch(push());
    EXPECT_TRUE(toasted("操作失败了"));
    EXPECT_TRUE(push().isOn() && push().isEnabled() && store.pellikPushForUser(userPhone, sensorId));
    touch(push());
    EXPECT_FALSE(push().isOn() || store.pellikPushForUser(userPhone, sensorId));
    for (const auto& stored : linkages(0))
        EXPECT_NE(stored.hasAlert(), !stored.actions().isEmpty()) << qPrintable(stored.rule.desc);
}

TEST_F(TapSensor, ALateReadingDoesntUndoThePushSwitch)
{
    open();
    openSettings();
    ASSERT_FALSE(push().isOn());
    const auto wake = [] {
        platform::notify(platform::phonenotice::didEnterBackground);
        platform::notify(platform::phonenotice::willEnterForeground);
    };
    timesAsked("");
    wake();
    wait(1s);
    settle();
    const int queries = timesAsked("/query_mode");
    home.call("fault", {{"path", "/query_mode"}, {"hold", true}, {"times", queries}});
    wake();
    int asked = 0;
    ASSERT_TRUE(sees([&] { return (asked += timesAsked("/query_mode")) == queries; }));
    tap(push());
    ASSERT_TRUE(sees([&] { return store.pellikPushForUser(userPhone, sensorId); }));
    mend("/query_mode");
    settle();
    EXPECT_TRUE(push().isOn());
    wait(5s);
    settle();
    EXPECT_TRUE(push().isOn() && push().isEnabled() && !shows("状态未知"));
}

TEST_F(TapSensor, WithoutTheCloudThePushSwitchTakesNoEarlierReplyAndChangesNothing)
{
    open();
    openSettings();
    touch(push());
    linkages(0);
    tapBack();
    reopen();

    home.call("fault", {{"path", "/rule_list"}, {"cut", true}});
    setReachability(platform::Reachability::None);
    openSettings();
    timesAsked("/mode_modify");
    for (int tries = 0; tries < 2; ++tries) {
        EXPECT_TRUE(toasted("获取消息通知状态失败") && shows("状态未知"));
        EXPECT_TRUE(!push().isOn() && push().isEnabled());
        toasts();
        touch(push());
    }
    EXPECT_EQ(timesAsked("/mode_modify"), 0);
    picture("tap settings unknown");

    mend("/rule_list");
    setReachability(platform::Reachability::WiFi);
    touch(push());
    EXPECT_TRUE(push().isOn());
    EXPECT_EQ(timesAsked("/mode_modify"), 0) << "it was on all the time";
}

TEST_F(TapSensor, ThereIsNothingToPushWithoutActions)
{
    noDefaults();
    open();
    openSettings();
    touch(push());
    EXPECT_TRUE(toasted("创建联动后才能操作通知哦"));
    EXPECT_TRUE(!push().isOn() && push().isEnabled());
    refuse("/rule_list");
    touch(push());
    EXPECT_TRUE(toasted("操作失败了"));
    EXPECT_EQ(linkages(0).size(), 0);
}

TEST_F(TapSensor, TheBatteryAlarmIsOnUntilTheUserSwitchesItOff)
{
    open();
    refuse("/build_mode");
    openSettings();
    EXPECT_TRUE(toasted("操作失败了"));
    EXPECT_FALSE(powerLow().isOn());
    tapBack();
    reopen();
    openSettings();
    EXPECT_TRUE(powerLow().isOn());
    change(sensor, 2, {{"power", true}});
    tap("知道了");
    EXPECT_EQ(alerts(), QStringList{"敲敲低电量警报"});
    change(sensor, 2, {{"power", false}});

    touch(powerLow());
    restart();
    open();
    openSettings();
    EXPECT_FALSE(powerLow().isOn());
    EXPECT_EQ(batteryRules(), 0);
    EXPECT_EQ(linkages(0).size(), 5);
    touch(powerLow());
    EXPECT_EQ(batteryRules(), 1);
}

TEST_F(TapSensor, ItsMessagesAreListed)
{
    open();
    knock(4);
    openSettings();
    touch(QString("消息记录"));
    EXPECT_EQ(pageName(), "PKMessageVC");
    EXPECT_TRUE(reads("敲击2次") && reads("敲击4次"));
    picture("tap messages");
}
