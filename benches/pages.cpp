// From the finger that leaves the glass to the first whole picture of the page that it opens. Everything that
// can be tapped is tapped, from the main page on, and each page is timed whenever it opens, also the first
// time in the life of the process. With an argument every page gets a line.
#include "ui/kit/pages.h"
#include "app/krhomevc.h"
#include "app/krmainvc.h"
#include "benches/report.h"
#include "home/datacache.h"
#include "stranger/pagelist.h"
#include "support/application.h"
#include "ui/kit/control.h"
#include "ui/kit/gridview.h"
#include "ui/kit/tablecell.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QApplication>

#include <fstream>
#include <map>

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

class Walk : public ApplicationTest {
public:
    using Times = std::map<std::string, double>;  // the longest of each page
    Times atOnce, afterCloud;  // some pages are opened by the answer to what the tap has asked

    void everywhere()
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

    void TestBody() override {}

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

    bool opens(const ui::View& view)
    {
        for (auto* above = view.superview(); above; above = above->superview()) {
            if (auto* list = dynamic_cast<ui::ScrollView*>(above))
                list->scrollToRect(view.convertTo(*above, view.bounds()), false);
        }
        screen.press(view.toWindow().map(view.bounds().center()));
        wait(50ms);
        return comesBy([this] { screen.release(); });
    }

    // Whether another page comes. Its requests to the cloud are answered on return.
    bool comesBy(const std::function<void()>& deed)
    {
        const auto before = shownPage().shared_from_this();
        const double begin = ownTime();
        deed();
        const bool waits = &shownPage() == before.get();
        if (waits)
            settle();
        if (&shownPage() == before.get())
            return wait(500ms), false;
        screen.window().layoutIfNeeded();
        page().view()->snapshot(2);
        auto& time = (waits ? afterCloud : atOnce)[shownPage().className().toStdString()];
        time = std::max(time, ownTime() - begin);

        for (int step = 0; step < 3; ++step) {  // a device's values are read a second after its status
            wait(600ms);
            settle();
        }
        for (int guides = 0; guides < 3 && screen.find("知道了"); ++guides)
            tap("知道了");
        return true;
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

std::vector<std::pair<double, std::string>> sorted(const Walk::Times& byPage)
{
    std::vector<std::pair<double, std::string>> times;
    for (const auto& [name, time] : byPage)
        times.emplace_back(time, name);
    std::ranges::sort(times);
    return times;
}

}  // namespace

int main(int argc, char** argv)
{
    simulator::enterNetwork();
    QApplication application(argc, argv);
    Walk walk;
    walk.everywhere();

    const auto times = sorted(walk.atOnce), late = sorted(walk.afterCloud);
    for (size_t i = 0; argc > 1 && i < times.size(); ++i)
        bench::reportAtMost(times[i].second, {times[i].first, "ms"}, 50);
    for (const auto& name : argc > 1 ? stranger::pageClasses() : QStringList()) {
        if (!walk.atOnce.contains(name.toStdString()) && !walk.afterCloud.contains(name.toStdString()))
            std::printf("not reached: %s\n", qPrintable(name));
    }
    bench::reportAtMost("from a tap to its page, median of " + std::to_string(times.size()) + " pages",
                        {times[times.size() / 2].first, "ms"}, 50);
    bench::reportAtMost("the slowest page: " + times.back().second, {times.back().first, "ms"}, 50);
    if (!late.empty()) {
        bench::report("after the cloud's answer: " + late.back().second, {late.back().first, "ms"},
                      "the slowest that opens at once", {times.back().first, "ms"});
    }
}
