/*
 * Goes twice through one list of labelled actions that open pages. After the first round a census
 * of timers, threads and observed names is taken, and in the second round each opening is measured
 * against it once it has been closed. Open pages are noted through weak pointers, which keep
 * nothing alive and so show later whether a page or its view has died. The class names noted on
 * the way are compared at the end with the names of all pages.
 */
#include "app/krmainvc.h"
#include "home/datacache.h"
#include "platform/census.h"
#include "stranger/pagelist.h"
#include "stranger/threads.h"
#include "support/application.h"
#include "ui/kit/pagenames.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

// Every page that can be opened is opened and closed, and leaves no page, timer, listener or thread behind.
namespace stranger {
namespace {

class Leftovers : public ApplicationTest {
protected:
    using Opening = std::pair<QString, std::function<void()>>;

    std::vector<Opening> openings()
    {
        std::vector<Opening> all;
        for (const auto& device : ::home::KRDataCache::sharedInstance().endpoint_all()) {
            all.emplace_back("the tile " + device->alias(), [this, id = device->epId()] {
                // Noted while it is on top, since openAndClose() notes only what is shown after
                // the last tap.
                openDevice(id), note();
                tapRight();  // its settings
            });
        }
        for (const auto* row : {"我的设备", "智慧联动", "情景模式", "我的订单", "我的服务", "设置"})
            all.emplace_back(row, [=, this] { tap("我的"), tap(row); });
        all.emplace_back("the mall", [this] { tap("商城"); });
        all.emplace_back("the list of devices", [this] { tap("首页"), tapRight(); });
        for (const auto& [name, argument] : furtherPages().toStdMap())
            all.emplace_back(name, [this, name = name, argument = argument] { openPage(name, argument); });
        for (const auto* name : {"KRLoginVC", "KRRegisterVC", "KRRetrievePwdVC", "KRModifyPwdVC"})
            all.emplace_back(name, [=, this] { openPage(name); });
        for (const auto& name : flowSteps())
            all.emplace_back(name, [=, this] { openFlowStep(name, page()), note(), wait(1s); });
        return all;
    }

    void note(ui::Controller& page)
    {
        opened += page.className();
        const auto main = app::KRMainVC::shared();
        // The main page and its direct children aren't expected to go, so only their names are
        // kept. What those children show in turn is tracked.
        if (&page != main.get() && page.parent() != main.get())
            pages_.emplace_back(page.weak_from_this(), page.view());
        for (const auto& child : page.shownChildren())
            note(*child);
    }
    void note() { note(page()); }

    void openAndClose(const Opening& opening)
    {
        opening.second();
        settle(), note();
        screen.window().showOnlyRootPage();
        stack().popToMain();
        wait(1s);
    }

    // The application has timers of its own that come and go, so the fewest of a while count.
    int fewestTimers()
    {
        // Seven samples, three seconds apart: if one of them finds 4 timers and the others 5 or 6,
        // the result is 4.
        int fewest = INT_MAX;
        for (int seconds = 0; seconds < 21; seconds += 3) {
            wait(3s), settle();
            fewest = std::min(fewest, platform::waitingTimers());
        }
        return fewest;
    }

    struct Census {
        int timers, threads;
        QStringList listeners;
    };

    QStringList leftSince(const Census& before)
    {
        // Names are taken away one for one, so repeats count: A, A, B now against A, B before
        // leaves one A. A name that has gone since then doesn't matter.
        QStringList left = platform::observedNames();
        for (const auto& name : before.listeners)
            left.removeOne(name);
        left.replaceInStrings(QRegularExpression("^"), "a listener of ");
        // A view is named only if it has outlived its page; with a living page, the page alone is
        // reported.
        for (const auto& [page, view] : pages_) {
            if (const auto alive = page.lock())
                left += "the page " + alive->className();
            else if (!view.expired())
                left += "a page's view";
        }
        if (platform::waitingTimers() > before.timers)
            left += "a timer";
        if (threads() > before.threads)
            left += "a thread";
        return left;
    }

    // What is under way may take its time to run out.
    void expectNothingLeft(const Census& before)
    {
        for (auto waited = 0s; waited < 5min && !leftSince(before).isEmpty(); ++waited)
            wait(1s), settle();
        EXPECT_TRUE(sees([&] { return leftSince(before).isEmpty(); }))
            << qPrintable(leftSince(before).join(", "));
        // Forgotten after a failure too, or one page left behind would be blamed on every later
        // opening.
        pages_.clear();
    }

    QSet<QString> opened;

private:
    std::vector<std::pair<std::weak_ptr<ui::Controller>, std::weak_ptr<ui::View>>> pages_;
};

TEST_F(Leftovers, NoPageLeavesAny)
{
    startAtHome();
    const auto all = openings();
    for (const auto& opening : all)  // the first time makes what is made once, and stays
        openAndClose(opening);
    // What the first round has set going gets time to run out; counted in the census, it would
    // hide as many timers or threads left behind later.
    wait(3min);
    Census before{fewestTimers(), threads(), platform::observedNames()};
    expectNothingLeft(before);

    for (const auto& opening : all) {
        SCOPED_TRACE(opening.first.toStdString());
        openAndClose(opening);
        expectNothingLeft(before);
        // HasFailure() stays true once something has failed, so from then on the census is renewed
        // after each opening, and a lasting leftover is blamed on one opening only.
        if (HasFailure())
            before = {fewestTimers(), threads(), platform::observedNames()};
    }
    for (const auto& name : ui::pageNames())
        EXPECT_TRUE(opened.contains(name)) << qPrintable(name) << " belongs into furtherPages()";
}

}  // namespace
}  // namespace stranger
