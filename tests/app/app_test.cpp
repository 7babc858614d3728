#include "account/loginpage.h"
#include "account/mysetting.h"
#include "app/krhomevc.h"
#include "app/krmainvc.h"
#include "app/krminevc.h"
#include "app/pushhandler.h"
#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "cloud/data/sdkcache.h"
#include "home/commonhandle.h"
#include "home/notices.h"
#include "home/session.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "screens/zuvoreachability.h"
#include "support/answers.h"
#include "support/application.h"
#include "support/fulldisk.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

using app::KRMainVC;

namespace {

constexpr auto phone = "13800000000", password = "home2014";
const QStringList hubs{"5d1f0a6c7b2e4f01", "5d1f0a6c7b2e4f02", "5d1f0a6c7b2e4f03", "5d1f0a6c7b2e4f04"};

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

// The tabs and the session.
class Application : public ApplicationTest {
protected:
    static app::KRHomeVC& homePage() { return KRMainVC::sharedInstance().home(); }
    static ui::GridView& modes() { return homePage().modes(); }
    static bool isCurrent(int mode)
    {
        modes().layoutIfNeeded();
        return std::dynamic_pointer_cast<app::ModeTile>(modes().cellForItem(mode))->isMarkedCurrent();
    }
    QStringList tiles()
    {
        QStringList names;
        auto& grid = homePage().grid();
        grid.layoutIfNeeded();
        for (int i = 0; i < grid.numberOfItems(); ++i) {
            const auto tile = std::dynamic_pointer_cast<app::DeviceTile>(grid.cellForItem(i));
            names += tile ? tile->caption().text() : QString();
        }
        return names;
    }
    void goOffLine(bool off)
    {
        home.setGate("https", simulator::Faults{.refuse = off});
        setReachability(off ? platform::Reachability::None : platform::Reachability::WiFi);
    }
};

}  // namespace

TEST_F(Application, LeadsThroughTheLoginPageToTheHomePage)
{
    start();
    ASSERT_EQ(pageName(), "KRLoginVC");
    auto& login = dynamic_cast<account::KRLoginVC&>(*stack().topViewController());
    screen.tap(login.field(account::Input::Phone));
    screen.type(phone);
    screen.key(Qt::Key_Return);
    screen.type(password);
    screen.tap(login.submitButton());
    ASSERT_TRUE(until([&] { return pageName() == "KRMainVC"; }));
    EXPECT_EQ(stack().viewControllers().size(), 1u);
    screen.wait(500ms);
    ASSERT_TRUE(until([&] { return !tiles().isEmpty() && modes().numberOfItems() > 0; }));
    screen.wait(500ms);
    EXPECT_EQ(tiles().size(), home.deviceCount());
    EXPECT_EQ(tiles().first(), "客厅开关");
    EXPECT_EQ(modes().numberOfItems(), 6);
    EXPECT_EQ(cloud::ZuvoDataSDK::sharedDataSDK().alreadySubscribeTopics(), hubs);
    EXPECT_EQ(platform::phone().push->alias(), phone);
    screen.save("home");

    screen.tap(*KRMainVC::sharedInstance().tabBar().items()[2]);
    EXPECT_FALSE(home::KRCommonHandle::sharedClient().rootView()) << "hubs are offered on the home page only";
    ASSERT_TRUE(until([&] { return shows("智慧联动"); }));
    screen.wait(500ms);
    screen.save("mine");
}

TEST_F(Application, SkipsTheLoginPageWhileTheLoginIsValid)
{
    logIn();
    start();
    EXPECT_EQ(pageName(), "KRMainVC");

    store().expiredTime.set(QString::number(QDateTime::currentSecsSinceEpoch() - 5));
    store().setUserInfo(phone, "");
    start();
    EXPECT_EQ(pageName(), "KRLoginVC");
}

TEST_F(Application, GreetsANewUserOnceTheCloudIsBack)
{
    logIn("13700000000");
    home.call("fault", {{"path", "/gw/search_gw"}, {"status", 502}});
    start();
    settle();
    EXPECT_TRUE(shows("加载失败，点击重试"));
    tap("我的");
    home.call("fault", {{"path", "/gw/search_gw"}});
    wait(10s);
    settle();
    EXPECT_EQ(pageName(), "KRMainVC");
    tap("首页");
    EXPECT_TRUE(sees([] { return pageName() == "KRGuideHelloVC"; }));
    stack().popToMain();
    wait(1s);
    tap("我的");
    tap("首页");
    for (int second = 0; second < 61; ++second) {
        wait(1s);
        settle();
    }
    EXPECT_EQ(pageName(), "KRMainVC") << "only once";

    home.call("fault", {{"path", "/gw/search_gw"}, {"hold", true}});
    platform::notify(home::hubAdded);
    wait(1s);
    EXPECT_TRUE(shows("暂无数据")) << "nothing flickers while it is read again";
}

TEST_F(Application, BeginsAnewForWhoeverLogsIn)
{
    store().modeCalledForUser.set("4", phone);
    logIn();
    store().setUserInfo("13900000000", password);  // who hasn't called a mode yet
    start();
    ASSERT_TRUE(until([&] { return modes().numberOfItems() > 0; }));
    EXPECT_FALSE(isCurrent(3));
    home::endSession();

    // The notification that the application was opened with was for whoever was logged in before.
    store().setUserInfo(phone, password);
    const QVariantMap camera{{"epinfos", "hub/camera/10090003"}};
    start({{app::PushHandler::launchOption, camera}});
    ASSERT_TRUE(until([&] { return pageName() == "KRMainVC" && !tiles().isEmpty(); }));
    ASSERT_TRUE(until([&] { return modes().numberOfItems() > 0; }));
    EXPECT_TRUE(isCurrent(3));
    EXPECT_EQ(stack().viewControllers().size(), 1u);
}

TEST_F(Application, ForgetsTheUserAtTheEndOfTheSession)
{
    startAtHome();
    const auto late = std::make_shared<ui::Controller>();
    stack().push(late, false);
    screen.wait(100ms);
    ui::KRWindow::sharedWindow()->add<ui::Label>(QRectF(0, 100, 320, 40), "找到新主机");
    late->present(std::make_shared<ui::Controller>(), false);
    home::endSession();
    screen.wait(500ms);
    EXPECT_EQ(pageName(), "KRLoginVC");
    EXPECT_FALSE(shows("找到新主机"));
    EXPECT_EQ(store().userName(), phone);
    EXPECT_TRUE(store().userPassword().isEmpty() && store().userToken().isEmpty());
    EXPECT_TRUE(platform::phone().push->alias().isEmpty());
    EXPECT_TRUE(cloud::ZuvoDataSDK::sharedDataSDK().alreadySubscribeTopics().isEmpty());
    EXPECT_TRUE(home::KRDataCache::sharedInstance().endpoint_all().isEmpty());
    EXPECT_TRUE(tiles().isEmpty());
    stack().push(late, false);
    EXPECT_EQ(pageName(), "KRLoginVC") << "what answers late opens nothing";

    home.setGate("https", simulator::Faults{.refuse = true});
    const auto& sdk = cloud::ZuvoUserSDK::sharedUserSDK();
    EXPECT_FALSE(answerTo([&](auto done) {
                     sdk.search_gw("", [done](const auto&, const auto& answer) { done(answer); });
                 }).ok)
        << "no earlier reply is left";
}

TEST_F(Application, ReturnsToTheLoginPageAfterALoginElsewhere)
{
    startAtHome();
    home.call("endLogin");
    platform::notify(home::deviceAdded);
    screen.wait(500ms);
    ASSERT_TRUE(until([&] { return pageName() == "KRLoginVC"; }));
    screen.wait(300ms);
    EXPECT_EQ(toasts(), QStringList{"账号在别处登录\n本机不再收到报警"});
    screen.save("login elsewhere");
    platform::notify(cloud::tokenInvalid);  // another late answer
    screen.wait(100ms);
    EXPECT_EQ(stack().viewControllers().size(), 1u);
}

TEST_F(Application, LogsInAgainWhenTheLoginHasRunOut)
{
    startAtHome();
    const auto token = store().userToken();
    home.call("endLogin", {{"expired", true}});
    store().expiredTime.set(QString::number(QDateTime::currentSecsSinceEpoch()));
    platform::notify(home::deviceAdded);
    EXPECT_TRUE(until([&] {
        screen.wait(100ms);
        return !store().userToken().isEmpty() && store().userToken() != token && pageName() == "KRMainVC" &&
               tiles().size() == home.deviceCount();
    }));
    EXPECT_FALSE(shows("账号在别处登录"));
}

TEST_F(Application, KeepsThePageWhereTheLoginRunsOut)
{
    startAtHome();
    const auto token = store().userToken();
    store().guidStr.set(true, "linkage_show");
    openPage("SLLinkageListVC", true);
    tapRight();
    fill("自定义名称", "夜里开灯");
    home.call("endLogin", {{"expired", true}});
    store().expiredTime.set(QString::number(QDateTime::currentSecsSinceEpoch()));
    const std::pair<int, const char*> replies[] = {{502, "<html>"}, {200, R"({"user_token": "dead"})"}};
    for (const auto& [status, body] : replies) {
        home.call("fault", {{"path", "/user/login"}, {"status", status}, {"body", body}});
        timesAsked("");
        platform::notify(home::deviceAdded);
        EXPECT_TRUE(sees([&] { return timesAsked("/user/login") > 0; })) << body;
        settle();
    }
    home.call("fault", {{"path", "/user/login"}});
    platform::notify(home::deviceAdded);
    EXPECT_TRUE(sees([&] { return !QStringList({"", "dead", token}).contains(store().userToken()); }));
    EXPECT_TRUE(shows("夜里开灯"));

    settle();
    home.call("endLogin");
    platform::notify(home::deviceAdded);
    EXPECT_TRUE(toasted("账号在别处登录"));
}

TEST_F(Application, SaysOnceThatSettingsCannotBeSaved)
{
    startAtHome();
    const testing_support::FullDisk full(0);
    for (const bool isFirst : {true, false}) {
        store().guidStr.set(true, isFirst ? "one" : "another");
        wait(500ms);
        EXPECT_EQ(shows("设置保存失败"), isFirst);
        if (isFirst)
            tap("好的,知道了");
    }
    home::endSession();
    platform::preferences().reload();
    EXPECT_EQ(store().userPassword(), "") << "the next start would log in with it";
}

// The login runs out, and before the next one there is no way to the cloud.
class LoginRunOut : public Application {
protected:
    LoginRunOut()
    {
        startAtHome();
        token = store().userToken();
        home.call("endLogin", {{"expired", true}});
        store().expiredTime.set(QString::number(QDateTime::currentSecsSinceEpoch()));
    }
    void fail(const QJsonObject& how)
    {
        home.call("fault", platform::joined({{"path", "/user/login"}}, how));
        timesAsked("");
        platform::notify(home::deviceAdded);
        ASSERT_TRUE(sees([] { return pageName() == "KRLoginVC"; }));
        ASSERT_TRUE(until([this] { return timesAsked("/user/login") > 0; }));
    }
    void typeAndEnter(const QString& number)
    {
        fill("手机号", number);
        fill("密码", password);
        screen.tap(page<account::KRLoginVC>().submitButton());
        ASSERT_TRUE(sees([] { return pageName() != "KRLoginVC"; }));
        EXPECT_EQ(store().userName(), number);
    }
    void enterBeforeTheQuietLogin()
    {
        typeAndEnter(phone);
        openPage(std::make_shared<ui::Controller>());
        token = store().userToken();
        home.call("fault", {{"path", "/user/login"}});  // now the cloud carries it out
        settle();
        const QJsonObject information{{"path", "/user/user_query_expansion"}};
        home.call("fault", platform::joined(information, {{"hold", true}, {"times", 1}}));
        for (int refusal = 0; refusal < 2; ++refusal) {  // the first one comes late
            cloud::ZuvoUserSDK::sharedUserSDK().get_userInfo(token, [](const cloud::Answer& answer) {
                cloud::ZuvoError::httpFailureWithInfo(answer.json);
            });
        }
        EXPECT_TRUE(sees([this] { return store().userToken() != token; }));
        EXPECT_TRUE(shows("操作失败")) << "but not that somebody else has logged in";
        home.call("fault", information);
        settle();
        EXPECT_EQ(stack().viewControllers().size(), 2u) << "he goes on";
        stack().popToMain(false);
        EXPECT_TRUE(isIn());
        EXPECT_EQ(store().userPassword(), password);
    }
    bool isIn()
    {
        return sees([&] {
            return store().isLoggedIn() && store().userToken() != token && pageName() == "KRMainVC" &&
                   tiles().size() == home.deviceCount();
        });
    }
    QString token;
};

TEST_F(LoginRunOut, IsRenewedOnceTheCloudIsBack)
{
    fail({{"status", 502}, {"body", "<html>"}});
    settle();
    EXPECT_EQ(toasts().size(), 1);
    picture("login run out");
    EXPECT_EQ(platform::phone().push->alias(), phone) << "his alarms have to ring";
    int asked = 0;
    for (int second = 0; second < 70; ++second) {
        wait(1s);
        settle();
        asked += timesAsked("/user/login");
    }
    EXPECT_EQ(asked, 3) << "after 5, 10 and 20 seconds more; 40 aren't over";
    EXPECT_EQ(toasts(), QStringList()) << "said once";

    // Back from a sleep, and with an address that leads nowhere yet, it begins at five seconds again.
    for (const bool wakes : {true, false}) {
        if (wakes) {
            platform::notify(platform::phonenotice::didEnterBackground);
            platform::notify(platform::phonenotice::willEnterForeground);
        } else {
            setReachability(platform::Reachability::None);
            setReachability(platform::Reachability::WiFi);
        }
        wait(500ms);
        settle();
        EXPECT_EQ(timesAsked("/user/login"), 1);
    }
    home.call("fault", {{"path", "/user/login"}});
    wait(5s);
    EXPECT_TRUE(isIn());
}

TEST_F(LoginRunOut, IsRenewedWhenNobodyTypesAnyMore)
{
    fail({{"status", 502}, {"body", "<html>"}});
    settle();
    tap(page<account::KRLoginVC>().field(account::Input::Password));
    home.call("fault", {{"path", "/user/login"}});
    for (const char letter : {'h', 'o'}) {
        wait(50s);
        screen.type(QChar(letter));
    }
    EXPECT_EQ(timesAsked("/user/login"), 0);
    wait(1min);
    EXPECT_TRUE(isIn());
}

TEST_F(LoginRunOut, IsRenewedThoughAFieldIsTouchedBeforeTheAnswer)
{
    fail({{"hold", true}, {"times", 1}});
    tap(page<account::KRLoginVC>().field(account::Input::Password));
    home.call("fault", {{"path", "/user/login"}});
    EXPECT_TRUE(isIn());
}

TEST_F(LoginRunOut, IsNotRefusedToTheNextOne)
{
    fail({{"status", 502}, {"body", "<html>"}});
    const QJsonObject information{{"path", "/user/user_query_expansion"}};
    home.call("fault", platform::joined(information, {{"hold", true}}));
    cloud::ZuvoUserSDK::sharedUserSDK().get_userInfo(
        token, [](const cloud::Answer& answer) { cloud::ZuvoError::httpFailureWithInfo(answer.json); });
    home.call("fault", {{"path", "/user/login"}});
    typeAndEnter(phone);
    home.call("fault", information);
    settle();
    wait(1s);
    EXPECT_TRUE(isIn());
}

TEST_F(LoginRunOut, LoadsTheHomeAgainThoughItWasSlidingIntoView)
{
    openPage(std::make_shared<ui::Controller>());
    stack().pop();
    platform::notify(cloud::tokenInvalid);
    settle();
    wait(1s);
    settle();
    EXPECT_EQ(tiles().size(), home.deviceCount());
}

TEST_F(LoginRunOut, IsNotRenewedForWhoLogsOutMeanwhile)
{
    openPage("MYSettingVC");
    home.call("fault", {{"path", "/user/login"}, {"hold", true}});
    timesAsked("");
    platform::notify(home::deviceAdded);
    ASSERT_TRUE(sees([this] { return timesAsked("/user/login") == 1; }));
    tap("退出登录");
    tap("确定");
    home.call("fault", {{"path", "/user/login"}});
    settle();
    EXPECT_EQ(store().userToken(), "");
}

TEST_F(LoginRunOut, LeavesThePageToWhoeverUsesIt)
{
    fail({{"hold", true}});
    tap(page<account::KRLoginVC>().retrieveButton());
    EXPECT_EQ(pageName(), "KRRetrievePwdVC");
    tapBack();
    fill("手机号", "13700000000");
    home.call("fault", {{"path", "/user/login"}});
    settle();
    wait(1min);
    settle();
    EXPECT_EQ(pageName(), "KRLoginVC") << "that would be another one's home";
    typeAndEnter("13700000000");
}

TEST_F(LoginRunOut, DoesNotEndTheUsersOwnLogin)
{
    fail({{"late", true}, {"times", 1}});
    enterBeforeTheQuietLogin();
}

TEST_F(LoginRunOut, DoesNotEndTheUsersOwnLoginAfterATimeOut)
{
    fail({{"late", true}, {"times", 1}});
    wait(10s);
    enterBeforeTheQuietLogin();
}

TEST_F(LoginRunOut, IsBlamedForTheUsersOwnOverlappingLoginOnly)
{
    fail({{"late", true}, {"times", 1}});
    wait(10s);
    const QString another = "13700000000";
    typeAndEnter(another);
    settle();
    home.call("endLogin", {{"phone", another}});
    platform::notify(home::hubAdded);
    EXPECT_TRUE(toasted("账号在别处登录"));

    typeAndEnter(phone);
    settle();
    token = store().userToken();
    home.call("fault", {{"path", "/user/login"}});  // now the cloud carries it out
    platform::notify(home::deviceAdded);
    EXPECT_TRUE(isIn());
    EXPECT_EQ(toasts().filter("别处"), QStringList());
}

TEST_F(LoginRunOut, SaysWhyAnOverlappingLoginIsNotRenewedYet)
{
    fail({{"late", true}, {"times", 1}});
    wait(10s);
    typeAndEnter(phone);
    settle();
    wait(1s);
    settle();
    token = store().userToken();
    home.call("fault", {{"path", "/user/login"}});
    toasts();
    home.call("fault", {{"path", "/user/login"}, {"status", 502}, {"body", "<html>"}});
    platform::notify(home::deviceAdded);
    ASSERT_TRUE(sees([] { return pageName() == "KRLoginVC"; }));
    EXPECT_TRUE(toasted("操作失败"));
    home.call("fault", {{"path", "/user/login"}});
    EXPECT_TRUE(isIn());
}

TEST_F(Application, IsNotRenewedWhenAnotherPhoneHasLoggedIn)
{
    startAtHome();
    home.call("endLogin");
    platform::notify(home::deviceAdded);
    EXPECT_TRUE(toasted("账号在别处登录"));
    timesAsked("");
    setReachability(platform::Reachability::None);
    setReachability(platform::Reachability::WiFi);
    wait(1min);
    settle();
    EXPECT_EQ(timesAsked("/user/login"), 0);
}

TEST_F(Application, JoinsTheReloadsThatBelongTogether)
{
    startAtHome();
    home.call("requests");
    platform::notify(home::hubAdded);
    screen.wait(300ms);
    platform::notify(home::deviceAdded);
    platform::notify(home::hubAdded);
    screen.wait(300ms);
    int asked = 0;
    ASSERT_TRUE(until([&] { return (asked += timesAsked("search_gw")) > 0; }));
    for (int turn = 0; turn < 3; ++turn) {  // a further load would have come before these answers
        screen.wait(500ms);
        const auto& sdk = cloud::ZuvoUserSDK::sharedUserSDK();
        answerTo([&](auto done) { sdk.get_userInfo(store().userToken(), done); });
    }
    asked += timesAsked("search_gw");
    EXPECT_EQ(asked, 1);
}

TEST_F(Application, GoesOnWhenTheNetworkIsBack)
{
    logIn();
    screens::ZuvoReachability::shareReachability();  // watches from its first use
    goOffLine(true);
    screen.wait(100ms);
    EXPECT_TRUE(shows("没有网络连接哦"));
    start();
    ASSERT_TRUE(until([&] { return shows("暂无网络"); }));
    screen.wait(500ms);
    screen.save("home off line");
    tap("我的");
    goOffLine(false);
    screen.wait(600ms);
    EXPECT_TRUE(until([&] { return tiles().size() == home.deviceCount(); })) << "other pages need them, too";
    tap("首页");
    EXPECT_TRUE(until([&] { return modes().numberOfItems() == 6; }));
    EXPECT_FALSE(shows("暂无网络"));
    tap("我的");
    EXPECT_TRUE(reads("智慧联动")) << "the linkages couldn't be read at the start";
}

TEST_F(Application, GoesLiveForATappedPushWhateverIsOpen)
{
    startAtHome();
    const auto camera = device("门口摄像头");
    const QVariantMap push{{"epinfos", camera->appId + '/' + camera->epId() + '/' + camera->epType}};
    const auto tapPush = [&] {
        platform::notify(platform::phonenotice::willResignActive);
        platform::notify(platform::phonenotice::remoteNotification, {}, push);
        platform::notify(platform::phonenotice::didBecomeActive);
    };
    const auto goesLive = [&] {
        return sees([] { return pageName() == "CMLiveVC"; }) && stack().viewControllers().size() == 5;
    };
    store().guidStr.set(true, "linkage_show");
    openPage("SLLinkageListVC", true);
    tapRight();
    fill("自定义名称", "夜里开灯");
    page().present(std::make_shared<ui::Controller>(), false);
    store().guidStr.set(false, "camera_show");
    tapPush();
    ASSERT_TRUE(goesLive()) << "from under a modal page";
    EXPECT_FALSE(shows("点击中间的按钮观看实时画面"));
    wait(500ms);
    int wakings = 0;
    const auto woken = platform::observe(
        ui::pageWillAppear, [&](const platform::Notice&) { ++wakings; }, stack().viewControllers()[2].get());
    tapPush();
    ASSERT_EQ(pageName(), "CMEventListVC");
    ASSERT_TRUE(goesLive()) << "from the same camera's live view";
    EXPECT_EQ(wakings, 0) << "what is below stays covered";
    stack().pop(false);
    stack().pop(false);
    EXPECT_TRUE(shows("夜里开灯")) << "he goes on where he was";

    home::endSession();
    wait(500ms);
    tapPush();
    fill("密码", password);
    screen.tap(page<account::KRLoginVC>().submitButton());
    ASSERT_TRUE(sees([&] { return !tiles().isEmpty(); }));
    EXPECT_EQ(pageName(), "KRMainVC") << "anybody may have logged in since that tap";
}

TEST_F(Application, LooksAgainAfterAWhileWhoIsOffLine)
{
    startAtHome();
    home.call("setOnline", {{"accessId", hubs[0]}, {"online", false}});
    platform::notify(platform::phonenotice::willEnterForeground);  // after a sleep, which ends all knowledge
    wait(1ms);
    const auto isOffline = [] {
        homePage().grid().layoutIfNeeded();
        const auto tile = std::dynamic_pointer_cast<app::DeviceTile>(homePage().grid().cellForItem(0));
        return tile && tile->isMarkedOffline();
    };
    EXPECT_TRUE(until(isOffline));

    // Also while the page just stays open, and follows what another phone has added.
    home.call("setOnline", {{"accessId", hubs[0]}, {"online", true}});
    home.call("addHubs", {{"hubs", 1}, {"endPointsEach", 1}});
    for (int second = 0; second < 61; ++second) {  // in one step the requests would run out of time
        wait(1s);
        settle();
    }
    EXPECT_FALSE(isOffline());
    EXPECT_EQ(cloud::ZuvoDataSDK::sharedDataSDK().alreadySubscribeTopics().size(), 5);
}

TEST_F(Application, ReadsOnceAfterASleep)
{
    startAtHome();
    const auto sleep = [this] {
        platform::notify(platform::phonenotice::didEnterBackground);
        setReachability(platform::Reachability::None);
        wait(10s);
        timesAsked("");
        platform::notify(platform::phonenotice::willEnterForeground);
        setReachability(platform::Reachability::WiFi);
        settle();
        wait(1s);
        settle();
    };
    const auto paths = [this] {
        QStringList paths;
        for (const QJsonValue request : home.call("requests").toArray())
            paths += request["path"].toString().section('/', -1);
        return std::pair(int(paths.count("search_gw")), int(paths.count("mode_list")));
    };
    const auto once = std::pair(1, 1), never = std::pair(0, 0);
    sleep();
    EXPECT_EQ(paths(), once);
    setReachability(platform::Reachability::Mobile);
    wait(1s);
    settle();
    EXPECT_EQ(paths(), once) << "between the two there may have been none";
    stack().push(std::make_shared<ui::Controller>());
    wait(1s);
    sleep();
    EXPECT_EQ(paths(), never) << "it is covered";
    stack().pop();
    wait(1s);
    settle();
    EXPECT_EQ(paths(), once);
}

TEST_F(Application, FollowsTheShapeOfTheWindow)
{
    startAtHome();
    auto& window = screen.window();
    const auto bottomOf = [](const ui::View& view) {
        return view.superview()->toWindow().mapRect(view.frame()).bottom();
    };
    auto& main = KRMainVC::sharedInstance();
    const QRectF usual = window.frame();
    for (const double height : {800.0, 480.0, usual.height()}) {
        window.setFrame(0, 0, 320, height);
        window.layoutIfNeeded();
        EXPECT_EQ(bottomOf(main.tabBar()), height);
        EXPECT_EQ(bottomOf(homePage().grid()), height - main.tabBar().height());
        if (height == 800)
            screen.save("home in a tall window");
    }
}

TEST_F(Application, SaysThatWhatItShowsIsOld)
{
    startAtHome();
    home.setGate("https", simulator::Faults{.refuse = true});
    screen.drag(QPointF(160, 200), QPointF(160, 450));
    screen.wait(500ms);
    EXPECT_TRUE(until([&] { return shows("连不上服务器"); }));
    EXPECT_EQ(tiles().size(), home.deviceCount());
    home.setGate("https", {});
}

TEST_F(Application, SaysWhatIsMissingAndReadsItAgain)
{
    const auto refuse = [this](const char* path, int times) {
        home.call("fault", {{"path", path}, {"status", 502}, {"body", "<html>"}, {"times", times}});
    };
    const QString notice = "加载失败，点击重试";
    logIn();
    refuse("/device/list_ep", 1);
    start();
    ASSERT_TRUE(until([&] { return shows(notice); }));
    EXPECT_TRUE(!tiles().isEmpty() && tiles().size() < home.deviceCount());
    picture("home half read");
    wait(5s);
    EXPECT_TRUE(until([&] { return tiles().size() == home.deviceCount(); }));
    EXPECT_FALSE(shows(notice));

    // Then ever less often, until the user tries.
    refuse("/gw/search_gw", -1);
    platform::notify(home::deviceAdded);
    timesAsked("");
    int asked = 0;
    for (int second = 0; second < 50; ++second) {
        wait(1s);
        settle();
        asked += timesAsked("search_gw");
    }
    EXPECT_EQ(asked, 4) << "at once, and after 5, 10 and 20 seconds more";
    EXPECT_TRUE(shows(notice) && tiles().size() == home.deviceCount());
    home.call("fault", {{"path", "/gw/search_gw"}});
    homePage().grid().setContentOffset({0, 300});  // the tiles that come into sight lie below the notice
    tap(notice);
    settle();
    EXPECT_FALSE(shows(notice));

    home.call("fault", {{"path", "/mode/mode_list"}, {"status", 502}, {"hold", true}, {"times", 1}});
    timesAsked("");
    for (int visit = 0; visit < 2; ++visit) {
        tap("我的");
        tap("首页");
        ASSERT_TRUE(until([this] { return timesAsked("mode_list") > 0; }));
    }
    ASSERT_TRUE(until([] { return platform::requestsUnderWay() == 1; }));  // the first one's
    home.call("fault", {{"path", "/mode/mode_list"}});
    settle();
    EXPECT_FALSE(shows(notice)) << "the modes have been read since that request";
}

TEST_F(Application, OpensADeviceAndCallsAModeByTouch)
{
    startAtHome();
    const auto tile = [] {
        homePage().grid().layoutIfNeeded();
        return std::dynamic_pointer_cast<app::DeviceTile>(homePage().grid().cellForItem(0));
    };
    screen.tap(*tile());
    screen.wait(500ms);
    EXPECT_EQ(stack().viewControllers().size(), 2u);
    settle();
    home::KRDataCache::sharedInstance().endpoint_all()[0]->online = false;  // as its page has found
    stack().popToMain(false);
    screen.wait(100ms);
    EXPECT_TRUE(tile()->isMarkedOffline());

    screen.tap(*modes().cellForItem(3));
    ASSERT_TRUE(until([&] { return shows("已切换到睡眠"); }));
    EXPECT_TRUE(isCurrent(3));
    EXPECT_EQ(store().modeCalledForUser(phone), "4");
    screen.wait(500ms);
    screen.save("home mode");

    home.call("fault", {{"path", "mode_call"}, {"status", 500}, {"body", "{}"}});
    screen.tap(*modes().cellForItem(0));
    ASSERT_TRUE(until([&] { return shows("情景模式切换失败"); }));
    EXPECT_TRUE(isCurrent(3));
    EXPECT_FALSE(isCurrent(0));

    for (const auto& cell : {modes().cellForItem(0), homePage().grid().cellForItem(0)}) {
        auto& caption = dynamic_cast<app::Tile&>(*cell).caption();
        caption.setText("二楼会议室开灯");  // no name is longer
        EXPECT_TRUE(!caption.setting().isCut() && caption.setting().scale() > 0.9) << "it may be 关灯";
    }
}

TEST_F(Application, LogsOutInTheSettings)
{
    startAtHome();
    const auto settings = std::make_shared<account::MYSettingVC>();
    stack().push(settings);
    screen.wait(500ms);
    screen.tap(*settings->table().cellForRow({1, 0}));
    screen.wait(500ms);
    screen.tapText("确定");
    screen.wait(500ms);
    EXPECT_EQ(pageName(), "KRLoginVC");
    EXPECT_TRUE(store().userToken().isEmpty());
}
