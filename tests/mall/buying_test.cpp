#include "account/paying.h"
#include "cloud/data/sdkcache.h"
#include "home/session.h"
#include "mall/dialogs.h"
#include "mall/goodsinfovc.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "support/mall.h"
#include "support/timeofday.h"
#include "ui/pages/jjnavigationcontroller.h"

using namespace mall;

namespace {

// A payment application in which the user stays until the test says otherwise.
struct Buying : MallTest {
    ~Buying() override { account::setAlipayClient(nullptr); }

    int rows() { return all<ui::TableView>().last()->numberOfRows(0); }
    void openGoods(const QString& id) { openPage(std::make_shared<KRGoodsInfoVC>(id)); }
    void confirmOrder(const QString& id = "106")
    {
        openGoods(id);
        press("立即购买");
        ASSERT_EQ(pageName(), "KROrderCreateVC");
    }
    void step(int by) { tap(*all<ui::Button>().rbegin()[by > 0 ? 1 : 2]); }
    int sections() { return all<ui::TableView>().last()->numberOfSections(); }
};

}  // namespace

TEST_F(Buying, ListsTheGoodsPageByPage)
{
    openMall();
    EXPECT_EQ(rows(), 10);
    EXPECT_TRUE(shows("现价:9.90") && shows("原价:15.00") && shows("已售:411"));
    pictureWithImages("mall goods");
    scrollToEnd();
    EXPECT_EQ(rows(), 13);
    scrollToEnd();
    EXPECT_TRUE(shows("没有更多了"));
    pictureWithImages("mall goods end");
    timesAsked("");
    press("我的");
    press("商城");
    EXPECT_EQ(timesAsked("/list_goods"), 0);
    pullDown();
    settle();
    EXPECT_EQ(rows(), 10);

    reply("/list_goods", QJsonObject());  // is an empty page
    scrollToEnd();
    EXPECT_EQ(rows(), 10);
    pullDown();
    settle();  // or this request would meet the refusal

    refuse("/list_goods", "商城维护中");
    scrollToEnd();
    EXPECT_TRUE(toasted("商城维护中"));
    EXPECT_TRUE(rows() == 10 && !shows("暂无数据"));
    pictureWithImages("mall goods without the rest");
    press("加载失败，点击重试");
    EXPECT_TRUE(rows() == 13 && !shows("加载失败"));
    setReachability(platform::Reachability::None);
    pullDown();
    EXPECT_TRUE(rows() == 13 && shows("加载失败，点击重试"));
    picture("mall without network");
    setReachability(platform::Reachability::WiFi);
    press("我的");
    press("商城");
    EXPECT_TRUE(rows() == 13 && !shows("加载失败"));
}

TEST_F(Buying, TheNextPageComesAlsoWhenTheNetworkChangesMeanwhile)
{
    openMall();
    timesAsked("");
    fault("/list_goods", {{"hold", true}});
    auto& list = *all<ui::ScrollView>().last();
    list.setContentOffset(list.maximumOffset());
    screen.drag({160, 400}, {160, 300});
    ASSERT_TRUE(until([&] { return timesAsked("/list_goods") == 1; }));
    setReachability(platform::Reachability::Mobile);
    wait(1s);
    fault("/list_goods");
    settle();
    EXPECT_EQ(rows(), 13);
}

TEST_F(Buying, ChoosesOrdersAndPays)
{
    openMall();
    press("视频云存储");
    EXPECT_TRUE(shows("已选:标清,一个月") && shows("现价:18.00"));
    pictureWithImages("mall details");
    auto& info = page<KRGoodsInfoVC>().infoView();
    info.setContentOffset(info.maximumOffset());
    pictureWithImages("mall details end");

    tap("已选:标清,一个月");
    tap("高清");
    step(-1);
    step(+1);
    EXPECT_TRUE(shows("￥28"));
    pictureWithImages("mall choice");
    screen.tap({160, 30});  // beside it: the choice stays
    wait(500ms);
    EXPECT_TRUE(shows("现价:28.00") && all<KRGoodsInfoDialog>().isEmpty());

    tap("已选:高清,一个月");
    screen.tap({280, 540});
    screen.tap({280, 540});  // it is closing
    wait(350ms);
    screen.tap({280, 540});  // 付款 lies there now, but nobody has read the order
    wait(1s);
    EXPECT_EQ(stack().viewControllers().size(), 3u);
    EXPECT_TRUE(shows("￥56.00") && shows("x2") && shows("为您节省4.00元"));
    pictureWithImages("mall order");
    press("付款");
    EXPECT_EQ(lastAsked("/buy_goods")["goods_list"].toString().toStdString(),
              R"({"goods_list":[{"goods_id":"103","num":"2","price":"28","sku_id":"10302"}]})");
    EXPECT_EQ(charged(), "56.00");
    EXPECT_TRUE(shows("付款成功"));
    picture("mall paid");
    press("继续购买");
    EXPECT_TRUE(shows("智慧服务"));

    confirmOrder();
    press("付款");
    EXPECT_EQ(timesAsked("/get_public_key"), 0);
    EXPECT_EQ(charged(), "9.90");
    press("去体验");
    EXPECT_EQ(pageName(), "MyBillsListVC");
}

TEST_F(Buying, TakesWhatIsHighlightedAlsoOnASmallScreen)
{
    screen.window().setFrame(0, 0, 320, 480);
    Offer offer;
    for (const QString group : {"甲", "乙", "丙"})
        offer.skuShowArray +=
            SKUShow{.caption = group, .spuItems = {{"a", group + "一", group}, {"b", group + "二", group}}};
    QStringList answers;
    const auto answered = [&](bool confirmed, int, const Options& choice) {
        answers += (confirmed ? "yes " : "no ") + SPUModel{.spuItems = choice}.description();
    };
    const KRGoodsInfoDialog::Start start{
        .offer = offer, .refData = {{"", "乙二", "乙"}}, .smallImageUrl = {}, .price = "18"};
    std::make_shared<KRGoodsInfoDialog>(start, answered)->showInWindow();
    tap("甲二");
    tap("甲一");
    screen.drag({250, 360}, {250, 200});
    wait(2s);
    tap("丙二");
    picture("mall choice on a small screen");
    tap("立即购买");
    EXPECT_EQ(answers.join('|').toStdString(), "yes 甲一,乙二,丙二|no 甲一,乙二,丙二");
}

TEST_F(Buying, BeginsWithWhatWasChosenBeforeAlsoInGroupsThatReadAlike)
{
    const SPUItem one{.value = "一"}, two{.value = "二"};
    const Offer offer{.skuShowArray = {{.spuItems = {one, two}}, {.spuItems = {one, two}}}};
    for (const Options& before : {Options{one, two}, {two, one}, {two, two}}) {
        Options chosen;
        const auto answered = [&](bool, int, const Options& choice) { chosen = choice; };
        const KRGoodsInfoDialog::Start start{.offer = offer, .refData = before, .smallImageUrl = {}};
        std::make_shared<KRGoodsInfoDialog>(start, answered)->showInWindow();
        tap("立即购买");
        wait(1s);
        EXPECT_EQ(SPUModel{.spuItems = chosen}.description(), SPUModel{.spuItems = before}.description());
    }
}

TEST_F(Buying, RollsThePicturesInALoop)
{
    startAtHome();
    stack().push(std::make_shared<KRGoodsInfoVC>("103"));
    settle();     // the turns count from here
    wait(500ms);  // and are looked at when their move has ended
    auto& slider = *page<KRGoodsInfoVC>().infoView().slidView;
    QString seen;
    for (int turn = 0; turn < 4; ++turn) {
        wait(3500ms);
        seen += QString::number(slider.shownPicture());
    }
    EXPECT_EQ(seen, "0101");
    for (int expected : {0, 1}) {  // back over the first one
        screen.drag({40, 150}, {280, 150});
        wait(1s);
        EXPECT_EQ(slider.shownPicture(), expected);
    }
}

TEST_F(Buying, RollsThePicturesWithoutALoop)
{
    auto& slider = *screen.window().add<GoodsSlidView>(QRectF(0, 64, 320, 180));
    slider.loopMode = false;
    slider.setUrlArray({"", "", ""});
    const auto& pages = dynamic_cast<ui::ScrollView&>(*slider.subviews().front());
    const auto shown = [&] {
        EXPECT_EQ(pages.contentOffset().x(), 320 * slider.shownPicture());
        return QString::number(slider.shownPicture());
    };
    wait(500ms);
    QString seen;
    for (int turn = 0; turn < 4; ++turn) {
        wait(3500ms);
        seen += shown();
    }
    for (int swipe = 0; swipe < 2; ++swipe) {  // nothing stands before the first
        screen.drag({40, 150}, {280, 150});
        wait(700ms);
        seen += shown();
    }
    EXPECT_EQ(seen.toStdString(), "120100");
}

TEST_F(Buying, OrdersFreeGoodsAtOnce)
{
    openGoods("101");
    const auto before = bills().size();
    refuse("/buy_goods", "已售完");
    press("应用服务");
    EXPECT_TRUE(toasted("已售完"));
    reply("/buy_goods", QJsonObject());
    press("应用服务");
    EXPECT_TRUE(toasted("无法获取到订单id"));
    press("应用服务");
    EXPECT_EQ(pageName(), "MyBillsListVC");
    EXPECT_EQ(bills().size(), before + 1);
}

TEST_F(Buying, OrdersNothingThatIsNotSold)
{
    startAtHome();
    refuse("/get_goods", "商品已下架");
    openGoods("103");
    EXPECT_TRUE(toasted("商品已下架"));
    press("立即购买");
    EXPECT_TRUE(toasted("商品信息获取失败"));

    reply("/get_goods",
          platform::parseJson(QByteArray(
              R"({"good": {"name": "看护", "currentPrice": 1, "sku": null, "skuShow": [], "isFree": null},
        "skuShow": [{"caption": "时长", "value": [{"name": "m", "value": {"caption": "月"}}, {"name": "y", "value": {"caption": "年"}}]}],
        "sku": [{"id": 2, "goodsId": 103, "price": 99, "skuDetail": [{"caption": "y"}]}]})")));
    openGoods("103");
    EXPECT_TRUE(shows("已选:年") && shows("现价:99.00"));
    tap("已选:年");
    tap("月");
    press("立即购买");
    EXPECT_TRUE(toasted("所选规格暂时无法购买"));
    EXPECT_EQ(pageName(), "KRGoodsInfoVC");
}

TEST_F(Buying, PaysOneOrderOnceWhereverTheLineIsCut)
{
    confirmOrder();
    setReachability(platform::Reachability::None);
    press("付款");
    EXPECT_TRUE(toasted("请检查网络连接"));
    setReachability(platform::Reachability::WiFi);

    for (QJsonObject lost : {QJsonObject{{"cut", true}}, {{"garble", true}}, {{"status", 502}}}) {
        lost["times"] = 1;
        fault("/buy_goods", lost);
        press("付款");
        EXPECT_TRUE(toasted("订单可能已提交")) << lost.keys().first().toStdString();
    }
    timesAsked("");
    const std::tuple<const char*, const char*, const char*> cuts[] = {
        {"/get_public_key", "cut", "信息获取失败，请再次尝试"},
        {"/signature", "cut", "网络请求失败"},
        {"/signature", "garble", "网络请求失败"}};
    for (const auto& [path, how, said] : cuts) {
        fault(path, {{how, true}, {"times", 1}});
        press("付款");
        EXPECT_TRUE(toasted(said)) << path;
        EXPECT_EQ(pageName(), "KROrderCreateVC");
    }
    const auto service = platform::setting("payment.simulated");
    platform::changeSetting("payment.simulated", "");
    press("付款");
    EXPECT_TRUE(toasted("没有支付宝"));
    platform::changeSetting("payment.simulated", service);
    EXPECT_EQ(charged(), "");

    press("付款");
    EXPECT_TRUE(shows("付款成功"));
    EXPECT_EQ(charged(), "9.90");
    EXPECT_EQ(timesAsked("/buy_goods"), 1);
    tapBack();
    EXPECT_EQ(pageName(), "KRMainVC");
}

TEST_F(Buying, ShowsThePaidOrdersWhenTheResultIsUnclear)
{
    const std::pair<const char*, const char*> outcomes[] = {
        {"unclear", "9.90"}, {"cut", "9.90"}, {"forged", ""}, {"other", ""}};
    for (const auto& [outcome, taken] : outcomes) {
        confirmOrder();
        paymentsEnd(outcome);
        press("付款");
        EXPECT_TRUE(toasted("支付结果尚未确认")) << outcome;
        EXPECT_EQ(pageName(), "MyOrderListVC");
        EXPECT_EQ(lastAsked("/list_orders")["filter"], R"({"status":"3,4,5"})");
        EXPECT_EQ(charged(), taken);
    }
    pictureWithImages("mall unclear");
}

TEST_F(Buying, PaysOneAtATimeAndNotForAPageThatWasLeft)
{
    auto client = std::make_unique<SlowPayer>();
    auto& payer = *client;
    account::setAlipayClient(std::move(client));
    confirmOrder();
    fault("/signature", {{"hold", true}});
    screen.tapText("付款");
    ASSERT_TRUE(until([&] { return timesAsked("/signature") == 1; }));
    tapBack();
    fault("/signature");
    settle();
    EXPECT_TRUE(payer.orders.isEmpty());

    press("立即购买");
    press("付款");
    press("付款");
    ASSERT_EQ(payer.orders.size(), 1);
    EXPECT_TRUE(payer.orders[0].contains(QRegularExpression(R"(&sign="[\w%]+%3D"&sign_type="RSA"$)")));
    tapBack();
    press("立即购买");
    press("付款");
    EXPECT_TRUE(toasted("上一笔支付尚未结束"));
    payer.answer(QVariantMap{{"resultStatus", 6001}});
    EXPECT_TRUE(toasted("付款失败"));
    EXPECT_EQ(pageName(), "KROrderCreateVC");

    press("付款");  // and this one never answers
    EXPECT_EQ(payer.orders.size(), 2);
    wait(30min);
    EXPECT_TRUE(toasted("支付结果尚未确认"));
}

TEST_F(Buying, LeadsFromACancelledPaymentToTheOpenOrder)
{
    paymentsEnd("cancelled");
    confirmOrder();
    press("付款");
    EXPECT_TRUE(shows("不好意思，您未支付成功"));
    picture("mall not paid");
    tapBack();
    EXPECT_EQ(pageName(), "KRGoodsInfoVC");
    press("立即购买");
    press("付款");
    press("稍后再试");
    EXPECT_TRUE(shows("智慧服务"));

    confirmOrder();
    press("付款");
    home.call("order", {{"goods", QJsonArray{"105", "106"}}});
    press("继续支付");
    EXPECT_TRUE(shows("合计 ￥24.9"));
    pictureWithImages("mall unpaid orders");
    const auto payFirst = [&] {
        screen.tap({240, 112 + 40 + 2 * 70 + 44 + 20});
        wait(500ms);
        EXPECT_TRUE(shows("￥24.90"));
        press("付款");
    };
    timesAsked("");
    payFirst();
    press("继续支付");
    EXPECT_EQ(stack().viewControllers().size(), 2u);
    paymentsEnd("paid");
    payFirst();
    EXPECT_TRUE(shows("付款成功"));
    EXPECT_EQ(charged(), "24.90");
    EXPECT_EQ(timesAsked("/buy_goods"), 0);
}

TEST_F(Buying, PagesShowsAndDeletesOrders)
{
    for (int more = 0; more < 9; ++more)
        home.call("order", {{"goods", QString::number(101 + more)}, {"paid", true}});
    openPage("MyOrderListVC");
    EXPECT_EQ(sections(), 10);
    pictureWithImages("mall paid orders");
    scrollToEnd();
    EXPECT_EQ(sections(), 12);
    press("演示");
    EXPECT_TRUE(shows("服务演示"));
    pictureWithImages("mall demo");
    wait(2min);
    timesAsked("");
    tapBack();
    settle();
    EXPECT_EQ(sections(), 12);
    EXPECT_EQ(timesAsked("/list_orders"), 2) << "each page once";
    pullDown();
    settle();
    wait(1s);
    EXPECT_EQ(sections(), 10);

    // A further page that comes after a newer first one is dropped.
    fault("/list_orders", {{"hold", true}, {"times", 1}});
    timesAsked("");
    auto& table = *all<ui::TableView>().last();
    table.setContentOffset(table.maximumOffset());
    screen.drag({160, 400}, {160, 300});
    ASSERT_TRUE(sees([&] { return timesAsked("/list_orders") == 1; }));
    pullDown();
    ASSERT_TRUE(sees([&] { return !all<ui::RefreshHeader>().last()->isRefreshing(); }));
    fault("/list_orders");
    settle();
    EXPECT_EQ(sections(), 10);

    screen.tap({205, 88});
    wait(500ms);
    settle();
    wait(1s);
    ASSERT_EQ(sections(), 1);
    tap("删除");
    picture("mall delete order");
    press("取消");
    fault("/delete_orders", {{"status", 502}, {"times", 1}});
    tap("删除");
    press("确定");
    EXPECT_TRUE(toasted("网络请求失败"));
    EXPECT_EQ(sections(), 1);
    tap("删除");
    press("确定");
    EXPECT_TRUE(toasted("删除成功!"));
    EXPECT_TRUE(shows("暂无数据"));
    EXPECT_EQ(orders().size(), 12);
}

TEST_F(Buying, SaysThatTheOrdersAreOld)
{
    const QString notice = "加载失败，点击重试";
    openPage("MyOrderListVC");
    const int before = sections();
    tapBack();
    home.call("order", {{"goods", "106"}, {"paid", true}});
    home.setGate("https", {.refuse = true});
    for (const bool isStored : {true, false}) {
        if (!isStored)
            cloud::ZuvoSdkCache::clearReplies();
        openPage("MyOrderListVC");
        EXPECT_TRUE(sections() == (isStored ? before : 0) && shows(notice) && !shows("暂无"));
        picture(isStored ? "mall old orders" : "mall unread orders");
        if (isStored)
            tapBack();
    }
    home.setGate("https", {});
    press(notice);
    EXPECT_TRUE(sections() == before + 1 && !shows(notice));
}

TEST_F(Buying, MovesNoOrderWhenFurtherOnesCannotBeRead)
{
    for (int more = 0; more < 25; ++more)
        home.call("order", {{"goods", "106"}});
    openPage("MyOrderListVC", false);
    auto& table = *all<ui::TableView>().last();
    for (const int count : {20, 26}) {
        fault("/list_orders", {{"status", 502}, {"hold", true}});
        timesAsked("");
        table.setContentOffset(table.maximumOffset());
        screen.drag({160, 400}, {160, 300});
        ASSERT_TRUE(until([&] { return timesAsked("/list_orders") == 1; }));
        wait(3s);
        const auto place = table.contentOffset();
        fault("/list_orders");
        settle();
        EXPECT_EQ(table.contentOffset(), place);
        press("加载失败，点击重试");
        EXPECT_EQ(sections(), count);
    }
}

TEST_F(Buying, ReadsAllLoadedOrdersAgainInPlace)
{
    for (int more = 0; more < 15; ++more)
        home.call("order", {{"goods", "106"}});
    openPage("MyOrderListVC", false);
    scrollToEnd();
    ASSERT_EQ(sections(), 16);
    auto& table = *all<ui::TableView>().last();
    const auto wake = [&] {
        wait(1s);
        timesAsked("");
        platform::notify(platform::phonenotice::didEnterBackground);
        platform::notify(platform::phonenotice::willEnterForeground);
        wait(1s);
        settle();
    };
    const auto end = table.maximumOffset();
    table.setContentOffset(end);
    fault("/list_orders", {{"status", 502}});
    wake();
    fault("/list_orders");
    EXPECT_EQ(table.contentOffset(), end);
    wake();
    table.setContentOffset({0, 2000});
    const auto drawn = table.subviews();
    wake();
    EXPECT_EQ(timesAsked("/list_orders"), 2);
    EXPECT_TRUE(table.subviews() == drawn) << "there was nothing new";

    home.call("deleteOrder", {{"order", orders().last()["id"]}});
    fault("/list_orders", {{"status", 502}});
    wake();
    EXPECT_TRUE(sections() == 16 && shows("加载失败，点击重试"));
    fault("/list_orders");
    wait(10s);
    settle();
    EXPECT_TRUE(sections() == 15 && !shows("加载失败"));
    EXPECT_EQ(table.contentOffset().y(), 2000);
    EXPECT_EQ(toasts(), QStringList());

    // The other list is put off until it is looked at.
    timesAsked("");
    const auto lookAt = [&](double x) {
        screen.tap({x, 88});
        wait(1s);
        settle();
        return timesAsked("/list_orders");
    };
    EXPECT_EQ(lookAt(115), 1);
    wake();
    EXPECT_EQ(timesAsked("/list_orders"), 1);
    EXPECT_EQ(lookAt(205), 2);
    EXPECT_EQ(lookAt(115), 0);
    EXPECT_EQ(table.contentOffset().y(), 2000);
}

TEST_F(Buying, KeepsNoOrderThatHasGone)
{
    home.call("order", {{"goods", "106"}});
    home.call("order", {{"goods", "106"}});
    openPage("MyOrderListVC", false);
    for (int left = 3; const bool wasLost : {true, false}) {
        ASSERT_EQ(sections(), left--);
        if (wasLost)
            fault("/delete_orders", {{"cut", true}, {"times", 1}});
        else
            home.call("deleteOrder", {{"order", orders().last()["id"]}});
        screen.tap({80, 112 + 174});  // of the newest
        wait(500ms);
        press("确定");
        EXPECT_TRUE(toasted(wasLost ? "网络请求失败" : "记录不存在"));
        EXPECT_EQ(sections(), left);
        wait(500ms);  // who sees the rows close up aims anew
    }
}

TEST_F(Buying, SkipsNoOrderAfterADeletion)
{
    for (int more = 0; more < 20; ++more)
        home.call("order", {{"goods", "106"}});
    openPage("MyOrderListVC", false);
    const auto deleteOne = [&] {
        tap("删除");
        press("确定");
        EXPECT_TRUE(toasted("删除成功!"));
    };
    deleteOne();
    for (int page = 0; page < 3; ++page)
        scrollToEnd();
    EXPECT_EQ(sections(), 20);
    EXPECT_TRUE(shows("没有更多了"));

    pullDown();
    settle();
    wait(1s);
    for (int left = 10; left > 0; --left)  // when all that is loaded has gone, the rest comes by itself
        deleteOne();
    EXPECT_EQ(sections(), 10);
}

TEST_F(Buying, ListsTheRightOrdersAfterADeletionThatOvertakesAPage)
{
    for (int more = 0; more < 25; ++more)
        home.call("order", {{"goods", "106"}});
    openPage("MyOrderListVC", false);
    for (int left = 25; const bool isFurtherPage : {true, false}) {
        fault("/list_orders", {{"hold", true}, {"times", 1}});
        timesAsked("");
        auto& table = *all<ui::TableView>().last();
        if (isFurtherPage) {
            table.setContentOffset(table.maximumOffset());
            screen.drag({160, 400}, {160, 300});
        } else {
            pullDown();
        }
        ASSERT_TRUE(sees([&] { return timesAsked("/list_orders") == 1; }));
        wait(3s);
        tap("删除");
        tap("确定");
        ASSERT_TRUE(toasted("删除成功!"));
        fault("/list_orders");  // the page from before the deletion comes last
        settle();
        EXPECT_EQ(sections(), isFurtherPage ? 10 : 24) << "which are all that were loaded";
        for (int page = 0; page < 3; ++page)
            scrollToEnd();
        EXPECT_EQ(sections(), left--) << isFurtherPage;
        EXPECT_TRUE(shows("没有更多了"));
    }
}

TEST_F(Buying, DoesNotPayAgainWhatTheMallStillListsAsOpen)
{
    // While the user is in the payment application, his login ends.
    struct LongPayment : account::AlipayClient {
        void payOrder(const QString& order, const QString& scheme, Callback callback) override
        {
            AlipayClient::payOrder(order, scheme, [callback](const auto& result) {
                ::home::endSession();
                callback(result);
            });
        }
    };
    account::setAlipayClient(std::make_unique<LongPayment>());
    paymentsEnd("paid", {{"charges", false}});
    confirmOrder();
    press("付款");
    ASSERT_EQ(pageName(), "KRLoginVC");
    account::setAlipayClient(nullptr);
    logIn();
    restart();

    paymentsEnd("paid");
    openPage("MyOrderListVC", false);
    screen.tap({240, 112 + 40 + 70 + 44 + 20});
    wait(500ms);
    press("付款");
    EXPECT_TRUE(toasted("该订单已付款"));
    EXPECT_EQ(charged(), "");
}

// The first attempt took the money, and the mall hears of it late.
TEST_F(Buying, CallsNoOrderUnpaidUntilItsPaymentIsClear)
{
    for (const char* outcome : {"cancelled", "unclear"}) {
        paymentsEnd(outcome, {{"later", true}});
        confirmOrder();
        press("付款");
    }
    EXPECT_EQ(charged(), "9.90");
    const auto payFirst = [&](const char* outcome) {
        paymentsEnd(outcome);
        openPage("MyOrderListVC", false);
        screen.tap({240, 112 + 174});
        wait(500ms);
        press("付款");
    };
    const auto asksToDelete = [&](int order) {
        openPage("MyOrderListVC", false);
        screen.tap({80, 112 + 204.0 * order + 174});
        wait(500ms);
        const bool asks = shows("是否删除当前订单?");
        if (asks)
            press("取消");
        return asks;
    };
    for (const char* outcome : {"cancelled", "paid"}) {  // the last is refused, since it is paid
        payFirst(outcome);
        EXPECT_TRUE(toasted("支付结果尚未确认") && pageName() == "MyOrderListVC") << outcome;
        EXPECT_TRUE(asksToDelete(1)) << "it was cancelled";
        EXPECT_FALSE(asksToDelete(0));
        EXPECT_TRUE(toasted("支付结果尚未确认，请稍后再删除"));
        passTime(home, 30min);
    }
    EXPECT_TRUE(asksToDelete(0)) << "an hour after the first attempt";
    payFirst("cancelled");
    EXPECT_TRUE(shows("不好意思，您未支付成功"));
}
