#include "adding/devices/ccconfigcameravc.h"
#include "adding/devices/hotaddview.h"
#include "gatewaytest.h"
#include "model/dates.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "screens/hubform.h"

namespace {

using adding::CCConfigCameraVC;
using adding::HotAddView;
using adding::ZuvoGateWayView;

class FoundHubs : public GatewayTest {
protected:
    double panelHeight() { return all<adding::HubSheet>().first()->popUpBgView().height(); }
    // The one that is under way, and a whole one.
    void endSearches()
    {
        for (int search = 0; search < 3; ++search)
            wait(10s);
    }
    void showAddPopup(platform::Task finish = {})
    {
        home::KRCommonHandle::sharedClient().setRootView(nullptr);  // or the other popup comes, too
        HotAddView::showViewWithData(home::KRCommonHandle::broadcastInfo(), std::move(finish));
        wait(500ms);
    }

    // Each "addGateway": "+" or "-", and the ids that it names.
    QStringList results;

private:
    platform::Registration told_ =
        platform::observe(adding::addGateway, [this](const platform::Notice& notice) {
            QStringList ids;
            for (const auto& one : std::any_cast<home::Broadcasts>(notice.object))
                ids += one->gwId;
            ids.sort();
            results += (notice.info["addstatus"].toBool() ? "+" : "-") + ids.join(',');
        });
};

TEST_F(FoundHubs, AreOfferedOnTheHomePageAndBoundByATap)
{
    beAtHome();
    offer({});
    EXPECT_FALSE(isOffering());
    const auto first = readyHub("阁楼主机");
    offer({first});
    EXPECT_EQ(panelHeight(), 130);
    picture("add found one");
    screen.tap(QPointF(160, screen.window().height() - 53));  // below its only row
    EXPECT_TRUE(isOffering());
    screen.tap(QPointF(160, 200));
    EXPECT_FALSE(isOffering());
    wait(500ms);
    const auto second = readyHub("车库主机");
    offer({second});
    EXPECT_EQ(panelHeight(), 168);
    tap("暂不添加");
    EXPECT_EQ(std::exchange(results, {}), QStringList("-" + first + "," + second));
    EXPECT_FALSE(isOffering());

    offer({});
    offer({readyHub("花园主机")});
    EXPECT_EQ(panelHeight(), 200);
    picture("add found three");
    tap("添加 阁楼主机");
    EXPECT_TRUE(owns(first));
    EXPECT_EQ(results, QStringList("+" + first));
    EXPECT_EQ(added, QStringList(first));
    EXPECT_EQ(aliasOf(first), "阁楼主机");
    EXPECT_TRUE(
        until([&] { return box(first)["timeZone"].toInt() == model::KRTimeZone::currentTimeZone(); }));
    expectNothingLeft();
    offer({});
    EXPECT_TRUE(shows("添加 车库主机"));
    EXPECT_FALSE(shows("添加 阁楼主机"));
    ZuvoGateWayView::showViewWithData({});
    EXPECT_FALSE(isOffering());
}

TEST_F(FoundHubs, AreNotBoundByATapForTheRowThatHasJustStoodThere)
{
    beAtHome();
    offer({readyHub("阁楼主机")});
    const auto* row = screen.find("添加 阁楼主机");
    ASSERT_TRUE(row);
    const auto place = row->toWindow().map(row->bounds().center());
    home::KRCommonHandle::sharedClient().setRootView(nullptr);  // or the next search changes the list, too
    ZuvoGateWayView::showViewWithData(home::KRCommonHandle::broadcastInfo());  // and the user's own
    EXPECT_TRUE(shows("添加 客厅主机"));
    screen.tap(place);
    EXPECT_TRUE(all<ui::ZuvoLoadingView>().isEmpty()) << "a hub is being reached";
    wait(500ms);
    EXPECT_EQ(toasts(), QStringList());
    screen.tap(place);
    EXPECT_TRUE(toasted("该主机已在用户列表中"));
}

TEST_F(FoundHubs, ThatWereTurnedDownComeBackOnlyWithAFurtherOneOrAfterALogin)
{
    beAtHome();
    offer({readyHub("阁楼主机")});
    tap("暂不添加");
    offer({});
    EXPECT_FALSE(isOffering());
    offer({readyHub("车库主机")});
    EXPECT_TRUE(shows("添加 阁楼主机") && shows("添加 车库主机"));
    screen.tap(QPointF(160, 200));
    wait(500ms);
    offer({});
    EXPECT_FALSE(isOffering());

    const auto third = readyHub("花园主机");
    offer({third});
    goAway();
    endSearches();
    EXPECT_FALSE(isOffering());
    goAway(false);
    offer({third});
    refuseBinding(R"({"error": "不行"})");
    tap("添加 花园主机");
    EXPECT_TRUE(toasted("不行"));
    wait(500ms);
    EXPECT_FALSE(isOffering());
    offer({});
    EXPECT_TRUE(isOffering()) << "it closed by itself";
    tap("添加 花园主机");
    EXPECT_TRUE(owns(third));
    offer({});
    EXPECT_FALSE(isOffering()) << "of those left none is new";

    const auto& store = model::ZDUserDefault::sharedDefault();
    const auto login = store.userToken();
    home.call("endLogin", {{"expired", true}});
    store.expiredTime.set(QString::number(QDateTime::currentSecsSinceEpoch()));
    platform::notify(home::deviceAdded);
    ASSERT_TRUE(sees([&] { return store.isLoggedIn() && store.userToken() != login; }));
    ASSERT_TRUE(owns(third) && comes("KRMainVC"));
    offer({});
    EXPECT_TRUE(isOffering());
}

TEST_F(FoundHubs, ThatAnotherAccountHasRestForAMinute)
{
    beAtHome();
    offer({readyHub("阁楼主机")});
    refuseBinding(R"({"error": "网关已经存在"})");
    tap("添加 阁楼主机");
    EXPECT_TRUE(toasted("网关已经存在"));
    wait(30s);
    offer({});
    EXPECT_FALSE(isOffering());
    wait(30s);
    offer({});
    EXPECT_TRUE(isOffering()) << "the other user may have given it away";

    refuseBinding(R"({"error": "网关已经存在"})");
    tap("添加 阁楼主机");
    EXPECT_TRUE(toasted("网关已经存在"));
    offer({readyHub("车库主机")});
    EXPECT_TRUE(shows("添加 车库主机") && !shows("添加 阁楼主机"));
    tap("暂不添加");
    wait(1min);
    offer({});
    EXPECT_FALSE(isOffering()) << "the user wants none for now";
}

TEST_F(FoundHubs, StayWhileTheWifiIsGoneForAMomentAndTakeATapDuringWhichASearchEnds)
{
    beAtHome();
    const auto id = readyHub("阁楼主机", "secret99");
    offer({id});
    const auto place = screen.find("添加 阁楼主机")->convertTo(screen.window(), QPointF(5, 5));
    screen.press(place);
    offer({id});  // a search ends under the finger
    screen.release();
    ASSERT_TRUE(sees([&] { return all<ui::ZuvoDialog>().size() == 1; }));
    wait(500ms);
    fill(all<ui::ZuvoDialog>().first()->textField(), "secret");
    join("");
    wait(1s);
    join();
    ASSERT_TRUE(isOffering());
    ASSERT_EQ(all<ui::ZuvoDialog>().size(), 1);
    EXPECT_EQ(all<ui::ZuvoDialog>().first()->textField().text(), "secret");
    picture("add found password after a pause");
    hear(id);
    giveHubPassword("secret99");
    EXPECT_TRUE(owns(id));
}

TEST_F(FoundHubs, FailuresAreSaidAndToldAndThePasswordIsAskedFor)
{
    beAtHome();
    const auto id = readyHub("阁楼主机", "secret99");
    offer({id});
    home.setGate(id, {.refuse = true});
    tap("添加 阁楼主机");
    EXPECT_TRUE(toasted("主机连接失败"));
    home.setGate(id);
    ASSERT_TRUE(isUncovered());
    tap("添加 阁楼主机");
    ASSERT_TRUE(sees([&] { return !all<ui::ZuvoDialog>().isEmpty(); }));
    picture("add found password");
    tap("取消");
    EXPECT_TRUE(isOffering());
    refuseBinding(R"({"error": "不行"})");
    tap("添加 阁楼主机");
    giveHubPassword("secret99");
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(results, QStringList(3, "-" + id));
    EXPECT_EQ(added, QStringList());
    expectNothingLeft();

    offer({});
    tap("添加 阁楼主机");
    EXPECT_TRUE(owns(id)) << "with the password that is stored now";
}

TEST_F(FoundHubs, OneThatWasJustBoundIsNotOfferedAgainWhileTheCloudIsSlow)
{
    beAtHome();
    const auto id = readyHub("阁楼主机");
    offer({id});
    timesAsked("");
    hold("/gw/add_gw");
    hold("/gw/search_gw");
    tap("添加 阁楼主机");
    ASSERT_TRUE(isAsked("/gw/add_gw"));
    offer({});
    EXPECT_FALSE(isOffering());
    release("/gw/add_gw");
    ASSERT_TRUE(isAsked("/gw/search_gw"));
    offer({});
    EXPECT_FALSE(isOffering());
    release("/gw/search_gw");
    EXPECT_TRUE(owns(id));
}

TEST_F(FoundHubs, OneThatIsBusyTimesOutAndOneWithoutAnAccessIdIsNotBound)
{
    beAtHome();
    const auto id = unbox("readyHub", {{"code", ""}});
    auto other = occupy(id);
    offer({id});
    timesAsked("");
    tap("添加 书房主机");
    waitWithHub(id, 30s);
    EXPECT_TRUE(toasted("连接网关超时"));
    other.reset();
    EXPECT_TRUE(toasted("主机连接失败"));
    EXPECT_EQ(results, QStringList("-" + id));
    EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
    EXPECT_TRUE(isOffering());
    expectNothingLeft();
}

TEST_F(FoundHubs, ABindingThatOutlastsItsOverlayIsSaidAndStillCounts)
{
    beAtHome();
    const auto id = readyHub("阁楼主机");
    offer({id, readyHub("地下室主机")});  // the popup closes with its last row
    timesAsked("");
    hold("/gw/add_gw");
    tap("添加 阁楼主机");
    ASSERT_TRUE(isAsked("/gw/add_gw"));
    keepWaiting(26s);
    EXPECT_TRUE(shows("加载中") && toasts().isEmpty());
    keepWaiting(6s);
    EXPECT_EQ(toasts(), QStringList("连接网关超时"));
    EXPECT_TRUE(!shows("加载中") && results.isEmpty());
    release("/gw/add_gw");
    EXPECT_TRUE(owns(id));
    settle();
    EXPECT_EQ(results, QStringList("+" + id));
}

TEST_F(FoundHubs, TheAddPopupListsThemAboveItsEntries)
{
    beAtHome();
    hear(hub);
    int closed = 0;
    showAddPopup([&] { ++closed; });
    EXPECT_TRUE(shows("未发现网关"));
    EXPECT_EQ(panelHeight(), 192);
    picture("add popup");
    const auto id = readyHub("阁楼主机", "secret99");
    find({id, readyHub("车库主机")});
    showAddPopup([&] { closed += 100; });
    EXPECT_TRUE(shows("发现2个网关"));
    picture("add popup hubs");
    tap("添加 阁楼主机");
    giveHubPassword("secret99");
    EXPECT_TRUE(owns(id));
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(added, QStringList(id));
    EXPECT_EQ(results, QStringList());
    expectNothingLeft();

    for (const auto& more : home.call("addLanHubs", {{"hubs", 5}, {"endPointsEach", 0}}).toArray())
        hear(more.toString());
    showAddPopup();
    EXPECT_EQ(panelHeight(), 400);
    HotAddView::hideView();
    EXPECT_TRUE(sees([&] { return all<HotAddView>().isEmpty(); }));
}

TEST_F(FoundHubs, TheAddPopupsEntriesLeadToTheirPagesAndBack)
{
    home.call("showCode");
    beAtHome();
    const struct {
        const char *version, *entry, *page;
    } cases[] = {{"7.1", "添加新设备", "QRScannVC"},
                 {"7.0.6", "添加新设备", "SNInPutVC"},
                 {"7.1", "添加摄像头wifi", "CCConfigCameraVC"}};
    for (const auto& [version, entry, name] : cases) {
        platform::changeSetting("phone.systemVersion", version);
        showAddPopup();
        tap(entry);
        ASSERT_TRUE(comes(name));
        EXPECT_TRUE(all<HotAddView>().isEmpty());
        tapBack();
        ASSERT_TRUE(comes("KRMainVC"));
    }
    expectNothingLeft();
}

class MiniGuide : public FoundHubs {
protected:
    void openGuide()
    {
        beAtHome();
        showAddPopup();
        tap("添加2.0版本主机");
        ASSERT_TRUE(comes("ZuvoMiniGWStep1VC"));
    }
    void goToForm(const QString& id)
    {
        tap("下一步");
        home.call("joinHub", {{"hub", id}});
        ASSERT_TRUE(sees([] { return home::currentWifiSSID().startsWith("RuruRed_"); }));
        tap("下一步");
        ASSERT_TRUE(comes("ZuvoMiniGWStep3VC"));
    }
    void goToCountDown(const QString& password = wifiPassword)
    {
        fill("请输入密码", password);
        tap("初始化主机");
        wait(3s);
        ASSERT_TRUE(comes("ZuvoMiniGWStep4VC"));
        ASSERT_TRUE(sees([] { return home::currentWifiSSID() == homeWifi; }));
    }
};

TEST_F(MiniGuide, BringsAHubOntoTheWifiAndIntoTheAccount)
{
    const auto id = unbox("miniHub", {{"alias", "迷你主机"}, {"answers", 3}});
    openGuide();
    picture("add mini 1");
    tap("下一步");
    picture("add mini 2");
    tap("下一步");
    EXPECT_TRUE(toasted("请先连接到指定WIFI"));
    tap("跳过");
    ASSERT_TRUE(comes("KRMainVC"));
    wait(3s);
    openPage("ZuvoMiniGWStep1VC");
    goToForm(id);
    picture("add mini 3");
    goToCountDown();
    EXPECT_EQ(stack().viewControllers().rbegin()[1]->className(), "ZuvoMiniGWStep3VC");
    EXPECT_FALSE(shows("跳过"));
    picture("add mini 4");
    offer({id, readyHub("阁楼主机")});
    tap("添加 阁楼主机");
    ASSERT_TRUE(sees([&] { return results.size() == 1; }));
    for (int pass = 0; pass < 6; ++pass) {
        wait(15s);
        offer({id});
    }
    EXPECT_EQ(pageName(), "ZuvoMiniGWStep4VC") << "its own hub was seen, and is still waited for";
    EXPECT_TRUE(shows("跳过"));
    picture("add mini 4 over");
    screen.tapText("添加 迷你主机");
    ASSERT_TRUE(comes("ZuvoMiniGWStepSuccessVC"));
    screen.save("add mini success");
    const auto last = page().weak_from_this();
    ASSERT_TRUE(comes("KRMainVC"));
    EXPECT_TRUE(owns(id));
    EXPECT_TRUE(last.expired());
    expectNothingLeft();
}

TEST_F(MiniGuide, AHubOfTheAccountIsOnlyToldTheNewWifi)
{
    const auto id = unboxOwn("miniHub");
    openGuide();
    goToForm(id);
    goToCountDown();
    join("RuruRed_" + id);
    find({id});
    EXPECT_EQ(pageName(), "ZuvoMiniGWStep4VC") << "it is heard on its own Wi-Fi";
    join();
    find({id});
    ASSERT_TRUE(comes("ZuvoMiniGWStepSuccessVC"));
    ASSERT_TRUE(comes("KRMainVC"));
    EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
    expectNothingLeft();
}

TEST_F(MiniGuide, FailsWhenTheHubDoesNotComeOrIsTurnedDown)
{
    const auto id = unbox("miniHub", {{"answers", 9}});
    openGuide();
    const auto* first = &page();
    const auto fail = [&] {
        tap("初始化主机");
        wait(3s);
        ASSERT_TRUE(comes("ZuvoMiniGWStep4VC"));
        wait(85s);
        EXPECT_EQ(pageName(), "ZuvoMiniGWStep4VC");
        wait(6s);
        ASSERT_TRUE(comes("ZuvoMiniGWStepFailureVC"));
        picture("add mini failure");
        tap("再试一次");
        EXPECT_EQ(&page(), first);
    };
    goToForm(id);
    fill("请输入WIFI名称", "小明家_2G");
    fill("请输入密码", "wrong");
    fail();

    join();
    goToForm(id);
    EXPECT_TRUE(shows("小明家_2G")) << "what was typed stays";
    fail();

    goToForm(id);
    tap("初始化主机");
    EXPECT_TRUE(toasted("请输入要接入wifi的ssid")) << "the phone was still on the hub's own Wi-Fi";
    fill("请输入WIFI名称", homeWifi);
    goToCountDown();
    offer({id});
    tap("暂不添加");
    ASSERT_TRUE(comes("ZuvoMiniGWStepFailureVC"));
    tap("跳过");
    ASSERT_TRUE(comes("KRMainVC"));
    expectNothingLeft();
}

TEST_F(MiniGuide, SkippingEndsTheHandOver)
{
    const auto id = unbox("miniHub", {{"status", 1}});
    openGuide();
    goToForm(id);
    tap("初始化主机");
    wait(3s);
    EXPECT_TRUE(toasted("向主机发送wifi信息失败了。。"));
    ASSERT_TRUE(isUncovered());
    tap("跳过");
    ASSERT_TRUE(comes("KRMainVC"));
    home.call("air");
    wait(10s);
    EXPECT_FALSE(isConnected(id));
    EXPECT_EQ(home.call("air")["handOvers"], 0);
}

class ScanList : public FoundHubs {
protected:
    screens::PrepareGatewayAddView& hubForm() { return pageView<screens::PrepareGatewayAddView>(); }
    QString goToForm()
    {
        startWithoutHub();
        const auto id = readyHub("阁楼主机");
        find({id});
        openPage("PrepareGatewayVC");
        tap("阁楼主机");
        EXPECT_TRUE(comes("PrepareGatewayAddVC"));
        EXPECT_TRUE(isClosed(id));
        EXPECT_EQ(added, QStringList(id));
        return id;
    }
};

TEST_F(ScanList, ScansAgainBindsWithATypedPasswordAndSaysWhatFails)
{
    startWithoutHub();
    openPage("PrepareGatewayVC");
    const auto id = readyHub("阁楼主机", "secret99");
    const auto rescan = [&](const QStringList& ids) {
        tap("重新扫描");
        offer(ids);
    };
    rescan({id, readyHub("车库主机")});
    picture("add scan list");
    refuse(id, "hello");
    tap("阁楼主机");
    EXPECT_TRUE(toasted("主机连接失败"));
    refuse(id, "hello", 0);
    ASSERT_TRUE(isUncovered());
    refuseBinding(R"({"error": "不行"})");
    tap("车库主机");
    EXPECT_TRUE(toasted("不行"));
    offer({});
    EXPECT_FALSE(shows("车库主机")) << "only a new scan brings it back";
    rescan({});
    EXPECT_TRUE(shows("车库主机"));
    tap("阁楼主机");
    giveHubPassword("secret99");
    ASSERT_TRUE(comes("KRMainVC"));
    EXPECT_TRUE(owns(id));
    expectNothingLeft();
}

TEST_F(ScanList, ABusyHubTimesOutInTheListAndInTheFormAndItsLateAnswersCount)
{
    startWithoutHub();
    const auto id = readyHub("阁楼主机");
    find({id});
    openPage("PrepareGatewayVC");
    const auto tapWhileBusy = [&](const char* text) {
        const auto other = occupy(id);
        tap(text);
        waitWithHub(id, 30s);
        EXPECT_TRUE(toasted("连接网关超时")) << text;
        EXPECT_TRUE(isUncovered());
    };
    tapWhileBusy("阁楼主机");
    ASSERT_TRUE(comes("PrepareGatewayAddVC"));
    fill(hubForm().gatewayPwdTF(), "newkey77");
    tapWhileBusy("下一步");
    ASSERT_TRUE(comes("KRMainVC"));
    EXPECT_EQ(storedPassword(id), "newkey77");
    expectNothingLeft();
}

TEST_F(ScanList, TheWayBackSignsOutWithoutWaitingForTheCloud)
{
    startWithoutHub();
    const auto list = openPage("PrepareGatewayVC").weak_from_this();
    hold("/user/logout");
    tap("返回上一步");
    EXPECT_EQ(model::ZDUserDefault::sharedDefault().userToken(), "");
    EXPECT_TRUE(sees([&] { return list.expired(); }));
    EXPECT_TRUE(isAsked("/user/logout"));
}

TEST_F(ScanList, AFormThatIsLeftAsItWasAsksNobody)
{
    const auto id = goToForm();
    picture("add hub form");
    refuse(id, "hello");
    tap("下一步");
    EXPECT_EQ(pageName(), "KRMainVC");
    EXPECT_TRUE(owns(id));
}

// With the key it gets another access id.
TEST_F(ScanList, AHubThatIsAddedAnewWithAKeyHasItsAlarms)
{
    beAtHome();
    const auto rings = [this] {
        home.call("openDoor");
        home.call("closeDoor");
        return !home.call("alerts").toArray().isEmpty();
    };
    auto& cache = home::KRDataCache::sharedInstance();
    cache.zuvoWithGwId(hub)->remoteDelete([&](bool) { cache.gateWay_list([](auto&&...) {}); });
    EXPECT_TRUE(sees([&] { return !cache.zuvoWithGwId(hub); }));
    hear(hub);
    openPage("PrepareGatewayVC");
    tap("客厅主机");
    ASSERT_TRUE(comes("PrepareGatewayAddVC"));
    EXPECT_TRUE(rings());
    fill(hubForm().gatewayPwdTF(), "newkey77");
    tap("下一步");
    ASSERT_TRUE(comes("KRMainVC"));
    settle();
    EXPECT_TRUE(rings());
}

TEST_F(ScanList, TheFormGivesTheHubANameAndAKeyThatIsStored)
{
    const auto id = goToForm();
    const auto oldKey = storedPassword(id);
    fill(hubForm().gatewayNameTF(), "楼上");
    fill(hubForm().gatewayPwdTF(), "newkey77");
    const auto fails = [&](const char* text) {
        tap("下一步");
        EXPECT_TRUE(toasted(text));
        EXPECT_TRUE(isClosed(id));
        EXPECT_EQ(storedPassword(id), oldKey);
        ASSERT_TRUE(isUncovered());
    };
    home.setGate(id, {.refuse = true});
    fails("主机连接失败");
    home.setGate(id);
    refuse(id, "update");
    fails("信息更新失败");
    refuse(id, "update", 0);
    home.call("setHubPassword", {{"hub", id}, {"password", "secret99"}});
    tap("下一步");
    giveHubPassword("secret99");
    EXPECT_TRUE(toasted("信息更新成功"));
    ASSERT_TRUE(comes("KRMainVC"));
    EXPECT_TRUE(sees([&] { return aliasOf(id) == "楼上"; }));
    EXPECT_EQ(storedPassword(id), "newkey77");
    expectNothingLeft();
    bool opens = false;
    home::openHub(id, [&](const auto& answer) { opens = answer.ok; });
    EXPECT_TRUE(until([&] { return opens; }));
}

TEST_F(ScanList, ANewNameAloneKeepsTheKeyAndACloudThatRefusesIsQuoted)
{
    const auto id = goToForm();
    const auto key = storedPassword(id);
    home.call("fault", {{"path", "/gw/update_gw"}, {"status", 400}, {"body", "{}"}});
    fill(hubForm().gatewayNameTF(), "楼上");
    tap("下一步");
    EXPECT_TRUE(toasted("未知错误"));
    EXPECT_EQ(pageName(), "KRMainVC");
    EXPECT_EQ(storedPassword(id), key);
    expectNothingLeft();
}

class CameraWifi : public FoundHubs {
protected:
    void open(int type)
    {
        beAtHome();
        openPage("CCConfigCameraVC", type);
    }
    void send(const QString& password = wifiPassword)
    {
        fill(*all<ui::TextField>().last(), password);
        tap("扫描添加");
    }
    bool isWaiting() { return !all<ui::ZuvoCountBaseView>().isEmpty(); }
    QString confirmed() { return all<ui::ZuvoCountUpView>().first()->messageLabel().text(); }
};

TEST_F(CameraWifi, TheHandOverCountsTheCamerasThatConfirm)
{
    open(CCConfigCameraVC::byHandOver);
    EXPECT_TRUE(shows(homeWifi));
    join("");
    tap("扫描添加");
    EXPECT_TRUE(toasted("请输入当前wifi的ssid"));
    join();
    fill(*all<ui::TextField>().first(), "小明家_2G");
    join("");
    join();
    wait(500ms);
    EXPECT_TRUE(shows("小明家_2G"));
    fill(*all<ui::TextField>().first(), homeWifi);
    send(QString(129, 'p'));
    EXPECT_TRUE(toasted(adding::wifiTooLong));
    auto& password = *all<ui::TextField>().last();
    fill(password, wifiPassword);
    EXPECT_TRUE(password.isSecureTextEntry());
    tap("显示字符");
    EXPECT_FALSE(password.isSecureTextEntry());
    wait(3s);
    picture("add camera wifi");

    const auto first = unbox("handOverCamera"), second = unbox("handOverCamera");
    tap(password);
    screen.key(Qt::Key_Return);
    wait(3s);
    EXPECT_TRUE(sees([&] { return confirmed() == "2"; }));
    picture("add camera wifi counting");
    EXPECT_TRUE(until([&] { return box(first)["joined"].toBool() && box(second)["joined"].toBool(); }));
    wait(30s);
    ASSERT_TRUE(sees([&] { return !isWaiting(); }));

    unbox("handOverCamera");
    send();
    wait(3s);
    EXPECT_TRUE(sees([&] { return confirmed() == "1"; }));
    tap(all<ui::ZuvoCountUpView>().first()->closeButton());
    home.call("air");
    wait(10s);
    EXPECT_FALSE(isConnected(first));
    EXPECT_EQ(home.call("air")["handOvers"], 0);
    EXPECT_EQ(pageName(), "CCConfigCameraVC");
}

TEST_F(CameraWifi, TheMulticastEndsWithItsCountDownAndTakesThePageAlong)
{
    const auto id = unbox("camera");
    open(CCConfigCameraVC::byMulticast);
    send(QString(64, 'p'));
    EXPECT_TRUE(toasted(adding::wifiTooLong));
    wait(3s);
    send();
    picture("add camera wifi sending");
    EXPECT_TRUE(until([&] { return box(id)["joined"].toBool(); }));
    wait(60s);
    ASSERT_TRUE(comes("KRMainVC"));
    expectSilence();

    ZuvoGateWayView::hideView();
    home::KRCommonHandle::sharedClient().setRootView(nullptr);
    openPage("CCConfigCameraVC", CCConfigCameraVC::byMulticast);
    send();
    EXPECT_TRUE(until([&] { return isSending(); }));
    screen.tap(QPointF(160, 100));
    ASSERT_TRUE(comes("KRMainVC"));
    expectSilence();
}

}  // namespace
