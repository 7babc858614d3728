#include "ui/widgets/rereading.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/screen.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/swipecell.h"
#include "ui/kit/tableview.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;
using namespace platform::phonenotice;

namespace {

struct Line : platform::PhoneNetwork {
    platform::Reachability reachability() const override { return now; }
    platform::Reachability now = platform::Reachability::WiFi;
};

// A list of one row, whose readings are answered by hand.
struct ListPage : Controller, TableDataSource {
    explicit ListPage(Rereading::AtReturn atReturn)
        : rereading(
              *this,
              [this] {
                  ++readings;
                  rereading.next();
              },
              atReturn)
    {
    }
    void viewDidLoad() override
    {
        table = view()->add<TableView>(view()->bounds());
        table->setDataSource(this);
    }
    int numberOfRowsInSection(TableView&, int) override { return 1; }
    std::shared_ptr<TableViewCell> cellForRow(TableView& list, const IndexPath&) override
    {
        const auto cell = list.reusableCell<SwipeCell>("row");
        cell->setRightButtons({{"删除"}});
        return cell;
    }

    std::shared_ptr<TableView> table;
    int readings = 0;
    Rereading rereading;
};

class RereadingTest : public testing::Test {
protected:
    RereadingTest()
    {
        auto network = std::make_unique<Line>();
        line = network.get();
        platform::phone().network = std::move(network);
        open();
    }
    ~RereadingTest() override { platform::phone() = platform::Phone(); }

    void open(Rereading::AtReturn atReturn = Rereading::ReadsWhenDue)
    {
        page = std::make_shared<ListPage>(atReturn);
        stack = std::make_shared<NavigationController>(page);
        screen.window().setRootController(stack);
        page->rereading.next();
        page->rereading.ended(true);
        screen.wait(1h);
    }
    void sleep(platform::Ms time = 8h)
    {
        platform::notify(didEnterBackground);
        screen.wait(time);
        platform::notify(willEnterForeground);
        screen.wait(10ms);
    }
    void setLine(platform::Reachability now)
    {
        line->now = now;
        platform::notify(reachabilityChanged);
        screen.wait(500ms);
    }
    void cover(platform::Ms time, const std::function<void()>& meanwhile = [] {})
    {
        stack->push(std::make_shared<Controller>());
        screen.wait(time);
        meanwhile();
        EXPECT_EQ(readings(), 0) << "a covered page reads nothing";
        stack->pop();
        screen.wait(1s);
    }
    int readings() { return std::exchange(page->readings, 0); }

    Screen screen;
    Line* line;
    std::shared_ptr<ListPage> page;
    std::shared_ptr<NavigationController> stack;
};

}  // namespace

TEST_F(RereadingTest, BeginsWhenChangesMayHaveBeenMissed)
{
    EXPECT_EQ(readings(), 0) << "nothing is polled";
    sleep();
    EXPECT_EQ(readings(), 1);
    page->rereading.ended(true);
    setLine(platform::Reachability::Mobile);
    EXPECT_EQ(readings(), 1) << "there may have been none between the two";
    page->rereading.ended(true);
    platform::notify(wayOutChanged);
    screen.wait(500ms);
    EXPECT_EQ(readings(), 1) << "a container's network may have hidden that there was none";
    page->rereading.ended(true);
    setLine(platform::Reachability::None);
    sleep();
    EXPECT_EQ(readings(), 0) << "without a network";
    setLine(platform::Reachability::WiFi);
    EXPECT_EQ(readings(), 1);
    page->rereading.ended(true);

    cover(30s);
    EXPECT_EQ(readings(), 0);
    cover(2min);
    EXPECT_EQ(readings(), 1);
    page->rereading.ended(true);
    cover(1s, [this] { sleep(10s); });
    EXPECT_EQ(readings(), 1);
    page->rereading.ended(true);

    open(Rereading::LeftToPage);
    cover(1s, [this] { sleep(); });
    EXPECT_EQ(readings(), 0) << "the page has read itself";
    sleep();
    EXPECT_EQ(readings(), 1);
}

TEST_F(RereadingTest, IsTriedAgainEverLessOften)
{
    page->rereading.next();  // by the page itself, as when it opens
    page->rereading.ended(false);
    screen.wait(5s);
    EXPECT_EQ(readings(), 1);
    page->rereading.ended(true);

    sleep();
    for (const auto pause : {5s, 10s, 20s, 40s, 60s, 60s}) {
        EXPECT_EQ(readings(), 1);
        page->rereading.ended(false);
        screen.wait(pause - 1s);
        EXPECT_EQ(readings(), 0);
        screen.wait(1s);
    }
    page->rereading.ended(false);
    readings();
    platform::notify(didEnterBackground);
    screen.wait(1h);
    EXPECT_EQ(readings(), 0) << "asleep";
    platform::notify(willEnterForeground);
    screen.wait(10ms);
    EXPECT_EQ(readings(), 1);
    page->rereading.ended(true);
    screen.wait(1h);
    EXPECT_EQ(readings(), 0);
}

TEST_F(RereadingTest, ReadsEachMinuteWhatNobodyTellsOf)
{
    page->rereading.readEachMinute();
    for (int minute = 0; minute < 3; ++minute) {
        screen.wait(1min);
        EXPECT_EQ(readings(), 1);
        if (minute < 2)
            page->rereading.ended(true);
    }
    screen.wait(1min);
    EXPECT_EQ(readings(), 0) << "the answer is on its way";
    for (const auto pause : {5s, 10s, 20s, 40s, 60s, 60s}) {
        page->rereading.ended(false);
        screen.wait(pause - 1s);
        EXPECT_EQ(readings(), 0) << "a failing cloud is asked ever less often";
        screen.wait(1s);
        EXPECT_EQ(readings(), 1);
    }
    page->rereading.ended(true);
    cover(5min);
    EXPECT_EQ(readings(), 1);
}

TEST_F(RereadingTest, WaitsForOpenRowsAndForWrites)
{
    auto& row = static_cast<SwipeCell&>(*page->table->cellForRow({0, 0}));
    row.showButtons();
    sleep();
    screen.wait(10s);
    EXPECT_EQ(readings(), 0);
    row.hideButtons();
    screen.wait(2s);
    EXPECT_EQ(readings(), 1);

    row.showButtons();
    EXPECT_FALSE(page->rereading.mayDraw()) << "it was opened before the answer";
    row.hideButtons();
    screen.wait(2s);
    EXPECT_EQ(readings(), 1);
    EXPECT_TRUE(page->rereading.mayDraw());

    const double y = row.toWindow().map(row.bounds().center()).y();
    screen.press({300, y});
    for (const double x : {280, 260, 240})
        screen.moveTo({x, y});
    EXPECT_FALSE(page->rereading.mayDraw()) << "it is being opened";
    screen.release();
    row.hideButtons();
    screen.wait(2s);
    EXPECT_EQ(readings(), 1);

    auto write = page->rereading.write();
    screen.wait(10s);
    EXPECT_EQ(readings(), 0);
    write.reset();
    screen.wait(10ms);
    EXPECT_EQ(readings(), 1) << "the answer was on its way before the write";
    page->rereading.ended(true);
    write = page->rereading.write();
    write.reset();
    screen.wait(1min);
    EXPECT_EQ(readings(), 0) << "a write alone misses nothing";

    sleep();
    EXPECT_EQ(readings(), 1);
    EXPECT_TRUE(page->rereading.mayDraw());
    row.showButtons();
    EXPECT_FALSE(page->rereading.mayDraw()) << "the row would close under the finger";
    page->rereading.ended(false);
    row.hideButtons();
    screen.wait(2s);
    EXPECT_EQ(readings(), 1);
}

// An answer that was on its way when the phone fell asleep doesn't know what came after.
TEST_F(RereadingTest, IsNotReplacedByAnEarlierAnswer)
{
    page->rereading.next();
    platform::notify(didEnterBackground);
    platform::notify(willEnterForeground);
    page->rereading.ended(true);
    screen.wait(10ms);
    EXPECT_EQ(readings(), 1);
}
