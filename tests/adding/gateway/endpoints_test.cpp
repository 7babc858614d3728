#include "gatewaytest.h"
#include "linkage/rulemodemanager.h"
#include "platform/qrcamera.h"
#include "platform/settings.h"
#include "support/answers.h"
#include "ui/kit/pages.h"
#include "ui/widgets/autodialog.h"
#include "ui/widgets/combox.h"

namespace {

class AddingEndPoints : public GatewayTest {
protected:
    QString unboxEndPoint(QJsonObject more = {})
    {
        more["kind"] = "endPoint";
        more["type"] = 10080000;
        return home.call("unbox", more)["code"].toString();
    }
    void showCode(const QString& text) { home.call("showCode", {{"text", text}}); }
    void goToScan()
    {
        home.call("showCode");
        openList();
        hear(hub);
        hear(otherHub);
        tapKind("门磁感应器");
        ASSERT_TRUE(comes("QRScannVC"));
    }
    void goToTyping()
    {
        goToScan();
        tap("通过序列号添加");
        ASSERT_TRUE(comes("SNInPutVC"));
    }
    void type(const QString& code)
    {
        fill(*all<ui::TextField>().first(), code);
        tap("下一步");
    }
    void chooseHub(const QString& id)
    {
        ASSERT_TRUE(sees([&] { return home::KRDataCache::sharedInstance().zuvoWithGwId(id) != nullptr; }));
        tap(*all<ui::KRCombox>().first());
        tap(aliasOf(id));
    }
    void goToFilledForm()
    {
        goToScan();
        showCode(unboxEndPoint());
        ASSERT_TRUE(comes("EPConfigVC"));
        fill(*all<ui::TextField>().first(), "后门");
        chooseHub(hub);
    }
    void expectTile(const QString& name)
    {
        ASSERT_TRUE(comes("KROneKeyVC"));
        expectNothingLeft();
        EXPECT_TRUE(isClosed(hub));
        tapBack();
        EXPECT_TRUE(hasTile(name));
    }

    // A device of the other hub comes within reach of the first. Its notice, and the hub that this names.
    QString bringAlarm(int& notice)
    {
        const auto alarm = device("烟雾报警");
        linkage::RuleModeManager::createAnonymityRule(*alarm, {.dpId = 1, .cmd = {{"alarm", true}}},
                                                      [&](const auto& saved) { notice = saved.ruleId; });
        settle();
        EXPECT_EQ(hubNamedBy(notice), otherHubAccessId);
        return unboxEndPoint({{"id", alarm->epId()}, {"type", alarm->epType.toInt()}, {"hub", hub}});
    }
    QString hubNamedBy(int rule)
    {
        settle();
        return foundBy<linkage::StoredLinkage>([&](auto done) { linkage::readLinkage(rule, done); })
            .value()
            .conditions()
            .value(0)
            ->appId;
    }

    int devicesTold = 0;

private:
    platform::Registration told_ =
        platform::observe(home::deviceAdded, [this](const auto&) { ++devicesTold; });
};

TEST_F(AddingEndPoints, AScannedOneIsNamedGivenToAHubAndStandsOnTheHomePage)
{
    goToScan();
    showCode("http://example.org");
    EXPECT_TRUE(toasted("设备序列号格式错误"));
    picture("add scan");
    wait(5s);
    EXPECT_EQ(toasts(), QStringList()) << "a code counts once while it is in sight";
    const auto code = unboxEndPoint();
    showCode(code);
    ASSERT_TRUE(comes("EPConfigVC"));
    EXPECT_TRUE(shows(code));
    tap("添加");
    EXPECT_TRUE(toasted("设备名称不能为空"));
    fill(*all<ui::TextField>().first(), "一二三四五六七八");
    tap("添加");
    EXPECT_TRUE(toasted("字符超出最大限制，已经截取"));
    EXPECT_TRUE(toasted("请选择要添加的主机"));
    tap(*all<ui::KRCombox>().first());
    picture("add end point hubs");
    tap(aliasOf(otherHub));
    picture("add end point");
    timesAsked("");
    tap("添加");
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
    EXPECT_EQ(devicesTold, 1);
    EXPECT_TRUE(isClosed(otherHub));
    expectTile("一二三四五六七");
    EXPECT_EQ(device("一二三四五六七")->gwId, otherHub);
}

TEST_F(AddingEndPoints, OneThatTheCloudHearsOfLaterSoonStandsOnTheHomePage)
{
    goToFilledForm();
    home.call("fault", {{"path", "/device/list_ep"}, {"status", 200}, {"body", "[]"}});
    tap("添加");
    ASSERT_TRUE(comes("KROneKeyVC"));
    tapBack();
    wait(5s);
    settle();
    home.call("fault", {{"path", "/device/list_ep"}});
    wait(10s);
    settle();
    EXPECT_NO_THROW(device("后门"));
}

TEST_F(AddingEndPoints, ATypedSerialIsCheckedAndHandedOnAsItIs)
{
    goToTyping();
    picture("add typing");
    tap("下一步");
    EXPECT_TRUE(toasted("设备序列号不能为空"));
    for (const auto* code : {"0123456789ag", "0123456789abcd", "0123456789abcdef ", "0123456789abcde "}) {
        type(code);
        EXPECT_TRUE(toasted("设备序列号格式错误")) << code;
    }
    unboxEndPoint({{"id", "00A1B2C3D4E5"}});
    type("00a1B2c3D4e5");
    ASSERT_TRUE(comes("EPConfigVC"));
    EXPECT_TRUE(shows("00a1B2c3D4e5"));
    fill(*all<ui::TextField>().first(), "后门");
    chooseHub(hub);
    tap("添加");
    expectTile("后门");
}

TEST_F(AddingEndPoints, ADeviceOfAnotherHubBringsItsNoticeAlong)
{
    int notice = 0;
    const auto code = bringAlarm(notice);
    goToScan();
    showCode(code);
    ASSERT_TRUE(comes("EPConfigVC"));
    fill(*all<ui::TextField>().first(), "烟雾报警");
    chooseHub(hub);
    home.call("fault", {{"path", "/update_rule"}, {"status", 500}});
    tap("添加");
    ASSERT_TRUE(comes("KROneKeyVC"));
    wait(3s);
    EXPECT_EQ(hubNamedBy(notice), otherHubAccessId);
    home.call("fault", {{"path", "/update_rule"}});
    restart();
    EXPECT_EQ(hubNamedBy(notice), hubAccessId);
}

TEST_F(AddingEndPoints, TheMotionSensorIsAddedAfterItsOwnSteps)
{
    showCode(home.call("unbox", {{"kind", "endPoint"}, {"type", 10180000}})["code"].toString());
    openList();
    hear(hub);
    for (const auto* text : {"感应", "移动多联感应器+", "开始", "扫描二维码"})
        tap(text);
    ASSERT_TRUE(comes("EPConfigVC"));
    fill(*all<ui::TextField>().first(), "书包");
    chooseHub(hub);
    tap("添加");
    expectTile("书包");
}

TEST_F(AddingEndPoints, ScanningNeedsACameraAndANewEnoughSystem)
{
    goToTyping();
    showCode(unboxEndPoint());
    wait(1s);
    EXPECT_EQ(pageName(), "SNInPutVC") << "the camera rests";
    home.call("showCode", {{"camera", false}});
    platform::changeSetting("phone.systemVersion", "7.0.6");
    tap("通过二维码添加");
    EXPECT_TRUE(toasted("您的系统版本过低，目前尚未支持"));
    platform::changeSetting("phone.systemVersion", "7.1");
    ASSERT_TRUE(until([] { return !platform::QrCamera::open({}); }));
    tap("通过二维码添加");
    EXPECT_TRUE(toasted("暂无法使用二维码添加，请通过序列号添加"));
    ASSERT_TRUE(comes("SNInPutVC"));
    tapBack();
    ASSERT_TRUE(comes("KROneKeyVC"));
    expectNothingLeft();
}

TEST_F(AddingEndPoints, AHubIsBoundByItsCodeOnce)
{
    const auto code = home.call("unbox", {{"kind", "readyHub"}})["code"].toString();
    goToTyping();
    const auto hubsBefore = home::KRDataCache::sharedInstance().gateway_list().size();
    refuseBinding("{}");
    type(code);
    EXPECT_TRUE(toasted("主机添加失败"));
    tap("通过二维码添加");
    timesAsked("");
    hold("/gw/add_gw");
    showCode(code);
    ASSERT_TRUE(isAsked("/gw/add_gw"));
    wait(3s);
    tap("通过序列号添加");
    tap("下一步");
    release("/gw/add_gw");
    EXPECT_TRUE(toasted("主机添加成功"));
    EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
    EXPECT_EQ(added, QStringList(""));
    EXPECT_EQ(pageName(), "SNInPutVC") << "the page that asked was left";
    EXPECT_TRUE(
        sees([&] { return home::KRDataCache::sharedInstance().gateway_list().size() == hubsBefore + 1; }));

    tap("下一步");
    EXPECT_TRUE(toasted("该主机已在用户列表中,请勿重复添加"));
    showCode(home.call("unbox", {{"kind", "readyHub"}})["code"].toString());
    tap("通过二维码添加");
    EXPECT_TRUE(toasted("主机添加成功"));
    ASSERT_TRUE(comes("KROneKeyVC"));
    expectNothingLeft();
}

TEST_F(AddingEndPoints, ACodeThatALoginElsewhereRefusesSaysSo)
{
    const auto code = home.call("unbox", {{"kind", "readyHub"}})["code"].toString();
    goToTyping();
    home.call("endLogin");
    type(code);
    EXPECT_TRUE(toasted("账号在别处登录"));
    EXPECT_TRUE(comes("KRLoginVC"));
}

TEST_F(AddingEndPoints, AHubThatWasJustAddedByItsCodeTakesThem)
{
    goToScan();
    const auto id = readyHub("阁楼主机");
    hear(id);
    home.call("fault", {{"path", "/gw/search_gw"}, {"delay", 500}});
    showCode(box(id)["code"].toString());
    ASSERT_TRUE(comes("KROneKeyVC"));
    tapBack();
    offer({id});
    EXPECT_FALSE(isOffering()) << "the list of hubs has it already";
    ASSERT_TRUE(owns(id));
    tapRight();
    tap("智能一键添加");
    EXPECT_TRUE(shows("阁楼主机"));
    tap("取消");
    showCode(unboxEndPoint());
    tapKind("门磁感应器");
    ASSERT_TRUE(comes("EPConfigVC"));
    chooseHub(id);
    fill(*all<ui::TextField>().first(), "后门");
    tap("添加");
    expectTile("后门");
    EXPECT_EQ(device("后门")->gwId, id);
}

TEST_F(AddingEndPoints, HubsAreOfferedAsTheyAreHeardAndTheChosenOneStays)
{
    showCode(unboxEndPoint());
    startAway();
    tapRight();
    tapKind("门磁感应器");
    ASSERT_TRUE(comes("EPConfigVC"));
    screen.tap(QPointF(160, 256));
    EXPECT_TRUE(toasted("目前没有可用主机"));
    picture("add end point no hub");
    goAway(false);
    hear(hub);
    hear(otherHub);
    find({});
    chooseHub(hub);
    home.call("setOnline", {{"accessId", otherHubAccessId}, {"online", false}});
    KovraConfigSDK::sharedConfigSDK().searchClearGateway();
    hear(hub);
    find({});
    EXPECT_EQ(all<ui::KRCombox>().first()->levels(), QStringList(aliasOf(hub)));
    EXPECT_TRUE(shows(aliasOf(hub)));
    fill(*all<ui::TextField>().first(), "后门");
    tap("添加");
    expectTile("后门");
}

TEST_F(AddingEndPoints, TheLastOfManyHubsCanBeChosen)
{
    goToFilledForm();
    for (int more = 1; more <= 8; ++more) {
        const auto id = unbox("readyHub", {{"alias", QStringLiteral("主机%1").arg(more)}});
        hear(id);
        adding::Binding().send({box(id)["code"].toString(), id, box(id)["alias"].toString()},
                               [](bool, const auto&) {});
        ASSERT_TRUE(owns(id));
    }
    find({});
    auto& chooser = *all<ui::KRCombox>().first();
    ASSERT_EQ(chooser.levels().size(), 10);
    tap(chooser);
    screen.drag({160, 450}, {160, 50});
    wait(3s);
    picture("add end point many hubs");
    screen.tap(QPointF(160, screen.window().height() - 30));
    EXPECT_FALSE(chooser.isOpen());
    wait(1s);
    EXPECT_TRUE(shows(chooser.levels().last()));
}

TEST_F(AddingEndPoints, EveryFailureIsSaidClosesTheHubAndLeavesTheFormForAnotherTry)
{
    goToFilledForm();
    const auto fails = [&](const char* text) {
        tap("添加");
        EXPECT_TRUE(toasted(text)) << text;
        EXPECT_TRUE(isClosed(hub)) << text;
        ASSERT_TRUE(isUncovered());
    };
    home.setGate(hub, {.refuse = true});
    fails("主机连接失败");
    home.setGate(hub);
    refuse(hub, "hello");
    fails("连接失败");
    refuse(hub, "hello", 0);
    refuse(hub, "add");
    fails("设备添加失败");
    refuse(hub, "add", 0);
    home.call("fault", {{"path", "/gw/search_gw"}, {"status", 500}, {"body", "{}"}, {"times", 1}});
    fails("主机配置失败");
    home.call("fault", {{"path", "/gw/search_gw"}, {"status", 200}, {"body", "[]"}, {"times", 1}});
    refuseBinding("{}");
    fails("主机配置失败");

    home.call("setHubPassword", {{"hub", hub}, {"password", "secret99"}});
    fails("主机拒绝访问");
    tap("取消");
    fails("主机拒绝访问");
    giveHubPassword("wrong");
    EXPECT_TRUE(toasted("主机拒绝访问"));
    EXPECT_EQ(devicesTold, 0);
    giveHubPassword("secret99");
    expectTile("后门");
    EXPECT_EQ(storedPassword(hub), "secret99");
}

TEST_F(AddingEndPoints, AHubThatAnswersAfterTheOverlayHasGivenUpStillAddsIt)
{
    goToFilledForm();
    auto other = occupy(hub);
    tap("添加");
    waitWithHub(hub, 30s);
    EXPECT_TRUE(toasted("主机无响应"));
    EXPECT_TRUE(isUncovered());
    other.reset();
    expectTile("后门");
}

TEST_F(AddingEndPoints, AnotherHubTakenInsteadOfASilentOneIsTheOnlyOneAsked)
{
    for (const QString password : {"", "secret99"}) {
        SCOPED_TRACE(qPrintable(password));
        goToFilledForm();
        const int before = home.deviceCount(otherHub);
        if (!password.isEmpty()) {
            home.call("setHubPassword", {{"hub", hub}, {"password", password}});
            tap("添加");
            EXPECT_TRUE(toasted("主机拒绝访问"));
            model::ZDUserDefault::sharedDefault().setGwPwd(password, hub);  // for the work that is in the way
        }
        auto other = occupy(hub);
        password.isEmpty() ? tap("添加") : giveHubPassword(password);
        waitWithHub(hub, 31s);
        EXPECT_TRUE(toasted("主机无响应"));
        chooseHub(otherHub);
        timesAsked("");
        hold("/gw/search_gw");
        tap("添加");
        ASSERT_TRUE(isAsked("/gw/search_gw"));
        other.reset();
        for (int visit = 0; visit < 2; ++visit)  // the first try lets it go, and doesn't come back
            occupy(hub);
        release("/gw/search_gw");
        expectTile("后门");
        EXPECT_EQ(home.deviceCount(otherHub), before + 1);
        EXPECT_EQ(toasts(), QStringList());
    }
}

TEST_F(AddingEndPoints, ASecondTapLeavesTheAttemptUnderWayAlone)
{
    goToFilledForm();
    home.setGate(hub, {.delay = 100ms});
    const int before = home.deviceCount(hub);
    tap("添加");
    ASSERT_TRUE(until([&] { return home.deviceCount(hub) > before; }));
    tap("添加");  // while the hub's answer is on its way
    expectTile("后门");
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(AddingEndPoints, ADeviceMayTakeItsTimeToJoin)
{
    // Time passes only once the hub has been asked to add the device.
    const auto addWhileHubIsSlow = [this] {
        home.call("refuseRequests", {{"hub", hub}, {"request", "add"}, {"hold", true}});
        timesAsked("");
        tap("添加");
        ASSERT_TRUE(until([&] { return timesAsked("/gw/search_gw") == 1; }));
        settle();
    };
    for (const auto time : {26s, 100s}) {
        SCOPED_TRACE(time.count());
        goToFilledForm();
        addWhileHubIsSlow();
        waitWithHub(hub, time);
        EXPECT_EQ(toasts().contains("主机无响应"), time > 30s);
        EXPECT_EQ(pageName(), "EPConfigVC");
        refuse(hub, "add", 0);
        expectTile("后门");
        EXPECT_EQ(toasts(), QStringList());
        tapRight();
    }

    // A second try takes the place of the first, and a form that was left holds the hub no longer than that.
    goToFilledForm();
    addWhileHubIsSlow();
    waitWithHub(hub, 32s);
    EXPECT_TRUE(toasted("主机无响应"));
    addWhileHubIsSlow();
    refuse(hub, "add");
    EXPECT_TRUE(toasted("设备添加失败"));
    addWhileHubIsSlow();
    waitWithHub(hub, 10s);
    stack().popToMain();
    waitWithHub(hub, 22s);
    EXPECT_TRUE(toasted("主机无响应"));
    EXPECT_TRUE(isClosed(hub));
    expectNothingLeft();
}

TEST_F(AddingEndPoints, AHubThatHasLeftTheAccountIsBoundFirst)
{
    goToFilledForm();
    bool isOut = false;
    home::KRDataCache::sharedInstance().zuvoWithGwId(hub)->remoteDelete([&](bool ok) { isOut = ok; });
    ASSERT_TRUE(until([&] { return isOut; }));
    tap("添加");
    expectTile("后门");
    EXPECT_TRUE(owns(hub));
}

TEST_F(AddingEndPoints, AHubThatTheAccountKnowsByItsCodeAgainIsNotBoundTwice)
{
    goToFilledForm();
    const auto forgetId = [](auto done) {
        const cloud::GatewayChange change{hubAccessId, {.app_id = hubAccessId}};
        cloud::ZuvoUserSDK::sharedUserSDK().update_gw(model::ZDUserDefault::sharedDefault().userToken(),
                                                      {change}, done);
    };
    ASSERT_TRUE(testing_support::answerTo(forgetId).isAccepted());
    tap("添加");
    expectTile("后门");
}

TEST_F(AddingEndPoints, LeavingWhileTheCloudIsAskedClosesTheHubAndAddsNothing)
{
    goToFilledForm();
    timesAsked("");
    hold("/gw/search_gw");
    tap("添加");
    ASSERT_TRUE(isAsked("/gw/search_gw"));
    EXPECT_TRUE(isConnected(hub));
    toasts();
    stack().popToMain();
    EXPECT_TRUE(isClosed(hub));
    release("/gw/search_gw");
    expectNothingLeft();
    EXPECT_EQ(devicesTold, 0);
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(AddingEndPoints, AHubWhoseLineEndsWhileTheCloudIsAskedIsSaidAndTriedAgain)
{
    goToFilledForm();
    timesAsked("");
    hold("/gw/search_gw");
    tap("添加");
    ASSERT_TRUE(isAsked("/gw/search_gw"));
    home.dropConnections(hub);
    EXPECT_TRUE(isClosed(hub));
    release("/gw/search_gw");
    EXPECT_TRUE(toasted("主机连接失败"));
    EXPECT_EQ(devicesTold, 0);
    ASSERT_TRUE(isUncovered());
    tap("添加");
    expectTile("后门");
}

class AddingAll : public AddingEndPoints {
protected:
    void begin(const QString& id = hub)
    {
        tap("智能一键添加");
        tap(aliasOf(id));
        tap("确定");
    }
    void goToCounting()
    {
        openList();
        hear(hub);
        begin();
        ASSERT_TRUE(comes("OneKeyWaitingVC"));
    }
    bool counts(int number)
    {
        return sees([&] { return screen.find(QString::number(number)) != nullptr; });
    }
    int endPointsOf(const QString& id)
    {
        const auto model = home::KRDataCache::sharedInstance().zuvoWithGwId(id);
        model->searchDevices([](const auto&) {});
        settle();
        return int(model->devices.size());
    }
};

TEST_F(AddingAll, ADeviceOfAnotherHubBringsItsNameAndItsNoticeAlong)
{
    int notice = 0;
    const auto alarm = bringAlarm(notice);
    goToCounting();
    EXPECT_TRUE(counts(1));
    const auto& sdk = KovraConfigSDK::sharedConfigSDK();
    EXPECT_TRUE(sees([&] { return sdk.getEndPointWithEui(hub, alarm)->name == "烟雾报警"; }));
    wait(3s);
    EXPECT_EQ(hubNamedBy(notice), hubAccessId);
}

TEST_F(AddingAll, CountsWhatJoinsStopsAndGoesOn)
{
    unboxEndPoint({{"alias", "后门"}});
    goToCounting();
    const auto counting = page().weak_from_this();
    unboxEndPoint();
    ASSERT_TRUE(counts(2));
    picture("add all 1");
    wait(3s);
    picture("add all 2");
    waitWithHub(hub, 40s);
    picture("add all 3");
    const int before = endPointsOf(hub);
    tap("停止");
    EXPECT_TRUE(shows("一键添加已结束，成功添加2个设备"));
    picture("add all summary");
    EXPECT_TRUE(isClosed(hub));
    wait(3s);
    EXPECT_EQ(devicesTold, 1);
    settle();
    unboxEndPoint();
    EXPECT_EQ(endPointsOf(hub), before) << "the hub takes no more";

    screen.window().showOnlyRootPage();  // as when a push is tapped meanwhile
    stack().push(std::make_shared<ui::Controller>());
    wait(1s);
    stack().pop();
    wait(1s);
    settle();
    EXPECT_EQ(endPointsOf(hub), before) << "it waits for the answer";
    tap("继续添加");
    ASSERT_TRUE(counts(3));
    home.call("endAddingAll", {{"hub", hub}});
    EXPECT_TRUE(reads("成功添加3个设备"));
    wait(500ms);
    tap("结束");
    EXPECT_TRUE(reads("需要等待一段同步时间"));
    picture("add all done");
    tap("知道了");
    EXPECT_TRUE(counting.expired());
    expectTile("后门");
}

TEST_F(AddingAll, EndsByItselfAfter200Seconds)
{
    goToCounting();
    ASSERT_TRUE(sees([&] { return isConnected(hub); }));
    waitWithHub(hub, 190s);
    EXPECT_FALSE(shows("一键添加已结束"));
    wait(10s);
    EXPECT_TRUE(reads("成功添加0个设备"));
    wait(500ms);
    tap("结束");
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_TRUE(all<ui::ZuvoAutoDialog>().isEmpty());
    EXPECT_TRUE(isClosed(hub));
}

TEST_F(AddingAll, AFullHubEndsItAndIsNotConnectedToAgain)
{
    goToCounting();
    const int room = 32 - endPointsOf(hub);
    for (int one = 1; one < room; ++one)
        unboxEndPoint();
    ASSERT_TRUE(counts(room - 1));
    picture("add all many");
    unboxEndPoint();
    EXPECT_TRUE(toasted("一台Ostrel最多添加32个设备"));
    EXPECT_EQ(pageName(), "KROneKeyVC");
    picture("add all full");
    tap("知道了");
    EXPECT_TRUE(isClosed(hub));
    wait(3s);
    EXPECT_EQ(devicesTold, 1);

    home.call("addHubs", {{"hubs", 1}, {"endPointsEach", 33}});
    platform::notify(home::hubAdded);
    ASSERT_TRUE(sees([] { return home::KRDataCache::sharedInstance().gateway_list().size() == 5; }));
    for (const auto& id : {hub, home::KRDataCache::sharedInstance().gateway_list().last()->gwId}) {
        stack().push(ui::makePage("OneKeyWaitingVC", id));
        EXPECT_TRUE(toasted("一台Ostrel最多添加32个设备"));
        EXPECT_FALSE(isConnected(id));
        ASSERT_TRUE(comes("KROneKeyVC"));
    }
}

TEST_F(AddingAll, AFailureIsSaidAndThePageLeaves)
{
    const auto leaves = [&](const char* text) {
        EXPECT_TRUE(toasted(text)) << text;
        EXPECT_EQ(pageName(), "OneKeyWaitingVC");
        wait(2s);
        ASSERT_TRUE(comes("KROneKeyVC"));
        EXPECT_TRUE(isClosed(hub));
        EXPECT_EQ(toasts(), QStringList());
    };
    unboxEndPoint();
    goToCounting();
    ASSERT_TRUE(counts(1));
    home.setGate(hub, {.refuse = true});
    leaves("主机连接失败");
    tap("知道了");
    wait(3s);
    EXPECT_EQ(devicesTold, 1);
    begin();
    leaves("主机连接失败");
    home.setGate(hub);
    for (const auto& [request, text] : {std::pair("hello", "连接失败"), {"addAll", "一键添加启动失败"}}) {
        refuse(hub, request);
        begin();
        leaves(text);
        refuse(hub, request, 0);
    }
    stack().push(ui::makePage("OneKeyWaitingVC", QStringLiteral("unknown")));
    leaves("主机连接失败");
}

TEST_F(AddingAll, AsksForARefusedPasswordAndStopsTheHubHoweverItIsLeft)
{
    home.call("setHubPassword", {{"hub", hub}, {"password", "secret99"}});
    unboxEndPoint();
    goToCounting();
    EXPECT_TRUE(toasted("主机拒绝访问"));
    wait(500ms);
    tap("取消");
    EXPECT_TRUE(reads("成功添加0个设备")) << "it doesn't pretend to be adding";
    wait(3s);
    devicesTold = 0;
    tap("继续添加");
    giveHubPassword("secret99");
    ASSERT_TRUE(counts(1));
    const int before = endPointsOf(hub);
    stack().popToMain();
    EXPECT_TRUE(isClosed(hub));
    wait(3s);
    EXPECT_EQ(devicesTold, 1);
    settle();
    unboxEndPoint();
    EXPECT_EQ(endPointsOf(hub), before);
}

TEST_F(AddingAll, AHubThatIsSlowToTakeTheTypedPasswordIsSaidAndStillAdds)
{
    home.call("setHubPassword", {{"hub", hub}, {"password", "secret99"}});
    unboxEndPoint();
    goToCounting();
    EXPECT_TRUE(toasted("主机拒绝访问"));
    model::ZDUserDefault::sharedDefault().setGwPwd("secret99", hub);  // for the work that is in the way
    auto other = occupy(hub);
    giveHubPassword("secret99");
    waitWithHub(hub, 30s);
    EXPECT_TRUE(toasted("主机无响应"));
    other.reset();
    EXPECT_TRUE(counts(1));
}

}  // namespace
