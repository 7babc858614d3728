#include "account/paying.h"
#include "home/datacache.h"
#include "home/notices.h"
#include "mall/dialogs.h"
#include "mall/goodsinfovc.h"
#include "mall/services/billcell.h"
#include "mall/services/goodsmgrcells.h"
#include "mall/services/screenview.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/joining.h"
#include "support/mall.h"
#include "support/timeofday.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/cells.h"

using namespace mall;

namespace {

struct Services : MallTest {
    ~Services() override { account::setAlipayClient(nullptr); }

    void buy(const QString& goods, int sku = 0)
    {
        home.call("order", {{"goods", goods}, {"sku", sku}, {"paid", true}});
    }
    void openList()
    {
        openPage("MyBillsListVC");
        wait(500ms);
    }
    void activate(const QString& name)
    {
        press(name);
        tap("完成");
        press("确认");
        ASSERT_EQ(pageName(), "MyBillsListVC");
    }
    int rows() { return all<ui::TableView>().last()->numberOfRows(0); }
    void filter(const QString& option)
    {
        tapRight();
        press(option);
        wait(1s);
    }
    void switchAlert() { tap(*all<ui::TitleSwitchCell>().first()->contentView().subviews().back()); }
    QJsonValue sentRule(const QString& path)
    {
        return platform::objectOf(lastAsked(path)["line_config"]).value("line_config");
    }
    QString pushes()
    {
        QStringList messages;
        for (const QJsonValue alert : home.call("alerts").toArray())
            messages += alert["message"].toString();
        return messages.join('|');
    }
};

// With one activated, charged service of 30 days.
struct Renewing : Services {
    Renewing()
    {
        openList();
        activate("视频云存储");
    }
    void orderAYear()
    {
        press("续费");
        tap("一年");
        press("立即购买");
        ASSERT_EQ(pageName(), "KROrderCreateVC");
    }
    void reopen()
    {
        stack().popToMain(false);
        openList();
    }
    int daysLeft() { return bills().at(1)["remainderNum"].toInt(); }
};

}  // namespace

TEST_F(Services, AreListedFilteredAndPaged)
{
    buy("106");
    buy("109");
    openList();
    activate("宝宝踢被提醒");
    home.call("ageServices", {{"days", 30}});
    activate("节能管家");
    EXPECT_TRUE(shows("还剩30天") && shows("已过期") && shows("失效"));
    pictureWithImages("services");
    press("宝宝踢被提醒");
    EXPECT_TRUE(pageName() == "MyBillsListVC" && toasted("服务已过期"));

    const std::pair<const char*, int> options[] = {{"免费服务", 2},   {"收费服务", 3}, {"已激活服务", 1},
                                                   {"未激活服务", 3}, {"过期服务", 1}, {"未过期服务", 4},
                                                   {"全部服务", 5}};
    for (const auto& [option, count] : options) {
        filter(option);
        EXPECT_EQ(rows(), count) << option;
    }
    tapRight();
    screen.tap({300, 185});
    picture("services filter");
    screen.tap({160, 400});
    EXPECT_TRUE(all<MyGoodsScreenView>().isEmpty());

    for (int more = 0; more < 8; ++more)
        buy("107");
    home.call("ageServices", {{"days", 30}});
    filter("已激活服务");
    EXPECT_TRUE(shows("暂无数据"));
    filter("全部服务");
    scrollToEnd();
    EXPECT_EQ(rows(), 13);

    setReachability(platform::Reachability::None);
    press("演示");
    EXPECT_TRUE(toasted("当前没有网络连接哦"));
    setReachability(platform::Reachability::WiFi);
    press("自定义联动");
    EXPECT_EQ(pageName(), "SLLinkageListVC");
}

TEST_F(Services, AreActivatedAlsoWhenTheListIsOld)
{
    buy("111");
    openList();
    press("漏电保护提醒");
    tap("完成");
    fault("/list_bills", {{"cut", true}});
    press("确认");
    EXPECT_TRUE(shows("加载失败，点击重试") && shows("已激活"));
    EXPECT_EQ(texts().count("未激活"), bills().size() - 1);
    filter("过期服务");  // of which nothing is known
    EXPECT_TRUE(rows() == 0 && shows("加载失败，点击重试") && !shows("暂无"));
    fault("/list_bills");
    press("加载失败，点击重试");
    EXPECT_TRUE(shows("暂无数据") && !shows("加载失败"));
}

TEST_F(Services, AreReadAgainWhenOneHasGone)
{
    buy("111");
    openList();
    press("漏电保护提醒");
    tap("完成");
    refuse("/build_rule", "记录不存在");
    timesAsked("");
    press("确认");
    EXPECT_TRUE(toasted("记录不存在"));
    EXPECT_EQ(timesAsked("/list_bills"), 0) << "while it is covered";
    tapBack();
    settle();
    EXPECT_EQ(timesAsked("/list_bills"), 1);
}

TEST_F(Services, LeadToTheMallWhenThereAreNone)
{
    startAtHome();
    reply("/list_bills", QJsonObject{{"bills_list", QJsonArray()}});
    openList();
    picture("services none");
    tapRight();
    EXPECT_TRUE(all<MyGoodsScreenView>().isEmpty());
    press("去购买");
    EXPECT_TRUE(shows("智慧服务"));
}

TEST_F(Services, LeadNobodyToTheMallWhoHasJustPaidThere)
{
    logIn("13700000000");
    start();
    paymentsEnd("paid", {{"later", true}});
    openPage(std::make_shared<KRGoodsInfoVC>("106"));
    press("立即购买");
    press("付款");
    press("去体验");
    EXPECT_TRUE(toasted("等待商城确认"));
    EXPECT_FALSE(shows("去购买"));
    picture("services not yet there");
    home.call("payOrder", {{"order", orders().last()["id"]}});
    pullDown();
    EXPECT_TRUE(reads("宝宝踢被提醒"));
}

TEST_F(Services, RunWithTheChosenDevicesUntilTheyExpire)
{
    setTime(home, "2016-05-03T08:00");
    buy("105");
    openList();
    press("老人看护");
    EXPECT_TRUE(shows("多联感应器") && shows("客厅开关"));
    press("客厅开关");
    picture("service devices");
    press("厨房开关");
    fill("家人已起身，灯已打开", "妈妈起床了");
    picture("service management");
    tap("完成");
    picture("service activation");
    press("取消");
    refuse("/build_rule", "服务器忙");
    tap("完成");
    press("确认");
    EXPECT_TRUE(toasted("服务器忙"));
    tap("完成");
    press("确认");
    EXPECT_TRUE(shows("还剩30天"));
    EXPECT_EQ(platform::writeJson(sentRule("/build_rule")).toStdString(),
              R"({"actions":[{"access_id":"5d1f0a6c7b2e4f01","dp_id":1,"ep_id":"00124b0000000002"}],)"
              R"("alerts":[{"enable":"true","message":"妈妈起床了","sound":""}],)"
              R"("condition":[{"access_id":"5d1f0a6c7b2e4f01","dp_id":1,"ep_id":"00124b000000000f"}]})");

    const auto getUp = [&] {
        change("厨房开关", 1, {{"sw", false}});
        change("多联感应器", 1, {{"move", 0}});
        change("多联感应器", 1, {{"move", 1}});
    };
    getUp();
    EXPECT_TRUE(becomes("厨房开关", 1, {{"sw", true}}));
    EXPECT_EQ(pushes(), "妈妈起床了");

    press("老人看护");
    EXPECT_TRUE(shows("厨房开关") && shows("妈妈起床了"));
    switchAlert();
    EXPECT_FALSE(shows("服务消息内容"));
    press("完成");
    EXPECT_EQ(platform::writeJson(sentRule("/update_rule")["alerts"][0]).toStdString(),
              R"({"enable":"false","message":"妈妈起床了","sound":""})");
    getUp();
    EXPECT_TRUE(becomes("厨房开关", 1, {{"sw", true}}));
    EXPECT_EQ(pushes(), "");

    passTime(home, 30 * 24h);
    logIn();  // no login lasts so long
    getUp();
    pullDown();
    EXPECT_TRUE(reads("已过期"));
    EXPECT_EQ(valueOf("厨房开关", 1)["sw"], false);
}

TEST_F(Services, FollowTheirDevicesToAnotherHub)
{
    buy("105");
    openList();
    activate("老人看护");
    const auto hubsIn = [](const QJsonValue& rule) {
        return rule["condition"][0]["access_id"].toString() + ' ' +
               rule["actions"][0]["access_id"].toString();
    };
    press("老人看护");
    press("多联感应器");
    tapBack();
    addToHub(home, *device("多联感应器"), otherHub);
    refuse("/update_rule", "服务器忙");
    fault("/mode_list", {{"status", 502}});  // which is of no concern to them
    for (int tries = 0; tries < 2; ++tries) {
        wait(4s);
        settle();
    }
    fault("/mode_list");
    EXPECT_EQ(hubsIn(sentRule("/update_rule")), otherHubAccessId + ' ' + hubAccessId);
    change("多联感应器", 1, {{"move", 0}});
    wait(1h);
    settle();
    EXPECT_EQ(timesAsked("/update_rule"), 0);
    press("完成");  // by a page that is older
    EXPECT_EQ(hubsIn(sentRule("/update_rule")), otherHubAccessId + ' ' + hubAccessId);

    // Both hubs list it, and the old one is dead.
    home.call("setOnline", {{"accessId", hubAccessId}, {"online", false}});
    stack().popToMain();
    pullDown();
    settle();
    openList();
    press("老人看护");
    press("多联感应器");
    tapBack();
    press("完成");
    EXPECT_EQ(hubsIn(sentRule("/update_rule")), otherHubAccessId + ' ' + hubAccessId);
}

TEST_F(Services, TellTheDeviceThatStartsThemFromAnotherOfItsKindThatActs)
{
    buy("101");
    openList();
    press("燃气报警自动关阀");
    EXPECT_TRUE(shows("燃气报警（启动条件）") && shows("燃气报警（执行任务）"));
    picture("service of one kind of device");
    tapBack();
    press("开门亮灯");
    EXPECT_FALSE(shows("（启动条件）"));
}

TEST_F(Services, LackNoDeviceThatOnlyCouldNotBeRead)
{
    buy("111");
    openList();
    ::home::KRDataCache::sharedInstance().clear();  // as after a start in bad times
    fault("/list_ep", {{"status", 502}});
    press("漏电保护提醒");
    EXPECT_TRUE(toasted("设备列表读取失败") && shows("加载失败，点击重试"));
    EXPECT_FALSE(shows("您目前缺少") || shows("暂无"));
    fault("/list_ep");
    press("加载失败，点击重试");
    EXPECT_TRUE(shows("热水器插座") && !shows("加载失败"));
}

TEST_F(Services, SendTheUserToTheShopForAMissingDevice)
{
    static QString opened;
    struct Browser : platform::PhoneLinks {
        bool open(const QUrl& url) override { return opened = url.path(), true; }
    };
    buy("108");
    openList();
    platform::phone().links = std::make_unique<Browser>();
    press("睡眠环境");
    EXPECT_TRUE(shows("您目前缺少对应此服务的设备"));
    picture("service lacks a device");
    screen.tap({160, 300});
    wait(500ms);
    press("暂无设备");
    picture("service without devices");
    press("去购买");
    EXPECT_EQ(std::exchange(opened, {}), "/shop");
    tapBack();
    tap("完成");
    press("购买");
    EXPECT_EQ(opened, "/shop");
    EXPECT_EQ(pageName(), "MyBillsListVC");
    EXPECT_EQ(timesAsked("/build_rule"), 0);
}

TEST_F(Services, CutThePushTextBetweenCharacters)
{
    openList();
    press("开门亮灯");
    const QString nineteen(19, u'好');
    fill("欢迎回家", nineteen);
    screen.compose("nihao");
    EXPECT_TRUE(toasts().isEmpty());
    screen.commit("😀好");
    EXPECT_TRUE(toasted("推送内容不能超过20个字符"));
    EXPECT_EQ(all<ui::TextField>().first()->text(), nineteen);
    screen.tap({160, 400});
    EXPECT_FALSE(all<ui::TextField>().first()->isEditing());

    switchAlert();
    tap("完成");
    press("确认");
    EXPECT_EQ(sentRule("/build_rule")["alerts"][0]["message"], "");
    press("开门亮灯");  // and it can be saved again, though the cloud has no text
    press("完成");
    EXPECT_EQ(pageName(), "MyBillsListVC");
}

TEST_F(Services, SaveNothingOverARuleThatWasNotRead)
{
    buy("111");  // the same kind of device in both rows
    openList();
    activate("漏电保护提醒");
    for (const char* how : {"cut", "garble", "", "cut"}) {  // the last finds a stored reply
        if (*how)
            fault("/query_rule", {{how, true}, {"times", 1}});
        press("漏电保护提醒");
        if (*how) {
            EXPECT_TRUE(toasted("服务设置读取失败")) << how;
            press("完成");
            EXPECT_TRUE(toasted("服务设置读取失败"));
        }
        EXPECT_EQ(shows("热水器插座"), !*how);
        tapBack();
    }
    EXPECT_EQ(timesAsked("/update_rule"), 0);

    refuse("/query_rule", "规则不存在");
    press("漏电保护提醒");
    picture("service with deleted devices");
    for (const int row : {1, 0}) {
        press("完成");
        EXPECT_TRUE(toasted("您的账号下缺少相应设备！"));
        screen.tap({160, 88.0 + 48 * row});
        wait(500ms);
        press("热水器插座");
        EXPECT_EQ(texts().count("该设备已删除"), row);
    }
    press("完成");
    EXPECT_EQ(sentRule("/update_rule")["actions"][0]["access_id"], otherHubAccessId);

    fault("/query_rule", {{"status", 400}, {"body", R"({"error_code": 60502})"}, {"times", 1}});
    press("漏电保护提醒");
    EXPECT_EQ(pageName(), "MyGoodsMgrVC") << "only the user's service knows whether the login has ended";
    home.call("endLogin");
    press("加载失败，点击重试");
    EXPECT_TRUE(sees([] { return pageName() == "KRLoginVC"; }));
}

TEST_F(Renewing, MergesOtherServices)
{
    for (const int sku : {0, 1, 0, 2})  // the last is of another kind
        buy("103", sku);
    pullDown();
    settle();
    scrollToEnd();
    press("续费");
    ASSERT_EQ(rows(), 3);
    press("续费");
    EXPECT_TRUE(toasted("请至少选中一个服务才能续费"));
    for (const int row : {1, 0, 2, 0})
        screen.tap({160, 130.0 + 70 * row});
    wait(3s);
    pictureWithImages("service renewal");
    refuse("/renew", "请稍后再试");
    press("续费");
    EXPECT_TRUE(toasted("请稍后再试"));
    screen.tapText("续费");
    stack().push(std::make_shared<ui::Controller>(), false);  // as when a push is tapped meanwhile
    settle();
    stack().pop(false);
    settle();
    EXPECT_EQ(pageName(), "MyBillsListVC");
    EXPECT_EQ(daysLeft(), 30 + 365 + 30);
    EXPECT_EQ(rows(), 5);

    // Or it buys from there.
    scrollToEnd();
    press("续费");
    press("购买");
    press("立即购买");
    press("付款");
    EXPECT_TRUE(toasted("续费成功"));
    EXPECT_EQ(pageName(), "MyBillsListVC");
    EXPECT_EQ(daysLeft(), 455);
}

TEST_F(Renewing, IsProposedToWhoWouldActivateASecondOneBesideTheFirst)
{
    for (const int sku : {0, 2})  // the second is of another kind, and can't be merged
        buy("103", sku);
    filter("未激活服务");           // so the one that runs isn't listed
    for (const int row : {0, 1}) {  // the newest is the first
        screen.tap({160, 100.0 + MyBillCell::high * row});
        settle();
        wait(500ms);
        press("完成");
        EXPECT_EQ(shows("相同的服务正在使用"), row == 1);
        EXPECT_EQ(shows("为“红外报警”同时激活"), row == 1) << "or is another device to be watched?";
        picture("service second");
        press("取消");
        tapBack();
    }
}

TEST_F(Services, ASecondFreeOneNamesTheDeviceThatIsProposedAgain)
{
    buy("101");
    buy("101");
    openList();
    activate("燃气报警自动关阀");
    filter("未激活服务");
    press("燃气报警自动关阀");
    press("完成");
    EXPECT_TRUE(shows("相同的服务正在使用\n是否仍要为“厨房燃气”同时激活?"));
}

TEST_F(Renewing, ShowsAMergeWhoseAnswerWasLost)
{
    buy("103");
    reopen();
    press("续费");
    screen.tap({160, 130});
    fault("/renew", {{"cut", true}, {"times", 1}});
    press("续费");
    EXPECT_TRUE(toasted("网络请求失败"));
    tapBack();
    EXPECT_TRUE(reads("还剩60天"));
}

TEST_F(Renewing, PaysForAnExpiredService)
{
    home.call("ageServices", {{"days", 31}});
    reopen();
    press("续费");
    tap("高清");
    pictureWithImages("service renewal choice");
    screen.tap({160, 30});  // changes nothing
    wait(500ms);
    orderAYear();
    EXPECT_TRUE(shows("标清,一年"));
    fault("/buy_goods", {{"cut", true}, {"times", 1}});
    press("付款");
    EXPECT_TRUE(toasted("网络请求失败")) << "who is sent to his orders pays there, and renews nothing";
    press("付款");
    EXPECT_TRUE(toasted("续费成功"));
    EXPECT_TRUE(reads("还剩365天"));
    EXPECT_EQ(charged(), "168.00");
    timesAsked("");
    reopen();
    EXPECT_EQ(timesAsked("/renew"), 0);
}

TEST_F(Renewing, AnExpiredServiceFindsADeviceThatHasMovedMeanwhile)
{
    home.call("ageServices", {{"days", 31}});
    const auto alarm = device("红外报警");
    home.call("leaveEndPoint", {{"hub", otherHub}, {"endPoint", alarm->epId()}});
    addToHub(home, *alarm, hub);
    platform::notify(home::deviceAdded);
    settle();
    wait(4s);
    reopen();
    orderAYear();
    for (const char* path : {"/pays/renew", "/query_rule"})
        fault(path, {{"cut", true}, {"times", 1}});
    press("付款");
    EXPECT_TRUE(toasted("续费尚未确认"));
    wait(4s);
    settle();
    EXPECT_EQ(sentRule("/update_rule")["condition"][0]["access_id"], hubAccessId);
}

TEST_F(Renewing, DeletesOnlyAnOrderThatWasNotPaid)
{
    const auto before = orders().size();
    for (const char* outcome : {"cancelled", "refused"}) {
        paymentsEnd(outcome);
        orderAYear();
        press("付款");
        EXPECT_TRUE(toasted("支付失败，请重新进行续费"));
        EXPECT_EQ(orders().size(), before);
    }

    // A page that was covered meanwhile stays, and makes a new order of the next try.
    auto client = std::make_unique<SlowPayer>();
    auto& payer = *client;
    account::setAlipayClient(std::move(client));
    orderAYear();
    press("付款");
    openPage("MyOrderListVC", false);
    payer.answer(QVariantMap{{"resultStatus", 6001}});
    EXPECT_TRUE(toasted("支付失败，请重新进行续费"));
    tapBack();
    account::setAlipayClient(nullptr);
    paymentsEnd("unclear", {{"charges", false}});
    press("付款");
    EXPECT_TRUE(toasted("支付结果尚未确认"));
    ASSERT_EQ(orders().size(), before + 1);
    const QJsonValue order = orders().last()["id"];
    reopen();
    EXPECT_EQ(timesAsked("/pays/renew"), 0);

    home.call("payOrder", {{"order", order}});  // the money arrives after all
    for (int more = 0; more < 10; ++more)
        home.call("order", {{"goods", "106"}});
    reopen();
    EXPECT_TRUE(toasted("续费成功"));
    EXPECT_TRUE(reads("还剩395天"));
}

TEST_F(Renewing, LosesNoPaidOrderWhereverTheLineIsCut)
{
    const struct {
        const char* payment;
        QJsonObject renewal;
        bool isRepeatedWithSuccess;
    } cuts[] = {{"cut", {}, true},
                {"paid", {{"status", 502}}, true},
                {"paid", {{"status", 400}, {"body", R"({"error_code": 10301})"}}, true},
                {"paid", {{"cut", true}}, false},
                {"paid", {{"garble", true}}, false}};
    for (int years = 0; const auto& cut : cuts) {
        paymentsEnd(cut.payment);
        fault("/pays/renew", cut.renewal);
        orderAYear();
        press("付款");
        EXPECT_TRUE(toasted("尚未确认"));
        fault("/pays/renew");
        restart();
        EXPECT_EQ(daysLeft(), 30 + 365 * ++years) << "it would run out unless he opens the list in time";
        EXPECT_EQ(toasts().contains("续费成功"), cut.isRepeatedWithSuccess);
        openList();
        EXPECT_TRUE(cut.isRepeatedWithSuccess || toasted("请核对剩余天数"));
        EXPECT_TRUE(reads(QStringLiteral("还剩%1天").arg(30 + 365 * years)));
        EXPECT_EQ(charged(), "168.00");
    }
    timesAsked("");
    reopen();
    EXPECT_EQ(timesAsked("/pays/renew"), 0);
}

TEST_F(Renewing, WaitsUntilTheMallHasHeardOfTheMoney)
{
    paymentsEnd("paid", {{"later", true}});
    orderAYear();
    press("付款");
    EXPECT_TRUE(toasted("已付款，续费尚未确认"));
    EXPECT_EQ(charged(), "168.00");
    const auto order = orders().last()["id"];
    reopen();
    restart();  // the phone still knows it
    openPage("MyOrderListVC", false);
    const double buttons = 112 + 40 + 70 + 44 + 20;  // of the first order
    screen.tap({80, buttons});
    EXPECT_TRUE(toasted("该订单已付款"));
    screen.tap({240, buttons});
    wait(500ms);
    press("付款");
    EXPECT_TRUE(toasted("该订单已付款"));
    EXPECT_EQ(charged(), "");
    EXPECT_EQ(orders().last()["id"], order);

    home.call("payOrder", {{"order", order}});
    const QString busy = R"({"error_code": 50000, "description": "系统繁忙"})";
    fault("/pays/renew", {{"status", 503}, {"body", busy}, {"times", 1}});
    reopen();
    EXPECT_EQ(toasts(), QStringList());
    const QPointF remove(270, 242);  // the first order's button
    openPage("MyOrderListVC");
    screen.tap(remove);
    EXPECT_TRUE(toasted("该订单的续费尚未完成"));
    picture("mall order to renew");
    reopen();
    EXPECT_TRUE(toasted("续费成功"));
    EXPECT_TRUE(reads("还剩395天"));
    openPage("MyOrderListVC");
    screen.tap(remove);
    wait(500ms);
    EXPECT_TRUE(shows("是否删除当前订单?"));
}

TEST_F(Renewing, IsGivenUpWhenTheMallRefusesAPaidOrder)
{
    fault("/pays/renew", {{"status", 400}, {"body", R"({"error_code": 50109, "description": "不能续费"})"}});
    orderAYear();
    press("付款");
    EXPECT_TRUE(toasted("已付款，续费尚未确认"));
    reopen();
    EXPECT_TRUE(toasted("订单见“我的订单”的已支付"));
    picture("service renewal refused");
    timesAsked("");
    reopen();
    EXPECT_EQ(timesAsked("/pays/renew"), 0);
}

TEST_F(Renewing, SurvivesBeingEndedInThePaymentApplication)
{
    struct NeverBack : account::AlipayClient {
        void payOrder(const QString& order, const QString& scheme, Callback) override
        {
            AlipayClient::payOrder(order, scheme, [](const auto&) {});
        }
    };
    account::setAlipayClient(std::make_unique<NeverBack>());
    orderAYear();
    press("付款");
    EXPECT_EQ(charged(), "168.00");

    logIn("13700000000");  // it is none of another user's business
    goAway();
    restart();
    openList();
    EXPECT_EQ(timesAsked("/list_orders"), 0);
    logIn();
    restart();
    openList();
    EXPECT_TRUE(reads("还剩395天"));
}

TEST_F(Renewing, ShowsThePriceThatIsCharged)
{
    auto offer = platform::parseJson(QByteArray(R"({"skuShow": [{"caption": "服务类型", "value": [
            {"name": "sd", "value": {"caption": "标清"}}, {"name": "hd", "value": {"caption": "高清"}}]}],
        "sku": [{"id": "10300", "price": 25, "skuDetail": [{"caption": "sd"}]}]})"))
                     .toObject();
    reply("/list_renew_skus", offer);
    press("续费");
    EXPECT_TRUE(shows("￥25")) << "it was bought for 18";
    press("立即购买");
    EXPECT_TRUE(shows("￥25.00"));
    tapBack();

    offer["skuShow"] = QJsonArray();  // what it was bought as isn't sold any more
    reply("/list_renew_skus", offer);
    press("续费");
    EXPECT_FALSE(shows("18"));
}

// The wait for the offers lays the list out, which gives the row's buttons something new to do.
TEST_F(Renewing, BeginsWhileTheListIsDrawnAnew)
{
    for (auto* button : all<ui::Button>()) {
        if (button->title(ui::State::Normal) != "续费")
            continue;
        screen.press(button->toWindow().map(button->bounds().center()));
        all<ui::TableView>().last()->reloadData();
        screen.release();
    }
    EXPECT_TRUE(reads("立即购买"));
}

TEST_F(Renewing, OrdersNothingWithoutAnOffer)
{
    fault("/list_renew_skus", {{"status", 502}});
    press("续费");
    press("立即购买");
    EXPECT_TRUE(toasted("所选规格暂时无法购买"));
    EXPECT_EQ(pageName(), "MyBillsListVC");

    fault("/list_renew_skus");  // an offer that has come once stays
    orderAYear();
    tapBack();
    refuse("/list_renew_skus", "服务器忙");
    orderAYear();
    EXPECT_TRUE(toasted("服务器忙"));
}
