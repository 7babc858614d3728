#include "adding/steps/gweditvc.h"
#include "camera/channel/threads.h"
#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/live/cmlivevc.h"
#include "model/dates.h"
#include "model/userdefault.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "stepstest.h"
#include "ui/kit/keyboard.h"

namespace {

struct Kind {
    const char* box;
    QStringList rows;  // that are tapped to begin
    QString prefix, configPage, title, alias;
};

void PrintTo(const Kind& kind, std::ostream* out)
{
    *out << kind.box;
}

const Kind cleaner{"airCleaner", {"朗逸空气净化器"}, "AC", "ACConfigVC", "空气净化器添加", "新空气净化器"};
const Kind plug{"socket", {"凯普勒wifi插座"}, "WS", "WSConfigVC", "智能wifi插座添加", "新插座"};
const Kind robot{"robot", {"中原扫地机器人"}, "SW", "SWConfigVC", "扫地机器人添加", "新扫地机"};
const Kind wifiCamera{"camera",         {"智能摄像头", "无线模式"}, "Cam",
                      "CamConfigingVC", "智能摄像头添加",           "新摄像头"};

class AddingDevices : public StepsTest {
protected:
    void begin(const Kind& kind)
    {
        openList();
        for (const auto& row : kind.rows)
            tapKind(row);
        ASSERT_TRUE(comes(kind.prefix + "PrepareVC"));
    }
    void tellWifi(const Kind& kind, const QString& password = wifiPassword)
    {
        begin(kind);
        tap("开始");
        settle();  // typing takes longer than the cloud
        enterWifi("添加", password);
    }
    void goToWaiting(const Kind& kind, const QString& password = wifiPassword)
    {
        tellWifi(kind, password);
        ASSERT_TRUE(comes(kind.configPage));
    }
    // Opens the list when the home page still knows that device as on line.
    void goUnnoticed(const QString& id)
    {
        openList();
        const auto setOnline = [&](bool online) {
            home.call("setOnline", {{"accessId", box(id)["code"]}, {"online", online}});
        };
        auto& known = home::KRDataCache::sharedInstance();
        setOnline(true);
        known.gateWay_list([](const auto&, const auto&) {});
        ASSERT_TRUE(until([&] { return known.zuvoWithGwId(id)->online; }));
        setOnline(false);
    }
    void refuseUnbinding()
    {
        home.call("fault", {{"path", "/del_gw_list"}, {"status", 500}, {"body", "{}"}, {"times", 1}});
    }
    void goToBinding(const QString& id)
    {
        goToWaiting(plug);
        find({id});
        ASSERT_TRUE(comes("WSEditVC"));
    }
    // The cloud answers no binding until that fault is taken back.
    void goBackWhileBinding(const QString& id)
    {
        goToBinding(id);
        home.call("fault", {{"path", "/gw/add_gw"}, {"hold", true}});
        tap("完成");
        tapBack();
        ASSERT_TRUE(comes("WSConfigVC"));
    }
    // The cloud does it, but the flow hears nothing and fails.
    QString bindSocketWithoutAnswer()
    {
        const auto id = unbox("socket");
        goToBinding(id);
        home.call("fault", {{"path", "/gw/add_gw"}, {"cut", true}, {"times", 1}});
        tap("完成");
        EXPECT_TRUE(comes("WSFailureVC"));
        return id;
    }
    void beginWired()
    {
        openList();
        tap("摄像头");
        picture("add camera choice");
        tap("有线模式");
        ASSERT_TRUE(comes("KRCamLanPrepareVC"));
    }
};

struct AddingEachDevice : AddingDevices, testing::WithParamInterface<Kind> {
    void shoot(const QString& step) { picture(QStringLiteral("add %1 %2").arg(GetParam().box, step)); }
};

INSTANTIATE_TEST_SUITE_P(Wifi, AddingEachDevice, testing::Values(cleaner, plug, robot, wifiCamera),
                         testing::PrintToStringParamName());

TEST_P(AddingEachDevice, IsToldTheWifiBoundAndStandsOnTheHomePage)
{
    const auto& kind = GetParam();
    const auto id = unbox(kind.box);
    begin(kind);
    EXPECT_TRUE(shows(kind.title));
    shoot("prepare");
    tap("开始");
    EXPECT_EQ(form().ssidTF().text(), homeWifi);
    enterWifi("添加");
    ASSERT_TRUE(comes(kind.configPage));
    shoot("waiting");
    find({id});
    ASSERT_TRUE(comes(kind.prefix + "EditVC"));
    shoot("edit");
    EXPECT_EQ(box(id)["name"], homeWifi);
    EXPECT_TRUE(until([&] { return box(id)["timeZone"].toInt() == model::KRTimeZone::currentTimeZone(); }));
    EXPECT_TRUE(sees([&] { return !isConnected(id); }));
    expectSilence();

    tap("完成");
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_EQ(added, QStringList({id, "-"}));
    tapBack();
    EXPECT_TRUE(owns(id));
    EXPECT_TRUE(hasTile(kind.alias));
    expectNothingLeft();
}

TEST_P(AddingEachDevice, OfTheAccountIsOnlyToldTheNewWifi)
{
    const auto& kind = GetParam();
    const auto id = unboxOwn(kind.box);
    tellWifi(kind);
    find({id});
    expectBack("书房设备");
    EXPECT_EQ(box(id)["name"], homeWifi);
}

TEST_P(AddingEachDevice, FailsAfterThreeMinutesAndIsTriedAgainOrLeft)
{
    const auto& kind = GetParam();
    goToWaiting(kind);
    EXPECT_TRUE(until([&] { return isSending(); }));
    wait(178s);
    EXPECT_TRUE(shows("2秒"));
    wait(2s);
    ASSERT_TRUE(comes(kind.prefix + "FailureVC"));
    expectSilence();
    pictureFailure(QStringLiteral("add %1 failure").arg(kind.box));
    EXPECT_EQ(shows(platform::settingText("service.telephone")), kind.prefix != "SW");

    tap("重新添加");
    ASSERT_TRUE(comes(kind.prefix + "OnlineVC"));
    EXPECT_EQ(form().pwdTF().text(), wifiPassword);
    tap("添加");
    ASSERT_TRUE(comes(kind.configPage));
    EXPECT_TRUE(shows("180秒"));
    EXPECT_TRUE(until([&] { return isSending(); }));
    tap("取消");
    ASSERT_TRUE(comes(kind.prefix + "OnlineVC"));
    expectSilence();
    tapBack();
    tapBack();
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_EQ(added, QStringList("-"));
    expectNothingLeft();
}

TEST_F(AddingDevices, TheFormFollowsThePhonesWifiAndRefusesWhatCantBeSent)
{
    const auto expectTyped = [&] {
        wait(500ms);
        EXPECT_EQ(form().ssidTF().text(), "小明家_2G");
        EXPECT_EQ(form().pwdTF().text(), "secret");
    };
    begin(wifiCamera);
    join("");
    tap("开始");
    fill(form().pwdTF(), "secret");
    EXPECT_TRUE(form().pwdTF().isSecureTextEntry());
    tap(form().pwdTF().rightButton());
    EXPECT_FALSE(form().pwdTF().isSecureTextEntry());
    // The device can't join the phone's own, so the user types the other name of his router.
    fill(form().ssidTF(), "小明家_2G");
    join();
    expectTyped();
    picture("add wifi form");
    tap("添加");
    ASSERT_TRUE(comes("CamConfigingVC"));
    tap("取消");
    ASSERT_TRUE(comes("CamOnlineVC"));
    join("");
    join();
    expectTyped();
    join("邻居");
    EXPECT_TRUE(sees([&] { return form().ssidTF().text() == "邻居"; }));
    EXPECT_EQ(form().pwdTF().text(), "");

    const std::tuple<QString, QString, QString> refused[] = {{"", "x", "请输入当前wifi的ssid"},
                                                             {QString(32, 'n'), "", adding::wifiTooLong},
                                                             {"home", QString(64, 'p'), adding::wifiTooLong}};
    for (const auto& [name, password, toast] : refused) {
        fill(form().ssidTF(), name);
        enterWifi("添加", password);
        EXPECT_TRUE(toasted(toast));
        EXPECT_EQ(pageName(), "CamOnlineVC");
    }

    const auto bottom = [&] { return form().pwdTF().convertTo(screen.window(), QPointF(0, 44)).y(); };
    const double atRest = bottom();
    ui::setKeyboardHeight(253);
    tap(form().pwdTF());
    EXPECT_EQ(bottom(), screen.window().height() - 253);
    screen.key(Qt::Key_Return);
    EXPECT_EQ(bottom(), atRest);
    ui::setKeyboardHeight(-1);
}

TEST_F(AddingDevices, APassPhraseThatIsTypedWhileTheWifiIsGoneStays)
{
    begin(plug);
    join("");
    tap("开始");
    fill(form().pwdTF(), "secret");
    join();
    EXPECT_TRUE(sees([&] { return form().ssidTF().text() == homeWifi; }));
    EXPECT_EQ(form().pwdTF().text(), "secret");
}

TEST_F(AddingDevices, AmongSeveralTheUserChooses)
{
    const auto first = unbox("socket"),
               second = unbox("socket", {{"alias", "阳台插座"}, {"password", "other"}});
    const auto stranger = unbox("readyHub");
    goToWaiting(plug);
    find({first, second, stranger});
    ASSERT_TRUE(comes("WSListVC"));
    picture("add list");
    EXPECT_TRUE(shows("新插座") && shows("阳台插座"));
    EXPECT_FALSE(shows("书房主机"));
    expectSilence();

    tap("返回");
    ASSERT_TRUE(comes("WSConfigVC"));
    EXPECT_TRUE(until([&] { return isSending(); }));
    find({});
    ASSERT_TRUE(comes("WSListVC"));

    KovraConfigSDK::sharedConfigSDK().searchClearGateway();
    find({});
    EXPECT_FALSE(shows("新插座"));
    for (const auto& id : {first, second})
        hear(id);
    screen.tap({160, 190});  // the refresh button
    EXPECT_TRUE(shows("新插座"));

    home.call("refuseRequests", {{"hub", first}, {"request", "hello"}, {"status", 1}});
    tap("新插座");
    ASSERT_TRUE(comes("WSFailureVC"));
    tapBack();
    tap("添加");
    find({first, second});
    ASSERT_TRUE(comes("WSListVC"));
    tap("阳台插座");
    giveHubPassword("other");
    ASSERT_TRUE(comes("WSEditVC"));
    EXPECT_EQ(page<adding::GWEditVC>().nameTF().text(), "阳台插座");
    tap("完成");
    EXPECT_TRUE(owns(second));
    expectNothingLeft();
}

TEST_F(AddingDevices, ARefusedPasswordIsAskedForWhileTheCountDownRests)
{
    const auto id = unbox("socket", {{"password", "other"}});
    goToWaiting(plug);
    wait(5s);
    find({id});
    EXPECT_TRUE(toasted("请输入正确的密码"));
    EXPECT_TRUE(reads("新插座"));
    wait(200s);
    EXPECT_EQ(pageName(), "WSConfigVC");
    EXPECT_EQ(all<ui::ZuvoDialog>().size(), 1);
    screen.tapText("取消");
    EXPECT_TRUE(reads("180秒"));
    wait(500ms);

    find({id});
    giveHubPassword("wrong");
    giveHubPassword("other");
    ASSERT_TRUE(comes("WSEditVC"));
    auto& password = page<adding::GWEditVC>().pwdTF();
    EXPECT_EQ(password.text(), "other");
    EXPECT_TRUE(password.isSecureTextEntry());
    tap(password.rightButton());
    EXPECT_FALSE(password.isSecureTextEntry());
    fill(password, "typed");
    EXPECT_EQ(password.text(), "other");

    tap("返回");
    ASSERT_TRUE(comes("WSConfigVC"));
    EXPECT_TRUE(shows("180秒"));
}

TEST_F(AddingDevices, ANewOneJoinsBesideOneWhosePasswordTheUserDoesntKnow)
{
    const auto hers = unbox("socket", {{"alias", "妈妈的插座"}, {"password", "hers"}});
    goToWaiting(plug);
    for (int refusals = 0; refusals < 2; ++refusals) {
        find({hers});
        EXPECT_TRUE(toasted("请输入正确的密码"));
        expectSilence();
        wait(1s);
        screen.tapText("取消");
        wait(500ms);
    }
    find({hers});  // it isn't asked for a third time, so the new one hears all
    EXPECT_TRUE(until([&] { return isSending(); }));
    EXPECT_TRUE(all<ui::ZuvoDialog>().empty());
    find({unbox("socket")});
    ASSERT_TRUE(comes("WSListVC"));
    EXPECT_TRUE(shows("新插座"));
}

TEST_F(AddingDevices, ARefusedBindingIsSaidAndFails)
{
    const auto id = unbox("socket");
    goToBinding(id);
    for (const auto& [body, toast] : {std::pair(R"({"error": "不行"})", "不行"), {"{}", "未知错误"}}) {
        refuseBinding(body);
        tap("完成");
        EXPECT_TRUE(toasted(toast));
        ASSERT_TRUE(comes("WSFailureVC"));
        tap("重新添加");
        tap("添加");
        find({id});
        ASSERT_TRUE(comes("WSEditVC"));
    }
    EXPECT_EQ(added, QStringList());
}

TEST_F(AddingDevices, ThoseThatAnotherAccountHasArePassedOverAtTheNextTries)
{
    const auto hers = unbox("socket", {{"alias", "妈妈的插座"}});
    const auto bindInVain = [&] {
        refuseBinding(R"({"error": "网关已经存在"})");
        tap("完成");
        ASSERT_TRUE(comes("WSFailureVC"));
        tap("重新添加");
    };
    goToBinding(hers);
    bindInVain();
    wait(1min);  // in which she could have given it away
    tap("添加");
    find({hers});
    ASSERT_TRUE(comes("WSEditVC"));
    bindInVain();
    const auto another = unbox("socket", {{"alias", "妈妈的台灯"}});
    tap("添加");
    find({hers, another});
    ASSERT_TRUE(comes("WSEditVC"));
    wait(40s);
    bindInVain();
    wait(40s);
    tap("添加");
    wait(40s);  // the new one takes its time
    find({hers, another});
    EXPECT_EQ(pageName(), "WSConfigVC");
    find({hers, another, unbox("socket")});
    ASSERT_TRUE(comes("WSEditVC"));
    EXPECT_EQ(page<adding::GWEditVC>().nameTF().text(), "新插座");
}

TEST_F(AddingDevices, ABindingThatALoginElsewhereRefusesSaysSo)
{
    goToBinding(unbox("socket"));
    home.call("endLogin");
    tap("完成");
    EXPECT_TRUE(toasted("账号在别处登录"));
    EXPECT_TRUE(comes("KRLoginVC"));
}

TEST_F(AddingDevices, ASlowBindingIsSentOnceAndMovesNoPageAfterTheUserHasLeft)
{
    const auto id = unbox("socket");
    goToBinding(id);
    home.call("fault", {{"path", "/gw/add_gw"}, {"hold", true}});
    timesAsked("/gw/add_gw");
    tap("完成");
    ui::ZuvoLoadingView::hideInView(*page().view());  // as its time-out would
    wait(500ms);
    tap("完成");
    stack().popToMain();
    tapRight();
    wait(500ms);
    tapRight();
    home.call("fault", {{"path", "/gw/add_gw"}});
    EXPECT_TRUE(owns(id));
    EXPECT_TRUE(sees([&] { return !added.isEmpty(); })) << "the home page may have read it before";
    EXPECT_EQ(timesAsked("/gw/add_gw"), 1);
    EXPECT_EQ(added, QStringList(id));
    EXPECT_EQ(pageName(), "KROneKeyVC");
    expectNothingLeft();
}

TEST_F(AddingDevices, OneThatIsBoundAfterTheUserHasGoneBackEndsTheFlow)
{
    for (const bool isFoundBefore : {true, false}) {
        const auto id = unbox("socket");
        goBackWhileBinding(id);
        if (isFoundBefore) {
            find({id});
            ASSERT_TRUE(comes("WSEditVC"));
        }
        home.call("fault", {{"path", "/gw/add_gw"}});
        ASSERT_TRUE(owns(id));
        find({id});
        EXPECT_TRUE(comes("KROneKeyVC")) << isFoundBefore;
    }
    EXPECT_TRUE(toasted("新插座已重新连接"));
}

TEST_F(AddingDevices, OneWhoseBindingIsntAnsweredAfterTheUserHasGoneBackEndsTheFlow)
{
    const auto id = unbox("socket");
    goToBinding(id);
    home.call("fault", {{"path", "/gw/add_gw"}, {"hold", true}});
    timesAsked("");
    tap("完成");
    ASSERT_TRUE(until([&] { return timesAsked("/gw/add_gw") == 1; }));
    tapBack();
    ASSERT_TRUE(comes("WSConfigVC"));
    KovraConfigSDK::sharedConfigSDK().searchClearGateway();
    wait(11s);
    ASSERT_TRUE(owns(id));
    find({id});
    expectBack("新插座");
}

TEST_F(AddingDevices, OneThatIsFoundAgainBeforeTheListTellsThatItIsBoundIsntBoundTwice)
{
    const auto id = unbox("socket");
    goBackWhileBinding(id);
    home.call("fault", {{"path", "/gw/search_gw"}, {"hold", true}});
    home.call("fault", {{"path", "/gw/add_gw"}});
    ASSERT_TRUE(sees([&] { return !added.isEmpty(); }));
    find({id});
    ASSERT_TRUE(comes("WSEditVC"));
    home.call("fault", {{"path", "/gw/search_gw"}});
    ASSERT_TRUE(owns(id));
    tap("完成");
    EXPECT_TRUE(comes("KROneKeyVC"));
}

TEST_F(AddingDevices, OneThatTheCloudBindsAfterItsTimeOutIsntRefusedAtTheNextTry)
{
    const auto id = unbox("socket");
    goToBinding(id);
    home.call("fault", {{"path", "/gw/add_gw"}, {"hold", true}, {"late", true}});
    tap("完成");
    tapBack();
    ASSERT_TRUE(comes("WSConfigVC"));
    KovraConfigSDK::sharedConfigSDK().searchClearGateway();
    wait(11s);
    ASSERT_TRUE(toasted("网络请求超时"));
    find({id});
    ASSERT_TRUE(comes("WSEditVC"));
    timesAsked("");
    tap("完成");
    ASSERT_TRUE(until([&] { return timesAsked("/gw/add_gw") == 1; }));
    home.call("fault", {{"path", "/gw/add_gw"}});
    EXPECT_TRUE(comes("KROneKeyVC"));
    EXPECT_TRUE(owns(id));
}

// Who begins anew while it is still being bound may mean the same device; who does so later means another.
TEST_F(AddingDevices, OneThatIsBoundAfterItsFlowWasLeftEndsOnlyTheFlowOfThatTime)
{
    for (const bool isBoundBefore : {false, true}) {
        const auto id = unbox("socket");
        goBackWhileBinding(id);
        const auto bind = [&] {
            home.call("fault", {{"path", "/gw/add_gw"}});
            ASSERT_TRUE(owns(id));
        };
        if (isBoundBefore)
            bind();
        stack().popToMain();
        begin(plug);
        if (!isBoundBefore)
            bind();
        timesAsked("");
        tap("开始");
        settle();
        enterWifi("添加", "wrong");
        wait(175s);
        find({id});
        wait(5s);
        if (!isBoundBefore)
            expectBack("新插座");
    }
    EXPECT_TRUE(comes("WSFailureVC"));
}

TEST_F(AddingDevices, ABindingThatOutlastsItsOverlayIsSaidAndStillCounts)
{
    const auto id = unbox("socket");
    goToBinding(id);
    timesAsked("");
    home.call("fault", {{"path", "/gw/add_gw"}, {"hold", true}});
    tap("完成");
    ASSERT_TRUE(until([&] { return timesAsked("/gw/add_gw") == 1; }));
    keepWaiting(58s);
    EXPECT_TRUE(shows("加载中") && toasts().isEmpty());
    keepWaiting(4s);
    EXPECT_EQ(toasts(), QStringList("连接网关超时"));
    EXPECT_TRUE(!shows("加载中") && added.isEmpty());
    home.call("fault", {{"path", "/gw/add_gw"}});
    EXPECT_TRUE(owns(id));
    EXPECT_EQ(added.count(id), 1);
}

TEST_F(AddingDevices, ASenderThatCantStartIsSaidAndADeviceWithoutAnAccessIdFails)
{
    platform::changeSetting("deviceKeys.wificast", "");
    goToWaiting(plug);
    EXPECT_TRUE(toasted("发送wifi信息失败"));
    EXPECT_FALSE(isSending());
    timesAsked("");
    find({unbox("wiredCamera", {{"code", ""}})});
    ASSERT_TRUE(comes("WSFailureVC")) << "the step has waited all the same";
    EXPECT_EQ(timesAsked("/gw/add_gw"), 0);
    stack().popToMain();
    expectNothingLeft();
}

TEST_F(AddingDevices, AFailureThatComesAfterItsOverlayHasGivenUpMovesNoPage)
{
    const auto id = unbox("wiredCamera");
    goToWaiting(plug);
    auto other = occupy(id);
    find({id});
    waitWithHub(id, 40s);
    EXPECT_TRUE(toasted("连接网关超时"));
    home.call("refuseRequests", {{"hub", id}, {"request", "hello"}, {"status", 1}});
    other.reset();
    EXPECT_TRUE(reads("179秒")) << "the count-down begins anew";
    EXPECT_EQ(pageName(), "WSConfigVC");
}

TEST_F(AddingDevices, OneThatAnswersAfterTheUserHasLeftStillGetsTheTimeZone)
{
    const auto id = unbox("wiredCamera");
    goToWaiting(plug);
    auto other = occupy(id);
    find({id});
    stack().popToMain();
    EXPECT_EQ(box(id)["timeZone"], 0);
    other.reset();
    EXPECT_TRUE(until([&] { return box(id)["timeZone"].toInt() == model::KRTimeZone::currentTimeZone(); }));
    expectNothingLeft();
    EXPECT_EQ(pageName(), "KRMainVC");
}

TEST_F(AddingDevices, ADeletedRobotLeavesTheAccountAndCanBeAddedAgain)
{
    const auto id = unbox("robot");
    for (int round = 0; round < 2; ++round) {
        goToWaiting(robot);
        find({id});
        ASSERT_TRUE(comes("SWEditVC"));
        tap("完成");
        ASSERT_TRUE(owns(id));
        tapBack();
        ASSERT_TRUE(hasTile(robot.alias));
        openDevice(robot.alias);
        tapRight();
        refuseUnbinding();
        tap("删除设备");
        tap("确定");
        EXPECT_TRUE(toasted("删除失败"));
        tap("删除设备");
        tap("确定");
        ASSERT_TRUE(comes("KRMainVC"));
        EXPECT_TRUE(sees([&] { return !home::KRDataCache::sharedInstance().zuvoWithGwId(id); }));
        EXPECT_TRUE(sees([&] { return !shows(robot.alias); }));
    }
}

TEST_F(AddingDevices, OneThatHasGoneSinceTheHomePageWasReadCounts)
{
    const auto id = unboxOwn(plug.box);
    goUnnoticed(id);
    tapKind(plug.rows.first());
    tap("开始");
    settle();  // typing takes longer than the cloud
    enterWifi("添加");
    find({id});
    expectBack("书房设备");
}

TEST_F(AddingDevices, OneThatHasGoneCountsAlsoWhileTheCloudIsAway)
{
    const auto id = unboxOwn(plug.box);
    goUnnoticed(id);
    for (const auto* path : {"/gw/search_gw", "/device/get_status"})
        home.call("fault", {{"path", path}, {"status", 500}, {"body", "{}"}});
    tapKind(plug.rows.first());
    tap("开始");
    settle();
    enterWifi("添加");
    find({id});
    expectBack("书房设备");
}

TEST_F(AddingDevices, NoneIsTakenForNewWhileTheUsersHubsAreUnknown)
{
    openList();
    home::KRDataCache::sharedInstance().clear();
    home.call("fault", {{"path", "/gw/search_gw"}, {"status", 500}, {"body", "{}"}});
    for (const auto& row : wifiCamera.rows)
        tapKind(row);
    tap("开始");
    enterWifi("添加");
    ASSERT_TRUE(comes("CamConfigingVC"));
    const QString own = "A0B1C2D30003";
    hear(own);
    find({});
    home.call("fault", {{"path", "/gw/search_gw"}});
    find({});
    ASSERT_TRUE(owns(own));
    find({unbox("camera")});
    EXPECT_TRUE(comes("CamEditVC"));
}

TEST_F(AddingDevices, OthersOfTheAccountDontEndTheFlow)
{
    const auto otherKind = unboxOwn(cleaner.box);
    begin(wifiCamera);
    tap("开始");
    fill(form().pwdTF(), wifiPassword);
    KovraConfigSDK::sharedConfigSDK().searchClearGateway();  // as when the phone has just joined
    tap("添加");
    ASSERT_TRUE(comes("CamConfigingVC"));
    home.call("switchOn", {{"hub", otherKind}});
    find({otherKind});
    for (const auto* camera : {"A0B1C2D30003", "A0B1C2D30004"})
        hear(camera);
    wait(20s);
    EXPECT_EQ(pageName(), "CamConfigingVC");
    find({unbox("camera")});
    EXPECT_TRUE(comes("CamEditVC"));
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(AddingDevices, OneThatIsBackAfterTheFailureEndsTheNextAttempt)
{
    const auto id = unboxOwn(plug.box, "书房插座"), other = unboxOwn(plug.box, "客厅插座");
    begin(plug);
    tap("开始");
    home.call("fault", {{"path", "/gw/search_gw"}, {"status", 500}, {"body", "{}"}});
    enterWifi("添加", "wrong");
    ASSERT_TRUE(comes("WSConfigVC"));
    wait(180s);
    ASSERT_TRUE(comes("WSFailureVC"));
    home.call("fault", {{"path", "/gw/search_gw"}});
    home.call("switchOn", {{"hub", id}});
    hear(id);
    tap("重新添加");
    tap("添加");
    find({id});
    expectBack("书房插座");
    settle();

    tellWifi(plug);
    find({id, other});
    expectBack("客厅插座");
}

TEST_F(AddingDevices, EachOfTwoThatWereToldTheWifiTogetherEndsItsOwnFlow)
{
    const auto first = unboxOwn(plug.box, "书房插座"), second = unboxOwn(robot.box, "客厅扫地机");
    tellWifi(plug);
    find({first});
    expectBack("书房插座");
    hear(second);
    settle();
    tellWifi(robot);
    wait(175s);  // in which a new one could join
    find({second});
    wait(5s);
    expectBack("客厅扫地机");
}

TEST_F(AddingDevices, OneThatComesBackAfterItsFlowWasLeftEndsTheNextWithinHalfAnHour)
{
    for (const auto minutes : {25, 35}) {
        const auto id = unboxOwn(plug.box, "书房插座");
        goToWaiting(plug, "wrong");
        settle();
        stack().popToMain();
        home.call("switchOn", {{"hub", id}});
        wait(std::chrono::minutes(minutes));
        hear(id);
        goToWaiting(plug, "wrong");
        wait(175s);
        find({id});
        wait(5s);
        if (minutes < 30)
            expectBack("书房插座");
    }
    EXPECT_TRUE(comes("WSFailureVC"));
}

TEST_F(AddingDevices, OneWhoseBindingWasTakenWithoutAnAnswerEndsTheNextAttemptOnce)
{
    const auto id = bindSocketWithoutAnswer();
    timesAsked("");
    tap("重新添加");
    settle();
    tap("添加");
    find({id});
    expectBack("新插座");
    EXPECT_TRUE(hasTile("新插座"));
    tellWifi(plug);
    find({id});
    wait(180s);
    EXPECT_TRUE(comes("WSFailureVC"));
}

TEST_F(AddingDevices, OneWhoseBindingWasTakenWithoutAnAnswerEndsNoFlowOfAnotherKindOnceItIsKnown)
{
    const auto id = bindSocketWithoutAnswer();
    stack().popToMain();
    ASSERT_TRUE(hasTile("新插座"));
    goToWaiting(robot);
    wait(175s);
    find({id});
    wait(5s);
    EXPECT_TRUE(comes("SWFailureVC"));
}

TEST_F(AddingDevices, ANewOneIsTakenBesideThoseThatAnEarlierFlowHasNoted)
{
    const auto unanswered = bindSocketWithoutAnswer();
    stack().popToMain();
    ASSERT_TRUE(hasTile("新插座"));
    const auto old = unboxOwn(plug.box, "书房插座");
    goToWaiting(plug, "wrong");
    settle();
    stack().popToMain();
    home.call("switchOn", {{"hub", old}});
    hear(old);
    home::KRCommonHandle::sharedClient().closeGatewayTimer();  // no search ends in the last second
    goToWaiting(plug);
    wait(179s);
    const auto id = unbox(plug.box);
    ASSERT_TRUE(until([&] { return box(id)["joined"].toBool(); }));
    for (const auto& one : {old, unanswered, id})
        hear(one);
    wait(1s);
    ASSERT_TRUE(comes("WSFailureVC")) << "too late for this attempt";
    tap("重新添加");
    settle();
    tap("添加");
    find({old, unanswered, id});
    EXPECT_TRUE(comes("WSEditVC"));
}

TEST_F(AddingDevices, AWrongPassPhraseFailsAlsoBesideAnOldSocket)
{
    const auto old = unboxOwn(plug.box, "书房插座");
    home.call("switchOn", {{"hub", old}});
    hear(old);
    unbox("socket");
    begin(plug);
    tap("开始");
    settle();
    enterWifi("添加", "wrong");
    for (int attempt = 0; attempt < 2; ++attempt) {
        ASSERT_TRUE(comes("WSConfigVC"));
        find({old});
        wait(180s);
        ASSERT_TRUE(comes("WSFailureVC"));
        hear(old);  // it was silent while the clock jumped, and would count as one that has come back
        tap("重新添加");
        tap("添加");
    }
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(AddingDevices, AFlowThatIsTakenFromTheStackEndsWithAllItDid)
{
    const auto id = unbox("airCleaner");
    goToWaiting(cleaner);
    ASSERT_TRUE(until([&] { return box(id)["joined"].toBool(); }));
    home.call("refuseRequests", {{"hub", id}, {"request", "hello"}, {"silent", true}});
    find({id});
    ASSERT_TRUE(sees([&] { return isConnected(id); }));
    stack().popToMain();
    wait(16s);
    EXPECT_EQ(pageName(), "KRMainVC");
    expectNothingLeft();
}

TEST_F(AddingDevices, ACameraOfTheAccountThatComesBackOnACableEndsTheFlow)
{
    const auto id = unboxOwn("camera");
    beginWired();
    settle();
    home.call("switchOn", {{"hub", id}});
    hear(id);
    tap("开始");
    ASSERT_TRUE(comes("KRCamLanConfigingVC"));
    find({id});
    expectBack("书房设备");
}

TEST_F(AddingDevices, ACameraOnACableEndsOnItsSuccessPage)
{
    beginWired();
    picture("add wired prepare");
    tap("开始");
    ASSERT_TRUE(comes("KRCamLanConfigingVC"));
    EXPECT_FALSE(isSending());
    wait(180s);
    ASSERT_TRUE(comes("KRCamLanFailureVC"));
    tap(platform::settingText("service.telephone") + "。");
    EXPECT_TRUE(reads("您的设备不能打电话"));
    tap("好的,知道了");
    tap("重新添加");
    ASSERT_TRUE(comes("KRCamLanPrepareVC"));

    const auto id = unbox("wiredCamera");
    hear(id);
    tap("开始");
    // Only up to the next pass of the search: more time in one go would run out before the camera answers.
    for (int second = 0; second < 20 && all<ui::ZuvoLoadingView>().isEmpty(); ++second)
        wait(1s);
    ASSERT_TRUE(comes("KRCamLanEditVC"));
    tap("完成");
    ASSERT_TRUE(comes("KRCamConfigSuccessVC"));
    picture("add wired success");
    EXPECT_EQ(added, QStringList(id));
    tapBack();
    ASSERT_TRUE(comes("KROneKeyVC"));
    EXPECT_EQ(added, QStringList({id, "-"}));
    tapBack();
    EXPECT_TRUE(hasTile("有线摄像头"));
    expectNothingLeft();

    for (const auto* guide : {"camera_show", "camera_mirror_show"})
        model::ZDUserDefault::sharedDefault().guidStr.set(true, guide);
    auto& main = openDevice<camera::CMEventListVC>("有线摄像头");
    ASSERT_TRUE(sees([&] { return main.online(); }));
    tap(*pageView<camera::CMEventListView>().liveBtn);
    EXPECT_TRUE(sees([] { return pageName() == "CMLiveVC" && page<camera::CMLiveVC>().isLive(); }));
    screen.window().showOnlyRootPage();
    stack().popToMain(false);
    EXPECT_TRUE(sees([] { return camera::threadsApart() == 0; }));
}

}  // namespace
