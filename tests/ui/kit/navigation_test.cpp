/*
 * Drives navigation stacks, tab controllers and presented pages on a test screen and checks which
 * pages are told that they come or go, and in what order. All pages write into one shared log, and
 * reading the log empties it, so each expectation covers just what happened since the last
 * reading. Waits on the screen let a slide run, which lets the tests look at its start, its middle
 * and its end. Further tests look at pixels, at touches and at how long a page lives.
 */
#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/tabcontroller.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

// A page that writes down its events: "+a" will appear, "+A" did appear, "-a" will disappear, "-A" did.
struct Page : Controller {
    Page(std::string& log, char name) : log(log), name(name) {}

    // The event is logged before the hook runs, so whatever the hook causes stands behind it in
    // the log. The hook is taken out before it is called: if it pushes or pops, further events of
    // this same page can't start it again. With the name 'a', note('+', true) adds "+A ".
    void note(char sign, bool did)
    {
        log += {sign, did ? char(std::toupper(name)) : name, ' '};
        if (const auto then = std::exchange(did ? afterwards : before, nullptr))
            then();
    }
    void viewDidLoad() override { ++loads; }
    void viewWillAppear(bool) override { note('+', false); }
    void viewDidAppear(bool) override { note('+', true); }
    void viewWillDisappear(bool) override { note('-', false); }
    void viewDidDisappear(bool) override { note('-', true); }

    // One string for all pages of a test, so that the order between pages can be checked as well.
    std::string& log;
    char name;
    std::function<void()> before, afterwards;  // run once, at the next will or did
    int loads = 0;
};

struct Pages : testing::Test {
    std::shared_ptr<Page> page(char name) { return std::make_shared<Page>(log, name); }
    std::string events() { return std::exchange(log, {}); }
    // Longer than a slide, which SlideLikeOnAPhone finds finished after 300 ms.
    void rest() { screen.wait(1s); }

    Screen screen;
    // Must stand before the pages, which are built with a reference to it, as a must stand before
    // the stack that takes it as root.
    std::string log;
    std::shared_ptr<Page> a = page('a'), b = page('b'), c = page('c'), d = page('d');
    std::shared_ptr<NavigationController> stack = std::make_shared<NavigationController>(a);
};

}  // namespace

TEST_F(Pages, ComeAndGoInOrder)
{
    screen.window().setRootController(stack);
    EXPECT_EQ(events(), "+a +A ");
    // With a slide the two wills come at once and the two dids only when it is over, hence one
    // reading on each side of rest().
    stack->push(b);
    EXPECT_EQ(events(), "-a +b ");
    EXPECT_EQ(stack->visibleViewController(), b.get());
    EXPECT_EQ(b->navigationController(), stack.get());
    rest();
    EXPECT_EQ(events(), "-A +B ");
    EXPECT_FALSE(a->view()->window());
    // Without a slide all four events are in the log when the call returns, still both wills
    // before both dids.
    stack->pop(false);
    EXPECT_EQ(events(), "-b +a -B +A ");
    EXPECT_FALSE(b->navigationController());
    stack->pop(false);
    stack->popTo(*b);
    rest();
    EXPECT_EQ(stack->viewControllers().size(), 1u) << "the root stays, and b is not there to go to";
    stack->push(b, false);
    // Pushing the page that is already on top adds nothing: popTo(*b) below has to leave exactly a
    // and b.
    stack->push(b, false);
    stack->push(c, false);
    stack->push(d, false);
    events();
    // c lies between d and b and was out of sight, so it hears nothing while it is dropped.
    stack->popTo(*b);
    rest();
    EXPECT_EQ(events(), "-d +b -D +B ");
    EXPECT_EQ(stack->viewControllers(), (std::vector<std::shared_ptr<Controller>>{a, b}));
    stack->setViewControllers({c}, true);
    rest();
    EXPECT_EQ(events(), "-b +c -B +C ");
    EXPECT_FALSE(a->navigationController());
    EXPECT_EQ(a->loads, 1);
}

// A change that comes during a slide first ends that slide: the dids still due are told, then the
// new wills, so that every page hears its events in pairs.
TEST_F(Pages, StayBalancedWhenASlideIsInterrupted)
{
    screen.window().setRootController(stack);
    events();
    stack->push(b);
    screen.wait(100ms);
    stack->push(c);
    EXPECT_EQ(events(), "-a +b -A +B -b +c ");
    // The slide to c is still running after these 250 ms, so anything in the log now could only be
    // a late event of the first slide.
    screen.wait(250ms);  // the first slide would have ended by now
    EXPECT_EQ(events(), "");
    stack->pop();
    screen.wait(100ms);
    stack->setViewControllers({d});
    // The pop first settles the push of c (-B +C), then tells -c +b. Setting {d} settles the pop
    // (-C +B) and, as it doesn't slide by default, tells all four of its own events at once.
    EXPECT_EQ(events(), "-B +C -c +b -C +B -b +d -B +D ");
    rest();
    EXPECT_EQ(events(), "");
    EXPECT_EQ(screen.window().hitTest(QPointF(5, 5)), d->view()) << "touches are on again";
}

TEST_F(Pages, MayGoOnWhileTheyAreTold)
{
    screen.window().setRootController(stack);
    events();
    // Runs at +b, while push(b) is still at work. The log has to show a and b hearing their dids
    // before c comes, although c is on top as soon as the outer push returns.
    b->before = [&] { stack->push(c); };
    stack->push(b);
    EXPECT_EQ(stack->topViewController(), c.get());
    rest();
    EXPECT_EQ(events(), "-a +b -A +B -b +c -B +C ");
    // c has had its +C already, so its next did is the -C of the push below. The pop thus comes
    // between -C and +D, and d must still hear +D before -d.
    c->afterwards = [&] { stack->pop(false); };
    stack->push(d);
    rest();
    EXPECT_EQ(events(), "-c +d -C +D -d +c -D +C ");
    // A page that closes itself as soon as the tabs around it are shown.
    stack->push(d, false);
    auto tabs = std::make_shared<TabController>();
    tabs->setViewControllers({stack});
    screen.window().setRootController(nullptr);
    events();
    // This time d is sent away between its will and its did, so -d follows +d with no +D between
    // them.
    d->before = [&] { stack->pop(); };
    screen.window().setRootController(tabs);
    rest();
    EXPECT_EQ(events(), "+d -d +c -D +C ");
}

TEST_F(Pages, SlideLikeOnAPhone)
{
    screen.window().setRootController(stack);
    a->view()->setBackgroundColor(Qt::red);
    b->view()->setBackgroundColor(Qt::blue);
    // Tells how far b has come: the x of the first blue pixel at height 300, or 320 if there is
    // none. It relies on the plain red and blue set above.
    const auto edge = [&] {
        const auto picture = screen.picture(1);
        int x = 0;
        while (x < 320 && picture.pixelColor(x, 300) != QColor(Qt::blue))
            ++x;
        return x;
    };
    stack->push(b);
    EXPECT_EQ(edge(), 320);
    EXPECT_NE(screen.window().hitTest(QPointF(5, 5)), a->view());
    screen.wait(150ms);
    // After 150 ms b has covered more than half of the 320 points but has not arrived.
    EXPECT_GT(edge(), 10);
    EXPECT_LT(edge(), 160);
    screen.save("navigation slide");
    screen.wait(150ms);
    EXPECT_EQ(edge(), 0);
    stack->pop();
    EXPECT_EQ(edge(), 0);
    rest();
    EXPECT_EQ(edge(), 320);
    // Who taps too early does it again at once.
    int taps = 0;
    b->view()->add<Button>(QRectF(0, 0, 320, 568))->onTap(b.get(), [&] { ++taps; });
    stack->push(b);
    screen.tap(QPointF(100, 300));
    EXPECT_EQ(taps, 0);
    screen.wait(260ms);
    screen.tap(QPointF(100, 300));
    EXPECT_EQ(taps, 1);
}

TEST_F(Pages, AreFreedWhenPoppedAndKeepTheirStateUntilThen)
{
    screen.window().setRootController(stack);
    stack->push(b);
    rest();
    b->view()->setBounds(QRectF(0, 120, 320, 568));  // scrolled
    stack->push(c);
    rest();
    stack->pop();
    rest();
    EXPECT_EQ(b->view()->bounds().y(), 120);
    EXPECT_EQ(b->loads, 1);
    // Only weak pointers are kept from here on, so that after b.reset() the stack and its slide
    // alone decide how long the page lives.
    const std::weak_ptr<Controller> page = b;
    const std::weak_ptr<View> view = b->view();
    b.reset();
    stack->pop();
    EXPECT_FALSE(page.expired()) << "it still slides";
    rest();
    EXPECT_TRUE(page.expired());
    EXPECT_TRUE(view.expired());
}

TEST_F(Pages, MayGoOnAfterTheyTookThemselvesAway)
{
    screen.window().setRootController(stack);
    // Pairs of a way to show b and a way to take it off again, all without a slide. The lambdas
    // hold b by reference, so each round works on the page made for it.
    const std::function<void()> ways[][2] = {
        {[&] { stack->push(b, false); }, [&] { stack->pop(false); }},
        {[&] { stack->present(b, false); }, [&] { stack->dismiss(false); }},
        {[&] { screen.window().setRootController(b); }, [&] { screen.window().setRootController(stack); }},
    };
    for (const auto& [show, leave] : ways) {
        b = page('b');
        const std::weak_ptr<Page> life = b;
        show();
        // The test's own pointer must go before leave() runs, or it would keep the page alive and
        // hide a page freed too early.
        b.reset();
        leave();
        EXPECT_FALSE(life.expired());
        // Code of the page may still be running when the page is taken away, so it lives on past
        // the call; even a wait of no length is enough to free it.
        screen.wait(0ms);
        EXPECT_TRUE(life.expired());
    }
}

TEST_F(Pages, OfTabsAndStacksNest)
{
    auto inner = std::make_shared<NavigationController>(b);
    auto tabs = std::make_shared<TabController>();
    tabs->setViewControllers({inner, c});
    tabs->setPageMargins(QMarginsF(0, 0, 0, 52));
    screen.window().setRootController(stack);
    events();
    stack->push(tabs);
    rest();
    EXPECT_EQ(events(), "-a +b -A +B ") << "only the selected tab hears";
    // The screen's 568 less the bottom margin of 52.
    EXPECT_EQ(b->view()->height(), 516);
    EXPECT_EQ(b->tabController(), tabs.get());
    // c stands in no stack of its own and finds the outer one through the tabs.
    EXPECT_EQ(c->navigationController(), stack.get());
    inner->push(d);
    EXPECT_EQ(stack->visibleViewController(), tabs.get());
    // The inner slide is settled first (-B +D), then d makes way for c.
    tabs->setSelectedIndex(1);  // in the middle of the slide
    EXPECT_EQ(events(), "-b +d -B +D -d +c -D +C ");
    inner->pop();  // out of sight
    rest();
    EXPECT_EQ(events(), "");
    tabs->setSelectedIndex(0);
    // There are only two tabs, so 7 changes nothing and the log shows just the switch to 0.
    tabs->setSelectedIndex(7);
    EXPECT_EQ(events(), "-c +b -C +B ");
    inner->push(d);
    // The outer pop settles the slide of the inner stack before the visible page, d, is told to
    // go.
    stack->pop();
    EXPECT_EQ(events(), "-b +d -B +D -d +a ");
    rest();
    EXPECT_EQ(events(), "-D +A ");
}

TEST_F(Pages, StandAboveOthersWhenPresented)
{
    // Added before anything is presented; it must still be the last subview, and so on top, once b
    // is there.
    auto popup = screen.window().add<View>(QRectF(0, 0, 320, 100));
    screen.window().setRootController(stack);
    events();
    std::string done;
    a->present(b, true, [&] { done += 'b'; });
    EXPECT_EQ(events(), "-a +b ");
    EXPECT_EQ(stack->visibleViewController(), b.get());
    // a asks, but the stack that holds it is what presents, while a still finds b as the page it
    // presented.
    EXPECT_EQ(b->presentingViewController(), stack.get());
    EXPECT_EQ(a->presentedViewController(), b.get());
    rest();
    EXPECT_EQ(events(), "-A +B ");
    EXPECT_EQ(done, "b");
    EXPECT_EQ(screen.window().subviews().back(), popup);
    b->present(c);
    rest();
    EXPECT_EQ(stack->visibleViewController(), c.get());
    events();
    c->dismiss(true, [&] { done += 'c'; });
    rest();
    EXPECT_EQ(events(), "-c +b -C +B ");
    b->present(c, false);
    events();
    a->dismiss();  // everything above
    rest();
    // b was covered by c, so it goes without a word.
    EXPECT_EQ(events(), "-c +a -C +A ");
    EXPECT_EQ(stack->visibleViewController(), a.get());
    a->dismiss(true, [&] { done += 'n'; });
    rest();
    EXPECT_EQ(done, "bcn") << "with nothing to take away it is done as well";
    a->present(b, false);
    events();
    // A new root clears away what was presented, too: b hears that it goes, and a, which it
    // covered, hears nothing.
    screen.window().setRootController(d);
    EXPECT_EQ(events(), "-b +d -B +D ");
}
