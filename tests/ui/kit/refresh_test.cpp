/*
 * Pulls and scrolls lists with a test finger and checks when a refresh header, a footer that loads
 * more and a header driven by its page start their work, and where the list comes to rest. The
 * fixture is itself the data source of its table. The tests count the calls they get back and
 * compare offsets once the list has had time to settle.
 */
#include "ui/kit/refresh.h"
#include "support/screen.h"
#include "ui/kit/tableview.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct List : testing::Test, platform::Owner, TableDataSource {
    Screen screen;
    std::shared_ptr<TableView> table = screen.window().add<TableView>(QRectF(0, 0, 320, 500));
    // A test that changes this has to call reloadData() for the table to ask again.
    int rows = 30;

    void SetUp() override
    {
        table->setDataSource(this);
        screen.picture();
    }
    int numberOfRowsInSection(TableView&, int) override { return rows; }
    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override
    {
        auto cell = table.reusableCell("row");
        cell->textLabel().setText(QString::number(path.row));
        return cell;
    }
    // The finger goes twice as far as the list, after the first piece that makes it a drag.
    void pull(double distance)
    {
        screen.press(QPointF(100, 100));
        screen.moveTo(QPointF(100, 110));
        screen.moveTo(QPointF(100, 110 + 2 * distance));
        // The finger rests before it lets go, so that no speed is left to carry the list on.
        screen.wait(500ms);
        screen.release();
    }
};

}  // namespace

TEST_F(List, RefreshesWhenItIsPulledFarEnough)
{
    int refreshed = 0;
    auto header = table->add<RefreshHeader>([&] { ++refreshed; });
    pull(57);
    screen.wait(1s);
    EXPECT_EQ(refreshed, 0);
    EXPECT_EQ(table->contentOffset().y(), 0);
    // 57 was too little and 60 is enough. The list then rests at -58, which keeps the header in
    // sight while it refreshes.
    pull(60);
    EXPECT_TRUE(header->isRefreshing());
    // The header counts as refreshing from the release on, but its callback comes only after a
    // delay.
    screen.wait(199ms);
    EXPECT_EQ(refreshed, 0);
    screen.wait(1s);
    EXPECT_EQ(refreshed, 1);
    EXPECT_EQ(table->contentOffset().y(), -58);
    screen.save("refresh");
    pull(80);  // once is enough
    screen.wait(1s);
    EXPECT_EQ(refreshed, 1);
    header->endRefreshing();
    screen.wait(1s);
    EXPECT_EQ(table->contentOffset().y(), 0);
    EXPECT_EQ(table->contentInset(), QMarginsF());
    // Ending twice must not take the header's inset away a second time, which would leave it
    // negative.
    header->endRefreshing();
    EXPECT_EQ(table->contentInset(), QMarginsF());

    // Starting from code has the same effect as a pull: the list opens by 58 and the callback
    // runs.
    header->beginRefreshing();
    screen.wait(1s);
    EXPECT_EQ(refreshed, 2);
    EXPECT_EQ(table->contentOffset().y(), -58);
    table->setContentOffset(QPointF(0, 300));
    header->endRefreshing();
    screen.wait(1s);
    EXPECT_EQ(table->contentOffset().y(), 300) << "who reads on is left alone";
}

TEST_F(List, LoadsMoreOnceAtItsEnd)
{
    int loaded = 0;
    auto footer = table->add<LoadMoreFooter>([&] { ++loaded; });
    // Drags on even after the end is reached, so it would also show a footer that loads again
    // while its first load is still under way.
    const auto scrollToEnd = [&] {
        for (int i = 0; i < 5; ++i) {
            screen.drag(QPointF(100, 400), QPointF(100, 50), 50ms);
            screen.wait(3s);
        }
    };
    table->scrollToRow({0, 29}, TableView::Position::Bottom, false);
    EXPECT_EQ(loaded, 0) << "that was not the user";
    scrollToEnd();
    EXPECT_EQ(loaded, 1);
    // 30 rows of 44 and a footer of 44 less the table's height of 500 make 864.
    EXPECT_EQ(table->contentOffset().y(), 30 * 44 + 44 - 500) << "the footer is in sight";
    screen.save("load_more");
    rows = 60;
    table->reloadData();
    footer->endRefreshing();
    scrollToEnd();
    EXPECT_EQ(loaded, 2);
    footer->endRefreshingWithNoMoreData();
    scrollToEnd();
    EXPECT_EQ(loaded, 2);
    // Ends the state of having no more data, so that from here on only the hiding keeps the footer
    // quiet.
    footer->endRefreshing();
    footer->setHidden(true);
    scrollToEnd();
    EXPECT_EQ(loaded, 2);
    // A hidden footer takes no room: 60 * 44 - 500 is 2140, without the 44 added above.
    EXPECT_EQ(table->contentOffset().y(), 60 * 44 - 500);
    footer->setHidden(false);
    rows = 2;  // a short list is at its end when it is pulled up
    table->reloadData();
    // A short list shows its footer from the start, and that alone must not load; it takes the
    // drag below.
    screen.wait(1s);
    EXPECT_EQ(loaded, 2);
    screen.drag(QPointF(100, 400), QPointF(100, 300), 1000ms);
    screen.wait(1s);
    EXPECT_EQ(loaded, 3);
}

TEST_F(List, LetsThePageDriveTheHeader)
{
    // Stands for a page that owns the header: it passes its scroll events on to it, answers
    // whether it is loading and writes down "r" for a refresh and "c" for a cancel.
    struct Page : platform::Owner, KRRefreshHeaderDelegate, ScrollDelegate {
        std::shared_ptr<KRRefreshHeaderView> header;
        QString heard;
        bool loading = false;
        void didScroll(ScrollView& scroll) override { header->pullRefreshScrollViewDidScroll(scroll); }
        void didEndDragging(ScrollView& scroll, bool) override
        {
            header->pullRefreshScrollViewDidEndDragging(scroll);
        }
        void pullRefreshTableHeaderDidTriggerRefresh(KRRefreshHeaderView&) override { heard += "r"; }
        void pullRefreshTableHeaderDidTriggerCancel(KRRefreshHeaderView&) override { heard += "c"; }
        bool pullRefreshTableHeaderDataSourceIsLoading(KRRefreshHeaderView&) override { return loading; }
    } page;
    // Covers the fixture's table, so pull() now moves this view.
    auto scroll = screen.window().add<ScrollView>(QRectF(0, 0, 320, 500));
    scroll->setAlwaysBounceVertical(true);
    page.header = scroll->add<KRRefreshHeaderView>(QRectF(0, -40, 320, 80));
    page.header->setDelegate(&page);
    scroll->setDelegate(&page);
    // Too short to trigger anything: the log below must hold only what the later pulls add.
    pull(40);
    screen.wait(1s);
    page.loading = true;
    // Far enough, but the page says that it is loading already, so it hears a cancel and no second
    // refresh.
    pull(70);
    screen.wait(1s);
    EXPECT_EQ(page.heard, "c");
    page.loading = false;
    pull(70);
    screen.wait(1s);
    EXPECT_EQ(page.heard, "cr");
    EXPECT_EQ(scroll->contentOffset().y(), -58);
    // The header stays open at -58 until the page reports that its loading is done.
    page.header->pullRefreshScrollViewDataSourceDidFinishedLoading(*scroll);
    screen.wait(1s);
    EXPECT_EQ(scroll->contentOffset().y(), 0);
}
