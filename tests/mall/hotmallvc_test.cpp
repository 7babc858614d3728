#include "mall/hotmallvc.h"
#include "platform/settings.h"
#include "support/application.h"
#include "support/httpserver.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/loadingview.h"

#include <QPointer>
#include <QProcess>
#include <QScopeGuard>
#include <QTcpServer>

using mall::HotMallVC;

namespace {

struct OutsideShop : ApplicationTest {
    // The engine's processes are slow to start on a busy machine.
    static bool soon(const std::function<bool()>& condition)
    {
        for (int round = 0; round < 12; ++round) {
            if (until(condition))
                return true;
        }
        return false;
    }
    // Each time something waits for the server, which is asked again.
    static void changeAddresses(const HttpServer& server)
    {
        ASSERT_TRUE(soon([&] { return server.connections > 0; }));
        for (const char* change : {"add", "del"}) {
            const int before = server.connections;
            ASSERT_EQ(QProcess::execute("ip", {"addr", change, "10.99.0.1/24", "dev", "home"}), 0);
            EXPECT_TRUE(soon([&] { return server.connections > before; })) << change;
        }
    }
    // Though an address comes while a page waits for its picture, nothing is asked for twice.
    static void expectLoadedOnce(HttpServer& shop, const QPointer<QTcpSocket>& picture,
                                 const char* lastRequest)
    {
        ASSERT_TRUE(soon([&] { return picture; }));
        ASSERT_EQ(QProcess::execute("ip", {"addr", "add", "10.99.0.1/24", "dev", "home"}), 0);
        const auto end = qScopeGuard(
            [] { EXPECT_EQ(QProcess::execute("ip", {"addr", "del", "10.99.0.1/24", "dev", "home"}), 0); });
        HttpServer::reply(*picture, "200 OK", "");
        ASSERT_TRUE(soon([&] { return shop.requests.last().startsWith(lastRequest); }));
        EXPECT_EQ(shop.requests.size(), 4);
    }
    static void show(QTcpSocket& line, const QByteArray& page)
    {
        HttpServer::reply(line, "200 OK", R"(<!doctype html><link rel="icon" href="data:,">)" + page,
                          "Content-Type: text/html\r\n");
    }
    bool paints(QPoint place, unsigned color)
    {
        return soon([&] { return screen.picture(1).pixelColor(place) == ui::rgb(color); });
    }
};

}  // namespace

TEST_F(OutsideShop, ShowsTheShopAndLeadsBack)
{
    openDevice("多联感应器");
    tap("商城");
    ASSERT_TRUE(soon([&] { return !all<ui::WebView>().first()->isLoading(); }));
    wait(500ms);
    EXPECT_TRUE(all<ui::ZuvoLoadingView>().isEmpty());
    EXPECT_TRUE(paints({310, 70}, 0x00AAEE));
    EXPECT_TRUE(paints({14, 240}, 0x5B8DEF));
    picture("outside shop");
    tapRight();
    EXPECT_EQ(stack().viewControllers().size(), 2u);
    tapBack();
    EXPECT_EQ(pageName(), "KRMainVC");

    platform::changeSetting("certificates", QJsonArray());  // now it could be anybody's
    stack().push(std::make_shared<HotMallVC>(HotMallVC::Argument{nullptr, HotMallVC::tabType}));
    std::optional<bool> isLoaded;
    all<ui::WebView>().first()->didEndLoad = [&](bool loaded) { isLoaded = loaded; };
    wait(500ms);
    EXPECT_TRUE(soon([&] { return isLoaded.has_value(); }) && !*isLoaded);
    tapBack();
}

TEST_F(OutsideShop, GoesOnAskingForItsGoodsAndKnowsItsCustomerUntilItIsLeft)
{
    HttpServer shop;
    shop.answer = [](QTcpSocket& line) {
        HttpServer::reply(line, "200 OK", R"(<!doctype html><link rel="icon" href="data:,"><script>
onload = () => setTimeout(() => fetch('/goods'), 1000);
</script>)",
                          "Content-Type: text/html\r\nSet-Cookie: basket=1\r\n");
    };
    startAtHome();
    platform::changeSetting("shop.page", shop.url());
    for (int visit = 1; visit <= 2; ++visit) {
        openPage("HotMallVC", HotMallVC::Argument{nullptr, HotMallVC::tabType});
        ASSERT_TRUE(soon([&] { return shop.requests.size() == 2 * visit; }));
        EXPECT_FALSE(shop.requests[2 * visit - 2].contains("basket=1"));
        EXPECT_TRUE(shop.requests.last().startsWith("GET /goods"));
        EXPECT_TRUE(shop.requests.last().contains("basket=1"));
        tapBack();
    }
}

TEST_F(OutsideShop, SaysThatItTakesTooLongAndOffersToAddADevice)
{
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    startAtHome();
    platform::changeSetting("shop.page", QStringLiteral("http://127.0.0.1:%1/").arg(silent.serverPort()));
    openPage("HotMallVC", HotMallVC::Argument{nullptr, 0});
    EXPECT_EQ(all<ui::ZuvoLoadingView>().size(), 1);
    wait(16s);
    EXPECT_TRUE(toasted("请求超时"));
    tapBack();  // the logo
    EXPECT_EQ(pageName(), "HotMallVC");
    tapRight();
    EXPECT_EQ(pageName(), "KROneKeyVC");
}

TEST_F(OutsideShop, IsAskedForAgainWhenAnAddressOfThisMachineComesOrGoes)
{
    HttpServer shop;  // it answers nobody who begins a secure line
    startAtHome();
    platform::changeSetting("shop.page", shop.url().replace("http:", "https:"));
    openPage("HotMallVC", HotMallVC::Argument{nullptr, 0});
    changeAddresses(shop);
    wait(30s);
    EXPECT_EQ(toasts(), QStringList("请求超时"));
}

TEST_F(OutsideShop, IsAskedForAgainWhenThatTookOnlyAPartOfIt)
{
    HttpServer shop, goods;  // the second one answers nobody who begins a secure line
    shop.answer = [script = goods.url().replace("http:", "https:").toUtf8()](QTcpSocket& line) {
        HttpServer::reply(
            line, "200 OK",
            R"(<!doctype html><link rel="icon" href="data:,"><script src=")" + script + R"("></script>)",
            "Content-Type: text/html\r\n");
    };
    startAtHome();
    platform::changeSetting("shop.page", shop.url());
    openPage("HotMallVC", HotMallVC::Argument{nullptr, 0});
    changeAddresses(goods);
}

TEST_F(OutsideShop, IsNotAskedForAgainOnceItHasLedOnByItself)
{
    HttpServer shop;
    QPointer<QTcpSocket> picture;
    shop.answer = [&](QTcpSocket& line) {
        const auto path = shop.requests.last().split(' ')[1];
        if (path == "/")
            show(line,
                 "<img src=/picture><script>onload = () => setTimeout(() => location = '/offers', 500)"
                 "</script>");
        else if (path == "/offers")
            show(line, "<script>setTimeout(() => fetch('/goods'), 3000)</script>");
        else if (path == "/picture")
            picture = &line;
    };
    startAtHome();
    platform::changeSetting("shop.page", shop.url());
    openPage("HotMallVC", HotMallVC::Argument{nullptr, 0});
    expectLoadedOnce(shop, picture, "GET /goods");
}

TEST_F(OutsideShop, TakesAnOrderOnceThatOpensAWindow)
{
    HttpServer shop;
    QPointer<QTcpSocket> picture;
    shop.answer = [&](QTcpSocket& line) {
        const auto path = shop.requests.last().split(' ')[1];
        if (path == "/")
            show(line,
                 R"(<a href="/order" target="_blank" style="position:fixed;inset:0;background:#00f"></a>)");
        else if (path == "/order")
            show(line,
                 "<img src=/picture><script>onload = () => setTimeout(() => fetch('/paid'), 3000)</script>");
        else if (path == "/picture")
            picture = &line;
    };
    startAtHome();
    platform::changeSetting("shop.page", shop.url());
    openPage("HotMallVC", HotMallVC::Argument{nullptr, 0});
    ASSERT_TRUE(soon([&] { return !shop.requests.isEmpty() && !all<ui::WebView>().first()->isLoading(); }));
    wait(500ms);
    ASSERT_TRUE(paints({160, 300}, 0x0000FF));
    screen.tap({160, 300});
    expectLoadedOnce(shop, picture, "GET /paid");
}

TEST_F(OutsideShop, CanBeLeftWhileItLoads)
{
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    openDevice("多联感应器");
    platform::changeSetting("shop.page", QStringLiteral("http://127.0.0.1:%1/").arg(silent.serverPort()));
    screen.tap(*screen.find("商城"));
    EXPECT_EQ(all<ui::ZuvoLoadingView>().size(), 1) << "before the engine starts";
    wait(500ms);
    ASSERT_TRUE(soon([&] { return all<ui::WebView>().first()->isLoading(); }));
    picture("outside shop loading");
    tapBack();
    EXPECT_EQ(pageName(), "KRMainVC");
    wait(30s);
    EXPECT_TRUE(toasts().isEmpty());
}

TEST_F(OutsideShop, SaysNothingOverThePageThatCoversIt)
{
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    startAtHome();
    platform::changeSetting("shop.page", QStringLiteral("http://127.0.0.1:%1/").arg(silent.serverPort()));
    openPage("HotMallVC", HotMallVC::Argument{nullptr, 0});
    tapRight();
    EXPECT_EQ(pageName(), "KROneKeyVC");
    wait(30s);
    EXPECT_TRUE(toasts().isEmpty());
}
