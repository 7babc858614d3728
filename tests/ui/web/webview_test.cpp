#include "ui/kit/webview.h"
#include "platform/modules.h"
#include "support/httpserver.h"
#include "support/loop.h"
#include "support/screen.h"
#include "ui/kit/textfield.h"

#include <QApplication>
#include <QKeyEvent>
#include <QStyleHints>
#include <QWidget>

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// As on many desks, the screen's pixels are smaller than the window's.
[[maybe_unused]] const bool isFine = qputenv("QT_SCALE_FACTOR", "1.25");

const QByteArray shop = R"(<!doctype html><meta charset="utf-8"><link rel="icon" href="data:,">
<body style="margin:0">
<form action="/find"><input name="q" style="display:block;height:60px;width:300px"></form>
<a href="/next" style="display:block;height:500px;background:#00f;color:#fff">商品</a>
<div style="height:1500px;background:#f00"></div>)";

class WebViewTest : public testing::Test {
protected:
    WebViewTest()
    {
        server.answer = [this](QTcpSocket& line) {
            HttpServer::reply(line, "200 OK", page, "Content-Type: text/html\r\nSet-Cookie: seen=1\r\n");
        };
        web->didStartLoad = [this] { heard << "start"; };
        web->didEndLoad = [this](bool loaded) { heard << (loaded ? "loaded" : "failed"); };
    }

    // The engine's processes are slow to start on a busy machine.
    static bool soon(const std::function<bool()>& condition) { return until(condition, 60s); }
    bool shows(QPoint place, const QColor& color)
    {
        return soon([&] { return screen.picture(1).pixelColor(place) == color; });
    }
    void open(const QByteArray& more = {})
    {
        page += more;
        web->load(QUrl(server.url()));
        ASSERT_TRUE(soon([&] { return heard.size() == 2; }));
        ASSERT_EQ(heard.join(' '), "start loaded");
        ASSERT_TRUE(shows({200, 400}, Qt::blue));
    }

    Screen screen;
    HttpServer server;
    QByteArray page = shop;
    QStringList heard;
    const std::shared_ptr<ui::WebView> web = screen.window().add<ui::WebView>(QRectF(0, 64, 320, 504));
};

TEST_F(WebViewTest, IsScrolledAndTapped)
{
    open(R"(<script>
onbeforeunload = event => event.returnValue = 'Stay!';
let told;
ontouchmove = event => told ||= fetch('/moved?' + event.touches[0].clientX);
</script>)");
    screen.save("web view");
    screen.drag({160, 500}, {160, 200}, 3s);
    ASSERT_TRUE(shows({200, 340}, Qt::red));
    EXPECT_TRUE(shows({200, 300}, Qt::blue)) << "the page follows the finger";
    ASSERT_TRUE(soon([&] { return server.requests.size() == 2; }));
    EXPECT_TRUE(server.requests.last().startsWith("GET /moved?160 ")) << "a drag is no tap";

    screen.wait(3s);  // it comes to rest
    screen.tap({160, 100});
    ASSERT_TRUE(soon([&] { return heard.size() == 4; }));
    EXPECT_TRUE(server.requests.last().startsWith("GET /next"));
    EXPECT_TRUE(server.requests.last().contains("seen=1"));
}

TEST_F(WebViewTest, IsScrolledByTheWheelWhereThePointerIs)
{
    open(R"(<div id="list" style="position:fixed;inset:0 75% 0 0;overflow:auto;background:#0f0">
<div style="height:2000px"></div></div><script>list.onscroll = () => fetch('/scrolled');</script>)");
    screen.window().turnWheel({40, 400}, {0, -40});
    EXPECT_TRUE(soon([&] { return server.requests.size() == 2; }));
}

TEST_F(WebViewTest, TakesKeys)
{
    open(R"(<script>
const q = document.forms[0].q, next = q.cloneNode();
next.name = 'next';
q.after(next, document.createElement('button'));
q.addEventListener('compositionend', () => document.links[0].style.background = '#f00');
</script>)");
    screen.tap({100, 90});
    ASSERT_TRUE(soon([&] { return web->isFirstResponder(); }));
    screen.type("a");
    screen.compose("灯");
    screen.tap({100, 150});
    EXPECT_TRUE(shows({200, 400}, Qt::red));
    screen.commit("灯");  // some input methods hand it over when they are reset
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {}, "\r");
    web->keyboardEvent(enter);
    ASSERT_TRUE(soon([&] { return server.requests.size() == 2; }));
    EXPECT_TRUE(server.requests.last().startsWith("GET /find?q=a%E7%81%AF&next= "))
        << server.requests.last().data();
}

TEST_F(WebViewTest, KeepsWhatIsComposedWhenAnotherPlaceIsTouchedOrEdited)
{
    open(R"(<script>
const q = document.forms[0].q;
q.addEventListener('compositionend', () => setTimeout(() => fetch('/composed?' + q.value)));
</script>)");
    QGuiApplication::styleHints()->setMouseDoubleClickInterval(1);  // the taps below aren't that quick
    const auto field = screen.window().add<ui::TextField>(QRectF(0, 20, 320, 40));
    const auto isComposed = [&](const QString& text) {
        return soon([&] {
            return server.requests.last().startsWith("GET /composed?" + QUrl::toPercentEncoding(text) + ' ');
        });
    };
    screen.tap({100, 90});
    ASSERT_TRUE(soon([&] { return web->isFirstResponder(); }));
    screen.compose("灯");
    screen.press({160, 10});
    EXPECT_TRUE(isComposed("灯"));
    screen.release();

    screen.tap({100, 90});
    screen.compose("泡");
    field->becomeFirstResponder();
    screen.commit("泡");  // as some input methods do a moment later
    EXPECT_EQ(field->text(), "");
    EXPECT_TRUE(isComposed("灯泡"));
}

TEST_F(WebViewTest, KeepsOnceWhatIsComposedWhenThePageLeavesTheField)
{
    open(R"(<script>
const q = document.forms[0].q;
q.addEventListener('compositionstart', () => setTimeout(() => {
    q.blur();
    setTimeout(() => fetch('/composed?' + q.value), 1000);
}, 500));
</script>)");
    screen.tap({100, 90});
    ASSERT_TRUE(soon([&] { return web->isFirstResponder(); }));
    screen.compose("灯");
    ASSERT_TRUE(soon([&] { return server.requests.size() == 2; }));
    EXPECT_TRUE(server.requests.last().startsWith("GET /composed?%E7%81%AF "))
        << server.requests.last().data();
    EXPECT_FALSE(web->isFirstResponder());
}

// The page goes on to another field while something is composed: what it does before, and what stands in the
// two fields in the end.
class OtherField : public WebViewTest,
                   public testing::WithParamInterface<std::pair<const char*, const char*>> {};

TEST_P(OtherField, IsNotGivenWhatIsComposedAgain)
{
    const auto& [before, left] = GetParam();
    open(QByteArray(R"(<script>
const q = document.forms[0].q, next = q.cloneNode();
q.after(next);
q.addEventListener('compositionstart', () => setTimeout(() => {
    )") + before +
         R"(
    next.focus();
    setTimeout(() => fetch('/left'), 500);
}, 500));
next.addEventListener('blur', () => fetch('/composed?' + (q.isConnected ? q.value : '') + '&' + next.value));
</script>)");
    screen.tap({100, 90});
    ASSERT_TRUE(soon([&] { return web->isFirstResponder(); }));
    screen.compose("灯");
    ASSERT_TRUE(soon([&] { return server.requests.size() == 2; }));
    screen.tap({315, 90});
    ASSERT_TRUE(soon([&] { return server.requests.size() == 3; }));
    EXPECT_TRUE(server.requests.last().startsWith(QByteArray("GET /composed?") + left + ' '))
        << server.requests.last().data();
}

INSTANTIATE_TEST_SUITE_P(WebView, OtherField,
                         testing::Values(std::pair("", "%E7%81%AF&"),
                                         std::pair("next.value = q.value; q.remove();", "&%E7%81%AF")));

TEST_F(WebViewTest, OpensNewWindowsInPlaceAndOnlyAfterATap)
{
    open(R"~(<iframe src="data:text/html,<script>open('').document.write('x')</script>"></iframe>
<script>
const link = document.querySelector('a');
const opens = ['', 'about:blank', 'javascript:1', 'data:text/html,x', '/advert'];
const openNext = () => { const next = open(opens.shift()); if (next) next.document.write('x'); };
openNext();
opens.unshift('');
link.removeAttribute('href');
link.onclick = () => { fetch('/tapped'); openNext(); };
</script>)~");
    for (int taps = 1; taps <= 5; ++taps) {
        EXPECT_EQ(heard.size(), 2) << "the shop stays";
        EXPECT_TRUE(shows({200, 400}, Qt::blue));
        screen.tap({160, 300});
        ASSERT_TRUE(soon([&] { return server.requests.size() > taps; }));
        EXPECT_TRUE(server.requests[taps].startsWith("GET /tapped"));
    }
    EXPECT_TRUE(soon([&] { return server.requests.last().startsWith("GET /advert"); }));
}

TEST_F(WebViewTest, PostsInPlaceWhatAFormSendsToANewWindow)
{
    open(R"~(<form target="_blank" method="post" action="/pay"><input name="order" value="7"></form>
<script>
const pay = document.forms[1];
pay.submit();
const send = [() => pay.submit(), () => pay.requestSubmit()];
document.querySelector('a').onclick = event => {
    event.preventDefault();
    send[location.pathname == '/' ? 0 : 1]();
};
</script>)~");
    EXPECT_EQ(server.requests.size(), 1) << "nobody has tapped";
    page.replace("#00f", "#0f0");  // a page that is loaded but not drawn yet ignores taps
    for (int taps = 1; taps <= 2; ++taps) {
        ASSERT_TRUE(shows({200, 400}, taps == 1 ? Qt::blue : Qt::green));
        screen.tap({160, 300});
        ASSERT_TRUE(soon([&] { return heard.size() == 2 + 2 * taps; }));
        EXPECT_TRUE(server.requests.last().startsWith("POST /pay"));
        EXPECT_TRUE(server.requests.last().endsWith("order=7"));
    }
}

TEST_F(WebViewTest, KeepsThePageWhenALinkFails)
{
    open();
    server.answer = [](QTcpSocket& line) { line.abort(); };
    screen.tap({160, 300});
    ASSERT_TRUE(soon([&] { return heard.size() == 4; }));
    EXPECT_EQ(heard.last(), "failed");
    screen.wait(1s);
    EXPECT_TRUE(shows({200, 400}, Qt::blue));
    EXPECT_TRUE(shows({310, 90}, Qt::white));
    screen.save("web view failed");
}

TEST_F(WebViewTest, RefusesWhatAPageAsksLeaveFor)
{
    open("<script>navigator.geolocation.getCurrentPosition(() => {}, () => fetch('/refused'));</script>");
    EXPECT_TRUE(soon([&] { return server.requests.size() == 2; }));
}

TEST_F(WebViewTest, AsksTheUserForThePage)
{
    page.replace("<meta ",
                 R"(<meta http-equiv="Content-Security-Policy" content="connect-src 'self'"><meta )");
    open(R"(<script>
const link = document.querySelector('a');
link.removeAttribute('href');
link.onclick = () => {
    alert('库存不足');
    fetch('/told?' + confirm('删除 50%?') + confirm('删除?') + prompt('数量 + 单位?', '1 件') + prompt('备注?'));
};
</script>)");
    screen.tap({160, 300});
    ASSERT_TRUE(soon([&] { return screen.find("库存不足"); }));
    screen.wait(1s);
    screen.save("web view alert");
    screen.tapText("确定");
    ASSERT_TRUE(soon([&] { return screen.find("删除 50%?"); }));
    screen.tapText("确定");
    ASSERT_TRUE(soon([&] { return screen.find("删除?"); }));
    screen.tapText("取消");
    ASSERT_TRUE(soon([&] { return screen.find("数量 + 单位?"); }));
    screen.type("&");
    screen.wait(1s);
    screen.save("web view prompt");
    screen.tapText("确定");
    ASSERT_TRUE(soon([&] { return screen.find("备注?"); }));
    screen.tapText("取消");
    ASSERT_TRUE(soon([&] { return server.requests.size() == 2; }));
    EXPECT_TRUE(server.requests.last().startsWith("GET /told?truefalse1%20%E4%BB%B6&null "))
        << server.requests.last().data();
}

TEST_F(WebViewTest, FitsEachPageToItsWidth)
{
    const QByteArray tellWidth = R"(<script>
let quiet;
const tell = () => fetch('/width?' + Math.round(innerWidth / 20) * 20);
onresize = () => { clearTimeout(quiet); quiet = setTimeout(tell, 500); };
onresize();
</script>)";
    const struct {
        const char *what, *content, *width;
    } pages[] = {
        {"wider than any view", R"(<div style="width:100%;padding:10px"></div>)", "320"},
        {"wide, and growing meanwhile", R"(<div id="wide" style="width:980px"></div><script>
let height = 0;
const grow = () => { wide.style.height = ++height + 'px'; if (height < 60) requestAnimationFrame(grow); };
grow();
</script>)",
         "980"},
        {"a narrow one after it", "", "320"},
        {"a low one with a menu beside it", R"~(<style>div { display: none; }</style>
<nav style="position:absolute;top:0;width:100%;height:60px;transform:translateX(100%)"></nav>)~",
         "320"},
        {"made for phones, where alone it has a menu", R"(<meta name="viewport" content="width=device-width">
<style>@media (min-width: 768px) { nav { display: none; } }</style>
<nav style="position:absolute;top:0;left:100%;width:250px;height:60px"></nav>)",
         "320"},
        {"made for phones, with a long line that runs through",
         R"(<meta name="viewport" content="width=device-width">
<style>body { overflow-x: hidden; }</style><div style="width:1500px;height:9px"></div>)",
         "320"},
        {"made for desks, though it says otherwise",
         R"(<meta name="viewport" content="width=device-width"><div style="width:980px;height:9px"></div>)",
         "980"},
        {"made for desks, with a bar beside its middle, after a sign that it loads",
         R"(<main style="width:400px;height:2000px"></main>
<nav style="position:absolute;top:0;left:50%;margin-left:500px;width:100px;height:60px" hidden></nav><script>
setTimeout(() => {
    document.querySelector('main').style.width = '980px';
    document.querySelector('nav').hidden = false;
}, 1000);
</script>)",
         "980"},
        {"with pictures side by side", R"(<div style="width:300%;height:9px"></div>)", "320"},
    };
    for (const auto& [what, content, width] : pages) {
        page = shop + content + tellWidth;
        server.requests.clear();
        web->load(QUrl(server.url()));
        const auto told = "GET /width?" + QByteArray(width) + ' ';
        const auto isTold = [&] {
            return !server.requests.isEmpty() && server.requests.last().startsWith(told);
        };
        EXPECT_TRUE(soon(isTold)) << what << ": " << server.requests.last().data();
    }
}

// A list of the page, one of a frame, and a colour field, whose dialog has no place on a phone.
TEST_F(WebViewTest, ShowsListsToChooseFromAndNoWindowBesideIt)
{
    const QByteArray list =
        R"~(<link rel="icon" href="data:,"><body style="margin:0"><select onchange="fetch('/chosen?' + value)"
style="display:block;width:300px;height:60px;background:#00f"><option>a<option>b<option>c</select>)~";
    page = list +
           R"~(<input type="color" onfocus="fetch('/color')" style="display:block;width:320px;height:60px">
<iframe style="border:0;width:320px;height:280px" srcdoc=')~" +
           QByteArray(list).replace('\'', "&#39;") + "'></iframe>";
    web->load(QUrl(server.url()));
    ASSERT_TRUE(soon([&] { return heard.size() == 2; }));
    server.requests.clear();
    auto& canvas = screen.window().canvas();
    canvas.resize(320, 568);
    canvas.show();
    canvas.activateWindow();
    for (const int top : {64, 184}) {
        ASSERT_TRUE(shows({200, top + 10}, Qt::blue));
        screen.tap(QPointF(200, top + 30));
        EXPECT_TRUE(shows({280, top + 86}, Qt::blue));
        screen.tap({310, 150});  // beside it
        EXPECT_TRUE(soon([&] { return screen.picture(1).pixelColor({280, top + 86}) != Qt::blue; }));
        screen.tap(QPointF(200, top + 30));
        EXPECT_TRUE(shows({280, top + 86}, Qt::blue));
        screen.save(QStringLiteral("web view list %1").arg(top));
        EXPECT_FALSE(QApplication::activePopupWidget()) << "it would be given each click of the mouse";
        if (top == 64) {
            screen.key(Qt::Key_Down);
            screen.key(Qt::Key_Return);
        } else {
            screen.tap(QPointF(100, top + 86));
        }
        ASSERT_TRUE(soon([&] { return !server.requests.isEmpty(); }));
        EXPECT_TRUE(server.requests.first().startsWith("GET /chosen?b"));
        const auto focusesColor = [&] {
            screen.tap({310, 150});
            return until([&] { return server.requests.size() == 2; });
        };
        ASSERT_TRUE(focusesColor() || focusesColor());  // a page that isn't drawn anew yet ignores a tap
        server.requests.clear();
    }
    canvas.hide();
    EXPECT_TRUE(soon([] {  // a dialog is closed in the loop's next turn
        return std::ranges::all_of(QApplication::topLevelWidgets(), [](const QWidget* window) {
            return !window->isVisible() || window->testAttribute(Qt::WA_DontShowOnScreen);
        });
    }));
}

TEST_F(WebViewTest, KeepsTheTimeThatIsChosenInAList)
{
    open(R"(<input type="time" value="10:20" style="position:absolute;top:0;width:300px;height:60px"><script>
const time = document.querySelector('[type=time]'), link = document.links[0];
time.oninput = () => fetch('/chosen');
link.onclick = () => link.href = '/order?' + time.value;
</script>)");
    screen.tap({285, 94});
    ASSERT_TRUE(soon([&] {
        const auto hour = screen.picture(1).pixelColor({50, 150});
        return hour != Qt::blue && hour != Qt::white;  // the chosen one is marked
    }));
    screen.tap({30, 187});
    ASSERT_TRUE(soon([&] { return server.requests.last().startsWith("GET /chosen"); }));
    screen.tap({200, 400});
    ASSERT_TRUE(shows({30, 187}, Qt::blue)) << "one tap beside the list closes it";
    screen.tap({200, 400});
    EXPECT_TRUE(soon([&] { return server.requests.last().startsWith("GET /order?11:20 "); }))
        << server.requests.last().data();
}

TEST_F(WebViewTest, TakesTheSuggestionThatIsTapped)
{
    open(R"(<datalist id="words"><option>ab<option>ac<option>ad<option>ae<option>af</datalist><script>
const q = document.forms[0].q;
q.setAttribute('list', 'words');
q.oninput = () => fetch('/typed?' + q.value);
</script>)");
    screen.tap({100, 90});  // typing would have the engine open the list twice
    ASSERT_TRUE(shows({200, 134}, Qt::white)) << "over the link below the field";
    screen.drag({100, 130}, {100, 170});
    screen.tap({100, 130});
    ASSERT_TRUE(soon([&] { return server.requests.size() == 2; }));
    EXPECT_TRUE(server.requests.last().startsWith("GET /typed?ab ")) << server.requests.last().data();
    EXPECT_TRUE(shows({200, 134}, Qt::blue));
}

TEST_F(WebViewTest, ClosesTheSuggestionsForAField)
{
    page.replace("name=\"q\"", R"(name="q" type="search" value="a" list="words")");
    open(R"(<datalist id="words"><option>aaaaaaaaaaaaaaaaaaaaaaaa</datalist><script>
document.forms[0].q.oninput = () => fetch('/cleared');
</script>)");
    const auto isOpen = [&] { return screen.picture(1).pixelColor({200, 134}) != Qt::blue; };
    ASSERT_FALSE(isOpen());
    for (int times = 1; times <= 2; ++times) {
        screen.tap({100, 90});
        ASSERT_TRUE(soon(isOpen)) << "over the link below the field";
        screen.tap({200, 400});
        ASSERT_TRUE(soon([&] { return !isOpen(); }));
    }
    screen.tap({200, 400});
    EXPECT_TRUE(soon([&] { return server.requests.size() == 2; }));
    EXPECT_TRUE(server.requests.last().startsWith("GET /next")) << server.requests.last().data();
}

TEST_F(WebViewTest, GivesUpOnASilentServer)
{
    server.answer = [](QTcpSocket&) {};
    web->load(QUrl(server.url()), 20s);
    ASSERT_TRUE(soon([&] { return !server.requests.isEmpty(); }));
    screen.wait(20s);
    EXPECT_EQ(heard.join(' '), "start failed");
}

TEST_F(WebViewTest, LetsAPageThatIsThereGoOnLoading)
{
    page += "<img src='/late'>";
    server.answer = [answer = server.answer, this](QTcpSocket& line) {
        if (server.requests.size() == 1)
            answer(line);
    };
    web->load(QUrl(server.url()), 20s);
    ASSERT_TRUE(shows({200, 400}, Qt::blue));
    screen.wait(20s);
    EXPECT_EQ(heard.join(' '), "start");
}

TEST_F(WebViewTest, SaysSoWithoutItsEngine)
{
    platform::setModulesFolder("nowhere");
    web->load(QUrl(server.url()));
    EXPECT_TRUE(soon([&] { return heard.size() == 2; }));
    platform::setModulesFolder({});
    EXPECT_EQ(heard.join(' '), "start failed");
    EXPECT_TRUE(screen.find("此设备无法显示网页"));
}

TEST_F(WebViewTest, CanBeStoppedBeforeItsEngineIsThere)
{
    web->load(QUrl(server.url()));
    web->stopLoading();
    ASSERT_TRUE(soon([&] { return heard.size() == 2; }));
    EXPECT_EQ(std::exchange(heard, {}).join(' '), "start failed");
    open();
    EXPECT_EQ(server.requests.size(), 1);
}

}  // namespace
