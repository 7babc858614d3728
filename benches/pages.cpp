// From the finger that leaves the glass to the first whole picture of the page that it opens. Everything that
// can be tapped is tapped, from the main page on, and each page is timed whenever it opens, also the first
// time in the life of the process. Where tapping around doesn't lead, a way is written down; a page class
// that neither reaches is a miss. With an argument every page gets a line.
#include "ui/kit/pages.h"
#include "adding/flowtest.h"
#include "app/krhomevc.h"
#include "app/krmainvc.h"
#include "benches/report.h"
#include "camera/media/renderer.h"
#include "camera/ui/events/cmeventlistvc.h"
#include "camera/ui/videolist/krvideolistvc.h"
#include "camera/ui/videolist/players.h"
#include "home/datacache.h"
#include "linkage/ui/startpage.h"
#include "platform/files.h"
#include "platform/http.h"
#include "platform/typename.h"
#include "screens/openpage.h"
#include "stranger/pagelist.h"
#include "support/application.h"
#include "ui/kit/control.h"
#include "ui/kit/gridview.h"
#include "ui/kit/tablecell.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QApplication>
#include <QDeadlineTimer>

#include <fstream>
#include <map>
#include <thread>

namespace {

// In milliseconds, without the time in which other programs kept this thread from the processor.
double ownTime()
{
    double running = 0, queued = 0;
    std::ifstream("/proc/thread-self/schedstat") >> running >> queued;
    return (double(std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count()) -
            queued) /
           1e6;
}

double timeOf(const std::function<void()>& deed)
{
    const double begin = ownTime();
    deed();
    return ownTime() - begin;
}

using Times = std::map<std::string, double>;  // the longest of each page

struct Findings {
    Times atOnce, afterAnswer;  // some pages are opened by the answer to what the tap has asked
    QSet<QString> classes;      // of those pages, and of the pages inside them
};

// Opens pages in a home of its own, and notes their times.
class Stopwatch : public FlowTest {
public:
    explicit Stopwatch(Findings& findings) : findings_(findings) {}

protected:
    // For how long a page is waited for: while the cloud is being asked, or until it comes.
    enum class Next { MayCome, MustCome };

    void goToMain()
    {
        if (!stack().existViewController("KRMainVC"))
            startAtHome();  // a tap has ended the session
        screen.window().showOnlyRootPage();
        stack().popToMain(false);
        app::KRMainVC::shared()->setSelectedIndex(0);
        wait(500ms);
    }

    // Of tabs and stacks, the page that is on top.
    static ui::Controller& shownPage()
    {
        auto* shown = &page();
        while (dynamic_cast<ui::TabController*>(shown) || dynamic_cast<ui::NavigationController*>(shown))
            shown = shown->shownChildren().at(0).get();
        return *shown;
    }

    bool opens(const ui::View& view, Next expected = Next::MayCome)
    {
        for (auto* above = view.superview(); above; above = above->superview()) {
            if (auto* list = dynamic_cast<ui::ScrollView*>(above))
                list->scrollToRect(view.convertTo(*above, view.bounds()), false);
        }
        return opens(view.toWindow().map(view.bounds().center()), expected);
    }

    bool opens(QPointF place, Next expected)
    {
        screen.press(place);
        wait(50ms);
        return comesBy([this] { screen.release(); }, expected);
    }

    // Whether another page comes. Its requests to the cloud are answered on return. Of the wait for an answer
    // the main loop's turns count, and not the pauses between them.
    bool comesBy(const std::function<void()>& deed, Next expected = Next::MayCome)
    {
        const auto before = shownPage().shared_from_this();
        const auto hasCome = [&] { return &shownPage() != before.get(); };
        double time = timeOf(deed);
        const bool isAtOnce = hasCome();
        for (const QDeadlineTimer patience(5s); !hasCome(); std::this_thread::sleep_for(1ms)) {
            time += timeOf([this] { QCoreApplication::processEvents(), wait(0ms); });
            const bool isAwaited = expected == Next::MustCome || platform::requestsUnderWay() > 0;
            if (!hasCome() && (!isAwaited || patience.hasExpired()))
                return wait(500ms), false;
        }
        note(shownPage(), time + timeOf([this] { paint(); }), isAtOnce);
        noteClasses(page());

        for (int step = 0; step < 3; ++step) {  // a page reads in steps: a status, then the values
            wait(600ms);
            settle();
        }
        for (int guides = 0; guides < 3 && screen.find("知道了"); ++guides)
            tap("知道了");
        return true;
    }

    void paint()
    {
        screen.window().layoutIfNeeded();
        page().view()->snapshot(2);
    }

    void note(const ui::Controller& shown, double time, bool isAtOnce = true)
    {
        auto& longest =
            (isAtOnce ? findings_.atOnce : findings_.afterAnswer)[shown.className().toStdString()];
        longest = std::max(longest, time);
        noteClasses(shown);
    }

private:
    void TestBody() override {}

    void noteClasses(const ui::Controller& shown)
    {
        findings_.classes += platform::shortName(typeid(shown));
        for (const auto& child : shown.shownChildren())
            noteClasses(*child);
    }

    Findings& findings_;
};

class Walk : public Stopwatch {
public:
    using Stopwatch::Stopwatch;

    void tapAround()
    {
        startAtHome();
        screen.picture();
        explore([this] { return goToMain(), true; });
        for (const auto* tab : {"商城", "我的"})
            explore([=, this] { return goToMain(), opens(*screen.find(tab)); });
        const auto devices = home::KRDataCache::sharedInstance().endpoint_all();
        for (int index = 0; index < devices.size(); ++index) {
            explore([=, this] {
                goToMain();
                auto& grid = app::KRMainVC::sharedInstance().home().grid();
                grid.setContentOffset(
                    {0, std::min(index / 3 * app::DeviceTile::size.height(), grid.maximumOffset().y())});
                const auto* tile = screen.find(devices[index]->alias());
                return tile && opens(*tile);
            });
        }
        // What only other homes, other users or longer ways lead to.
        const auto named = stranger::furtherPages();
        for (const auto& [name, argument] : named.asKeyValueRange())
            enter([name = name, argument = argument] { stack().push(ui::makePage(name, argument)); });
        for (const auto& name : stranger::flowSteps())
            enter([&] { stranger::openFlowStep(name, page()); });
        enter([] { stack().push(ui::makePage("KRLoginVC")); });
    }

private:
    using Way = std::function<bool()>;  // leads to a page from anywhere

    void enter(const std::function<void()>& open)
    {
        explore([&] { return goToMain(), comesBy(open); });
    }

    QList<ui::View*> targets()
    {
        auto views = all<ui::View>();
        views.removeIf([](ui::View* view) {
            return !dynamic_cast<ui::Control*>(view) && !dynamic_cast<ui::TableViewCell*>(view) &&
                   !dynamic_cast<ui::GridCell*>(view);
        });
        return views;
    }

    void explore(const Way& way)
    {
        if (!way())
            return;
        const auto name = shownPage().className();
        if (!explored_.insert(name).second)
            return;
        auto views = targets();
        for (int index = 0; index < views.size(); ++index) {
            const auto count = all<ui::View>().size();
            const auto tapIt = [=, this] {
                const auto now = targets();
                return index < now.size() && opens(*now[index]);
            };
            if (tapIt() && !explored_.contains(shownPage().className()))
                explore([&] { return way() && tapIt(); });
            const bool isAsBefore = shownPage().className() == name && all<ui::View>().size() == count;
            if (!isAsBefore && !way())
                return;
        }
    }

    std::set<QString> explored_;
};

// The ways that need more than tapping around. Each go leads to another page.
class Ways : public Stopwatch {
public:
    using Stopwatch::Stopwatch;

    void goAll()
    {
        startAtHome();
        for (const auto way :
             {&Ways::camera, &Ways::clips, &Ways::tapSensor, &Ways::linkages, &Ways::ordering,
              &Ways::renewing, &Ways::firmware, &Ways::foundHub, &Ways::hubGuide}) {
            goToMain();
            (this->*way)();
        }
    }

private:
    void go(const std::shared_ptr<ui::Controller>& page)
    {
        comesBy([&] { stack().push(page); });
    }
    void go(const QString& text)
    {
        if (!sees([&] { return screen.find(text) != nullptr; }) || !opens(*screen.find(text), Next::MustCome))
            lost(text);
    }
    const ui::View* shownRow(int row)  // waits for it
    {
        return sees([&] { return all<ui::TableViewCell>().size() > row; })
                   ? all<ui::TableView>().last()->cellForRow({0, row}).get()
                   : nullptr;
    }
    void goByRow(int row)
    {
        if (const auto* cell = shownRow(row); !cell || !opens(*cell, Next::MustCome))
            lost("a row");
    }
    void goRight()
    {
        if (!opens(QPointF(294, 42), Next::MustCome))
            lost("the right button");
    }
    void lost(const QString& step)
    {
        qWarning("No page comes by %s on %s: %s", qUtf8Printable(step), qUtf8Printable(pageName()),
                 qUtf8Printable(texts().join('|')));
    }
    void goToDevice(const QString& name) { go(screens::pageOfDevice(device(name))); }
    void back()
    {
        tapBack();
        settle();
    }
    // A row of clips downloads at the first tap, and plays at the second.
    void goByClip(const QString& name, int row)
    {
        if (const auto* cell = shownRow(row))
            tap(*cell);
        sees([&] { return !clipsOf(name).empty(); });
        wait(1s);
        goByRow(row);
    }
    std::vector<camera::CMRecord> clipsOf(const QString& name)
    {
        return camera::CMRecord::recordsWithEp(device(name)->epId()).value();
    }

    void camera()
    {
        const QString name = "门口摄像头";
        const auto open = [&] {
            goToMain();
            goToDevice(name);
            sees([] { return page<camera::CMEventListVC>().online(); });
        };
        open();
        opens(*pageView<camera::CMEventListView>().liveBtn, Next::MustCome);
        open();
        goByClip(name, 1);
        open();
        goRight();
        go("定时推送");
        goRight();
        open();
        goRight();
        go("TF卡记录");
        goByRow(0);
        goToMain();
        go(std::make_shared<camera::MyGLViewController>());  // the live page makes it for its first picture
    }

    void clips()
    {
        const QString name = "车库摄像头";
        goToDevice(name);
        goByClip(name, 0);
        goToMain();
        goToDevice(name);
        const auto file = clipsOf(name).at(0).localUrl;
        std::shared_ptr<camera::MoviePlayViewController> movie;  // no tap opens it, and it lies on the list
        const double time = timeOf([&] {
            movie = std::make_shared<camera::MoviePlayViewController>(platform::insideDocuments(file));
            page<camera::KRVideoListVC>().showMovie(movie);
            paint();
        });
        note(*movie, time);
    }

    void tapSensor()
    {
        goToDevice("敲敲");
        goRight();
        go("消息记录");
    }

    void linkages()
    {
        go(std::make_shared<linkage::SLLinkageAddVC>());  // no tap opens it
        goByRow(0);
        go("步骤一：设置启动条件");
        go("时间条件");
    }

    void ordering()
    {
        for (const auto* text : {"商城", "视频云存储", "立即购买", "付款"})
            go(text);
    }

    void renewing()
    {
        home.call("order", {{"goods", "103"}, {"sku", 0}, {"paid", true}});
        go(ui::makePage("MyBillsListVC"));
        go("视频云存储");
        tap("完成");
        go("确认");
        go("续费");
    }

    void firmware()
    {
        home.call("offerFirmware",
                  {{"hub", hub}, {"endPoint", device("敲敲")->epId()}, {"version", "2.0.0"}});
        sees([this] {
            hear(hub);
            return KovraConfigSDK::sharedConfigSDK().getBroadcastWithId(hub)->gwVerFlag > 0;
        });
        go(ui::makePage("KRDeviceUpdateVC"));
        tap("敲敲");
        go("确定");
    }

    void foundHub()
    {
        find({unbox("readyHub", {{"alias", "阁楼主机"}})});
        goToMain();  // without the popup that offers it
        go(ui::makePage("PrepareGatewayVC"));
        go("阁楼主机");
    }

    void hubGuide()
    {
        const auto countDown = [this](const QString& id, const QString& password) {
            goToMain();
            join();
            go(ui::makePage("ZuvoMiniGWStep1VC"));
            go("下一步");
            home.call("joinHub", {{"hub", id}});
            sees([] { return home::currentWifiSSID() != homeWifi; });
            go("下一步");
            fill("请输入密码", password);
            tap("初始化主机");
            comesBy([this] { wait(3s); }, Next::MustCome);
        };
        const auto id = unbox("hub", {{"alias", "迷你主机"}});
        countDown(id, wifiPassword);
        sees([] { return home::currentWifiSSID() == homeWifi; });
        find({id});
        wait(500ms);
        go("添加 迷你主机");

        countDown(unbox("hub"), "wrong");
        wait(85s);
        comesBy([this] { wait(6s); }, Next::MustCome);
    }
};

void report(const Times& byPage, const std::string& kind, bool listsAll)
{
    constexpr double most = 50;
    std::vector<std::pair<double, std::string>> times;
    for (const auto& [name, time] : byPage)
        times.emplace_back(time, name);
    std::ranges::sort(times);
    if (times.empty())
        return bench::reportMiss("no page opens " + kind);
    bench::reportAtMost(std::to_string(times.size()) + " pages that open " + kind + ", median",
                        {times[times.size() / 2].first, "ms"}, most);
    for (const auto& [time, name] : times) {
        if (name == times.back().second)
            bench::reportAtMost("the slowest of them: " + name, {time, "ms"}, most);
        else if (listsAll || time > most)
            bench::reportAtMost(name, {time, "ms"}, most);
    }
}

}  // namespace

int main(int argc, char** argv)
{
    simulator::enterNetwork();
    QApplication application(argc, argv);
    Findings found;
    Walk(found).tapAround();
    Ways(found).goAll();

    report(found.atOnce, "at the tap", argc > 1);
    report(found.afterAnswer, "on an answer", argc > 1);
    for (const auto& name : stranger::pageClasses()) {
        if (!found.classes.contains(name))
            bench::reportMiss("not reached: " + name.toStdString());
    }
}
