#include "taptest.h"

#include "home/datacache.h"
#include "platform/http.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "screens/openpage.h"
#include "support/joining.h"
#include "ui/pages/jjnavigationcontroller.h"

using TapActions = TapTest;

TEST_F(TapActions, TwoAndThreeTapsGetADefaultPairOnce)
{
    open();
    EXPECT_EQ(rows(2), QStringList{"场景面板 打开或关闭"});
    EXPECT_EQ(rows(3), QStringList{"客厅窗帘 打开或关闭"});
    EXPECT_TRUE(isOn(2) && isOn(3));
    EXPECT_TRUE(all<ui::ZuvoLoadingView>().isEmpty());
    picture("tap two");
    knock(2);
    EXPECT_TRUE(becomes("场景面板", 2, {{"sw", true}}));
    knock(2);
    EXPECT_TRUE(becomes("场景面板", 1, {{"sw", false}}) && becomes("场景面板", 2, {{"sw", false}}));
    knock(3);
    EXPECT_TRUE(becomes("客厅窗帘", 1, {{"control", 1}}));
    knock(3);
    EXPECT_TRUE(becomes("客厅窗帘", 1, {{"control", 2}}));
    EXPECT_EQ(alerts(), QStringList());

    const auto on = linkages(linkage::describedAs({"anonymity_linkage:00124b0000000010:1:3:1"})).value(0);
    EXPECT_EQ(on.rule.trigger_mode, "LT");
    EXPECT_EQ(on.conditions().first()->dpCommand, R"({"mtap":31})");
    EXPECT_EQ(on.actions().first()->desc, "客厅窗帘(窗帘");

    // Deleted elsewhere, they aren't made again until the phone has forgotten them.
    for (const auto& half : linkages(2))
        linkage::deleteRuleWithId(half.ruleId, {});
    settle();
    reopen();
    EXPECT_EQ(linkages(2).size(), 0);
    EXPECT_FALSE(view(2).noDataButton().isHidden());
    PKTapPublic::deletePellikData(*device(sensor));
    EXPECT_EQ(linkages(0).size(), 0);
    reopen();
    EXPECT_EQ(linkages(0).size(), 5);
}

TEST_F(TapActions, ADefaultPairThatFailedIsCompletedAtTheNextOpening)
{
    noDefaults();
    store.pellik2TapForUser.set(false, userPhone, sensorId);
    const int off = storeActions(tapLinkage(2, 0), device("厨房开关"), 1, {{"sw", false}});
    for (const char* failing : {"/rule_list", "/list_dp", "/datapoint/get_info", "/build_rule"}) {
        SCOPED_TRACE(failing);
        refuse(failing, -1);
        open();
        mend(failing);
        EXPECT_TRUE(toasted("不行"));
        EXPECT_EQ(linkages(2).size(), 1);
        EXPECT_FALSE(store.pellik2TapForUser(userPhone, sensorId));
        EXPECT_FALSE(shows("还未购买"));
        tapBack();
        toasts();
    }
    open();
    const auto pair = linkages(2);
    ASSERT_EQ(pair.size(), 2);
    EXPECT_EQ(pair.first().ruleId, off);
    EXPECT_EQ(pair.first().actions().size(), 2);
    EXPECT_TRUE(store.pellik2TapForUser(userPhone, sensorId));
}

TEST_F(TapActions, AChooserThatIsOlderThanAMoveSavesTheNewHub)
{
    noDefaults();
    for (const int half : {1, 0})
        storeActions(tapLinkage(2, half), device("客厅开关"), 1, {{"sw", half == 1}});
    open();
    edit(2);
    for (const auto* gwId : {&hub, &otherHub})
        hear(*gwId);
    addToHub(home, *device("客厅开关"), otherHub);
    wait(3s);
    settle();
    confirm();
    EXPECT_EQ(rows(2), QStringList{"客厅开关 打开或关闭"});
    for (const auto& half : linkages(2))
        EXPECT_EQ(half.actions().value(0)->appId, otherHubAccessId);
}

TEST_F(TapActions, WithoutASuitableDeviceTheShopIsOffered)
{
    struct Browser : platform::PhoneLinks {
        bool open(const QUrl& url) override { return opened = url, true; }
        QUrl opened;
    };
    startAtHome();
    for (const char* name : {"场景面板", "客厅窗帘", "主卧窗帘", "书房窗帘"})
        home.call("leaveEndPoint", {{"device", name}});
    restart();
    open();
    EXPECT_EQ(rows(3), QStringList()) << "the other hub has a curtain, perhaps in another home";
    tapBack();
    home.call("leaveEndPoint", {{"device", "00124B000000010E"}});
    restart();
    platform::phone().links = std::make_unique<Browser>();
    const auto& browser = static_cast<Browser&>(*platform::phone().links);
    open();
    EXPECT_EQ(rows(2), QStringList{"二路开关 还未购买"});
    EXPECT_EQ(rows(3), QStringList{"电动窗帘 还未购买"});
    picture("tap offer");
    tap(view(2).enableButton());
    EXPECT_TRUE(toasted("还没有创建联动哦"));
    screen.tap({280, 400});  // on "购买"
    picture("tap shop");
    tap("取消");
    EXPECT_TRUE(browser.opened.isEmpty());
    tap("二路开关");
    tap("确认");
    EXPECT_EQ(browser.opened, QUrl(platform::settingText("shop.browser")));

    edit(2);
    touch(row("电视插座"));
    confirm();
    EXPECT_EQ(rows(2), QStringList{"电视插座 打开或关闭"});
}

TEST_F(TapActions, ADefaultPairNeverFollowsADeviceThatHasMovedToAnotherHub)
{
    startAtHome();
    hear(otherHub);
    const auto curtain = device("客厅窗帘");
    addToHub(home, *curtain, otherHub);
    home.call("setOnline", {{"accessId", hubAccessId}, {"endPoint", curtain->epId()}, {"online", false}});
    restart();
    open();
    EXPECT_EQ(rows(3), QStringList{"主卧窗帘 打开或关闭"}) << "its former hub still lists it first";
}

TEST_F(TapActions, ASensorThatHasMovedSwitchesNothingAtItsFormerHubUnasked)
{
    startAtHome();
    hear(otherHub);
    addToHub(home, *device(sensor), otherHub);
    restart();  // the former hub still takes it for on line
    const auto& devices = home::KRDataCache::sharedInstance().endpoint_all();
    const auto moved = std::ranges::find_if(devices, [](const Device& one) {
        return home::isSameId(one->epId(), sensorId) && one->appId == otherHubAccessId;
    });
    ASSERT_NE(moved, devices.end());
    main = &dynamic_cast<PKMainVC&>(openPage(screens::pageOfDevice(*moved)));
    settle();
    EXPECT_EQ(rows(3), QStringList{"00124b000000010e 打开或关闭"});
}

TEST_F(TapActions, ChosenDevicesAreSwitchedAndReadBackAfterARestart)
{
    open();
    edit(2);
    EXPECT_TRUE(shows("选择执行设备") && shows("确认（已选中1项）"));
    touch(row("客厅开关"));
    touch(row("移动插座").selectButton());
    touch(row("扫地机器人"));
    EXPECT_TRUE(toasted("没有可用的开关命令"));
    EXPECT_FALSE(row("扫地机器人").selectButton().isSelected());
    EXPECT_THROW(row(sensor), std::runtime_error);
    touch(row("场景面板"));
    wait(3s);
    picture("tap choose devices");
    screen.window().showOnlyRootPage();  // as when a push is tapped meanwhile
    stack().push(std::make_shared<ui::Controller>());
    wait(1s);
    stack().pop();
    wait(1s);
    EXPECT_TRUE(shows("确认（已选中2项）"));
    confirm();
    EXPECT_EQ(pageName(), "PKMainVC");

    swipe();
    picture("tap three");
    swipe();
    picture("tap four empty");
    home.call("fault", {{"path", "/list_dp"},  // in no order
                        {"endPoint", device("走廊开关")->epId()},
                        {"status", 200},
                        {"body", R"({"dp_list": [3, 1, 2]})"}});
    edit(4);
    EXPECT_TRUE(shows("选择并设置执行命令") && shows("确认（已选中0项）"));
    mend("/list_dp");
    touch(row("走廊开关(开关3)").cmdButton());
    touch(row("主卧窗帘(窗帘2)").cmdButton());
    touch(row("厨房开关(开关1)").cmdButton());
    touch(row("厨房开关(开关1)").selectButton());
    touch(row("客厅开关(开关1)"));
    touch(row("走廊开关(开关1)").cmdButton());
    touch(row("走廊开关(开关1)").cmdButton());
    EXPECT_TRUE(shows("确认（已选中4项）"));
    picture("tap choose commands");
    confirm();
    swipe();
    swipe();
    edit(6);
    touch(row("电视插座(开关1)"));
    confirm();
    touch(view(6).enableButton());

    restart();
    open(4);
    EXPECT_EQ(rows(2), (QStringList{"客厅开关 打开或关闭", "移动插座 打开或关闭"}));
    EXPECT_EQ(rows(3), QStringList{"客厅窗帘 打开或关闭"});
    EXPECT_EQ(rows(4),
              (QStringList{"主卧窗帘 右窗帘打开", "客厅开关 灯光1关闭", "走廊开关 灯光3打开 灯光1关闭"}));
    EXPECT_EQ(rows(6), QStringList{"电视插座 开关关闭"});
    EXPECT_TRUE(isOn(2) && isOn(3) && isOn(4) && isOn(5) && !isOn(6));
    EXPECT_EQ(linkages(0).size(), 7);
    picture("tap four");
    screen.drag({160, 430}, {160, 100});
    wait(1s);
    picture("tap four scrolled");
    edit(4);
    EXPECT_TRUE(row("走廊开关(开关3)").cmdButton().isSelected());
    EXPECT_TRUE(row("走廊开关(开关1)").selectButton().isSelected());
    EXPECT_FALSE(row("走廊开关(开关1)").cmdButton().isSelected());
    tapBack();

    knock(6);
    knock(2);
    EXPECT_TRUE(becomes("客厅开关", 3, {{"sw", true}}) && becomes("移动插座", 1, {{"bool", true}}));
    knock(4);
    EXPECT_TRUE(becomes("走廊开关", 3, {{"sw", true}}) && becomes("客厅开关", 1, {{"sw", false}}));
    EXPECT_TRUE(becomes("主卧窗帘", 2, {{"control", 1}}));
    EXPECT_EQ(valueOf("场景面板", 2)["sw"], false);
    EXPECT_EQ(valueOf("电视插座", 6)["sw"], true);
    swipe();
    swipe();
    picture("tap six off");
    touch(view(6).enableButton());
    knock(6);
    EXPECT_TRUE(becomes("电视插座", 6, {{"sw", false}}));
}

TEST_F(TapActions, TheSwitchWritesBothHalvesAndRestsUntilItIsAnswered)
{
    open();
    refuse("/rule_property_modify");
    touch(view(2).enableButton());
    EXPECT_TRUE(toasted("不行") && isOn(2));

    home.call("fault", {{"path", "/rule_property_modify"}, {"hold", true}});
    tap(view(2).enableButton());
    EXPECT_FALSE(view(2).enableButton().isEnabled());
    wait(3s);
    picture("tap switch resting");
    EXPECT_TRUE(isOn(2));
    const auto& power = view(2).enableButton();
    screen.press(power.toWindow().map(power.bounds().center()));  // means the same again
    mend("/rule_property_modify");
    settle();
    screen.release();
    settle();
    EXPECT_TRUE(power.isEnabled() && !isOn(2));
    EXPECT_EQ(std::ranges::count(linkages(2), false, &linkage::StoredLinkage::enabled), 2);

    wait(1s);  // he has seen the answer
    home.call("fault", {{"path", "/rule_property_modify"}, {"hold", true}});
    timesAsked("");
    tap(view(2).enableButton());
    ASSERT_TRUE(until([&] { return timesAsked("/rule_property_modify") > 0; }));
    wait(10s);
    EXPECT_TRUE(sees([&] { return power.isEnabled() && isOn(2); }))
        << "the cloud has done it, but not said so";
}

TEST_F(TapActions, AChooserOpensOnlyOnActionsThatWereReadWhole)
{
    noDefaults();
    storeActions(tapLinkage(4), device("电视插座"), 6, {{"sw", false}});
    refuse("/query_mode", -1);
    open(4);
    EXPECT_TRUE(toasted("不行") && shows("重新加载"));
    picture("tap failed");
    edit(4);
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(pageName(), "PKMainVC");
    mend("/query_mode");
    edit(4);
    EXPECT_TRUE(reads("确认（已选中1项）"));
    wait(500ms);
    settle();

    // Nothing chosen is saved as well, and the former mode goes.
    const auto before = linkages(4).first();
    touch(row("电视插座(开关1)"));
    confirm();
    EXPECT_FALSE(view(4).noDataButton().isHidden() || shows("重新加载"));
    const auto after = linkages(4);
    ASSERT_EQ(after.size(), 1);
    EXPECT_TRUE(after.first().ruleId == before.ruleId && after.first().actions().isEmpty());
    EXPECT_FALSE(foundBy<cloud::Mode_Content>(
        [&](auto done) { cloud::userSDK().query_mode(store.userToken(), before.modeId(), done); }));
}

TEST_F(TapActions, TheWindowIsFreeWhenTheListOfRulesHasCome)
{
    noDefaults();
    storeActions(tapLinkage(4), device("电视插座"), 6, {{"sw", false}});
    home.call("fault", {{"path", "/query_mode"}, {"hold", true}});
    stack().push(std::make_shared<PKMainVC>(device(sensor)));
    wait(2s);
    EXPECT_TRUE(sees([&] { return timesAsked("/query_mode") > 0; }));
    EXPECT_TRUE(sees([] { return platform::requestsUnderWay() == 1; })) << "the battery is read, too";
    EXPECT_TRUE(all<ui::ZuvoLoadingView>().isEmpty());
    main = &page<PKMainVC>();
    for (int taps = 2; taps < 4; ++taps)
        swipe();
    EXPECT_TRUE(sees([&] { return all<ui::ZuvoLoadingView>().isEmpty(); }))
        << "the other pages have their lists";
    tap(view(4).noDataButton());
    EXPECT_EQ(pageName(), "PKMainVC") << "the chooser waits until all is read";
    mend("/query_mode");
    settle();
    EXPECT_TRUE(reads("确认（已选中1项）"));
}

TEST_F(TapActions, APairThatWasSavedByHalfIsNeverDoubled)
{
    noDefaults();
    open();
    for (const int taps : {2, 3}) {
        edit(taps);
        touch(row("厨房开关"));
        refuse("/build_rule");
        confirm();
        EXPECT_TRUE(toasted("不行") && shows("选择执行设备"));
        EXPECT_EQ(linkages(taps).size(), 1);
        if (taps == 3) {  // the user gives up, and comes back
            touch(pageView<PKSelectView>().fakeNavigationBar().leftButton());
            edit(taps);
            if (!row("厨房开关").selectButton().isSelected())
                touch(row("厨房开关"));
        }
        confirm();
        EXPECT_EQ(linkages(taps).size(), 2);
        knock(taps);
        knock(taps);
        EXPECT_TRUE(becomes("厨房开关", 1, {{"sw", false}}));
        change("厨房开关", 1, {{"sw", true}});
        swipe();
    }
}

TEST_F(TapActions, AMissingOffHalfFollowsFromTheOnHalf)
{
    noDefaults();
    storeActions(tapLinkage(2, 1), device("客厅窗帘"), 1, {{"control", 1}});
    open();
    touch(view(2).enableButton());
    edit(2);
    confirm();
    const auto pair = linkages(2);
    ASSERT_EQ(pair.size(), 2);
    EXPECT_EQ(pair.last().actions().first()->dpCommand, R"({"control":2})");
    EXPECT_FALSE(isOn(2) || pair.first().enabled || pair.last().enabled);
}

TEST_F(TapActions, AnUnevenPairIsLevelledAtTheNextOpening)
{
    noDefaults();
    const auto kitchen = device("厨房开关"), living = device("客厅开关");
    storeActions(tapLinkage(2, 1), kitchen, 1, {{"sw", true}});
    storeActions(tapLinkage(2, 0), living, 1, {{"sw", false}});
    storeActions(tapLinkage(3, 0), living, 2, {{"sw", false}});
    refuse("/query_mode", -1);
    open();
    mend("/query_mode");
    EXPECT_EQ(linkages(0).size(), 3) << "not after a read that wasn't whole";
    refuse("/update_rule");
    reopen();
    EXPECT_TRUE(toasted("不行"));
    reopen();
    const auto commandsOf = [this](int taps) {
        QStringList commands;
        for (const auto& half : linkages(taps))
            for (const auto& action : half.actions())
                commands += half.rule.desc.right(1) + action->alias() + QString::number(action->dpid) +
                            action->dpCommand;
        commands.sort();
        return commands.join(' ');
    };
    EXPECT_EQ(commandsOf(2), R"(0厨房开关1{"sw":false} 1厨房开关1{"sw":true})");
    EXPECT_EQ(commandsOf(3), R"(0客厅开关2{"sw":false} 1客厅开关2{"sw":true})");
    EXPECT_EQ(rows(3), QStringList{"客厅开关 打开或关闭"});
    timesAsked("");
    reopen();
    EXPECT_EQ(timesAsked("/build_mode"), 0);
}

TEST_F(TapActions, ASaveWaitsForTheCommandsOfWhatIsTicked)
{
    noDefaults();
    open();
    // The cloud takes longer than the overlay lasts.
    const auto tickAndConfirm = [this](const QString& name) {
        home.call("fault", {{"path", "/list_dp"}, {"hold", true}});
        tap(row(name));
        for (int i = 0; i < 10; ++i) {
            wait(2s);
            EXPECT_TRUE(sees([&] { return home.call("keepWaiting").toInt() > 0; }));
        }
        EXPECT_TRUE(row(name).selectButton().isSelected());
        tap(pageView<PKSelectView>().sureButton());
    };
    edit(2);
    tickAndConfirm("厨房开关");
    mend("/list_dp");
    settle();
    wait(500ms);
    EXPECT_EQ(pageName(), "PKMainVC");
    EXPECT_EQ(rows(2), QStringList{"厨房开关 打开或关闭"});

    edit(2);
    tickAndConfirm("客厅开关");
    refuse("/datapoint/get_info", -1);
    mend("/list_dp");
    settle();
    mend("/datapoint/get_info");
    EXPECT_TRUE(toasted("读取设备命令失败"));
    EXPECT_TRUE(shows("选择执行设备")) << "nothing is saved without it";
}

TEST_F(TapActions, ARuleThatAnotherPhoneHasDeletedIsMadeAnew)
{
    noDefaults();
    storeActions(tapLinkage(4), device("电视插座"), 6, {{"sw", true}});
    open(4);
    edit(4);
    linkage::deleteRuleWithId(linkages(4).value(0).ruleId, {});
    EXPECT_EQ(linkages(4).size(), 0);
    confirm();
    EXPECT_EQ(linkages(4).size(), 1);
    EXPECT_EQ(pageName(), "PKMainVC");
}

TEST_F(TapActions, AreKnownToBeOldUntilTheyCanBeReadAgain)
{
    open();
    refuse("/rule_list", -1);
    platform::notify(platform::phonenotice::didEnterBackground);
    platform::notify(platform::phonenotice::willEnterForeground);
    wait(1s);
    settle();
    EXPECT_TRUE(reads("加载失败，点击重试"));
    EXPECT_TRUE(toasts().isEmpty());
    EXPECT_EQ(rows(2), QStringList{"场景面板 打开或关闭"});
    picture("tap old");
    mend("/rule_list");
    EXPECT_TRUE(sees([this] { return !shows("加载失败"); }));
}

// As on a phone on which the push switch was never touched.
TEST_F(TapActions, ALinkageKeepsItsPushAndANewOneFollowsTheOthers)
{
    noDefaults();
    const auto pushed = std::make_shared<home::KRDeviceInfo>(*device("电视插座"));
    pushed->dpid = 6;
    pushed->dpCommand = R"({"sw":true})";
    for (const bool isPushed : {true, false}) {
        PKTapPublic::createLinkageWithEpArray(
            {{pushed->epId(), {pushed}}}, *device(sensor), tapLinkage(4),
            {.ruleId = linkages(4).isEmpty() ? 0 : linkages(4)[0].ruleId, .isShowAlert = isPushed});
        settle();
        open(4);
        edit(4);
        touch(row("厨房开关(开关1)"));
        confirm();
        EXPECT_EQ(linkages(4).value(0).actions().size(), 2);
        EXPECT_EQ(linkages(4).value(0).hasAlert(), isPushed);
        swipe();
        swipe();
        edit(6);
        if (!row("客厅开关(开关1)").selectButton().isSelected())
            touch(row("客厅开关(开关1)"));
        confirm();
        EXPECT_TRUE(linkages(6).value(0).hasAlert()) << "it follows the others, then keeps its own";
        tapBack();
    }
}

TEST_F(TapActions, ASaveThatOutlastsTheLoginFollowsThePushSwitchOfWhoBeganIt)
{
    noDefaults();
    store.pellikPushForUser.set(true, userPhone, sensorId);
    const auto action = std::make_shared<home::KRDeviceInfo>(*device("电视插座"));
    action->dpid = 6;
    action->dpCommand = R"({"sw":true})";
    home.call("fault", {{"path", "/rule_list"}, {"hold", true}});
    std::optional<bool> isSaved;
    PKTapPublic::storeTapLinkage(*device(sensor), tapLinkage(4), {{action->epId(), {action}}}, nullptr,
                                 [&](const linkage::Saved& saved) { isSaved = saved.ok; });
    logIn("13700000000");
    mend("/rule_list");
    EXPECT_TRUE(until([&] { return isSaved.has_value(); }) && *isSaved);
    logIn();
    EXPECT_TRUE(linkages(4).value(0).hasAlert());
}

TEST_F(TapActions, TwoOpeningsOnASlowLineMakeOneDefaultPair)
{
    noDefaults();
    store.pellik3TapForUser.set(false, userPhone, sensorId);
    const auto tapSensor = device(sensor);
    const auto openUntilAsked = [&](const QString& path) {
        stack().push(std::make_shared<PKMainVC>(tapSensor));
        wait(500ms);
        EXPECT_TRUE(until([&] { return timesAsked(path) > 0; }));
    };
    home.call("fault", {{"path", "/build_rule"}, {"hold", true}});
    openUntilAsked("/build_rule");
    stack().popToMain(false);
    openUntilAsked("/rule_list");
    mend("/build_rule");
    settle();
    EXPECT_EQ(linkages(3).size(), 2);
    main = &page<PKMainVC>();
    EXPECT_EQ(rows(3), QStringList{"客厅窗帘 打开或关闭"});
}

TEST_F(TapActions, ChoosersSayWhatTheyCouldNotRead)
{
    noDefaults();
    storeActions(tapLinkage(4), device("电视插座"), 6, {{"sw", true}});
    open();
    refuse("/search_gw");
    edit(2);
    EXPECT_TRUE(toasted("不行") && shows("设备列表加载失败"));
    picture("tap choose failed");
    tapBack();

    edit(2);  // opens the chooser once the rules have been read again
    ASSERT_TRUE(sees([] { return pageName() == "PKSelectEpVC"; }) && reads("客厅开关"));
    refuse("/datapoint/get_info");
    touch(row("客厅开关"));
    EXPECT_TRUE(toasted("读取设备命令失败") && shows("确认（已选中0项）"));
    EXPECT_FALSE(row("客厅开关").selectButton().isSelected());

    home.call("fault", {{"path", "/build_mode"}, {"hold", true}});
    tap("确认（已选中0项）");
    wait(30s);
    EXPECT_TRUE(sees([&] { return !toasts().isEmpty() && all<ui::ZuvoLoadingView>().isEmpty(); }));
    EXPECT_TRUE(shows("选择执行设备"));
    mend("/build_mode");
    settle();
    if (pageName() == "PKSelectEpVC")  // a save that is answered after all closes it
        touch(pageView<PKSelectView>().fakeNavigationBar().leftButton());

    // What is chosen keeps its row.
    swipe();
    swipe();
    refuse("/list_dp", -1);
    edit(4);
    EXPECT_TRUE(toasted("读取设备命令失败"));
    EXPECT_EQ(all<PKSelectCell>().size(), 1);
    EXPECT_TRUE(row("电视插座(开关1)").cmdButton().isSelected());
}

TEST_F(TapActions, ALateTextNeverLandsOnAReusedRow)
{
    const auto actionOn = [&](const char* epId, const char* alias) {
        const auto action = std::make_shared<home::KRDeviceInfo>();
        action->appId = hubAccessId;
        action->setEpId(epId);
        action->setAlias(alias);
        action->dpid = 1;
        action->dpCommand = R"({"sw":true})";
        return Devices{action};
    };
    startAtHome();
    home::KRDataCache::sharedInstance().clear();  // so that names have to be asked for
    const auto cell = std::make_shared<PKTapCell>();
    cell->setActionInfo(actionOn("00124b0000000001", "旧名字"), 2);
    EXPECT_EQ(cell->epNameLabel().text(), "旧名字");
    settle();
    EXPECT_EQ(cell->epNameLabel().text(), "客厅开关");

    cell->setActionInfo(actionOn("00124b0000000002", ""), 4);
    cell->setActionInfo(actionOn("00124b00000000ff", "已移除"), 2);
    settle();
    EXPECT_EQ(cell->epNameLabel().text(), "已移除");
    EXPECT_EQ(cell->actionLabel().text(), "");
}

TEST_F(TapActions, EmptyListsAreAnsweredToo)
{
    const auto door = device("大门门磁");
    const auto commands = foundBy<OnAndOff>([&](auto done) { PKTapPublic::factoryEpDevice(*door, done); });
    EXPECT_TRUE(commands && commands->epOpenArray.isEmpty() && commands->epCloseArray.isEmpty());
    logIn("13700000000");
    EXPECT_EQ(foundBy<Devices>([](auto done) { PKTapPublic::epList(done); }), Devices());
}

TEST_F(TapActions, TheSwitchFollowsTheCloudAfterALostAnswer)
{
    open();
    touch(view(2).enableButton());
    EXPECT_FALSE(isOn(2));
    home.call("fault", {{"path", "/rule_property_modify"}, {"cut", true}, {"times", 1}});
    touch(view(2).enableButton());
    EXPECT_FALSE(toasts().isEmpty());
    EXPECT_TRUE(sees([&] { return isOn(2); })) << "it was done all the same";
}
