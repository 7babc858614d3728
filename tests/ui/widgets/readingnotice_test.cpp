#include "ui/widgets/readingnotice.h"
#include "support/screen.h"
#include "ui/kit/refresh.h"
#include "ui/kit/tableview.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Rows : platform::Owner, TableDataSource {
    int numberOfRowsInSection(TableView&, int) override { return count; }
    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override
    {
        const auto cell = table.reusableCell<TableViewCell>("row");
        cell->textLabel().setText(QString::number(path.row));
        return cell;
    }
    int count = 0;
};

}  // namespace

TEST(ReadingNotice, StandsAboveTheRowsUntilTheyAreCurrent)
{
    Screen screen;
    Rows rows;
    auto table = screen.window().add<TableView>(QRectF(0, 64, 320, 504));
    table->setDataSource(&rows);
    table->setAlwaysBounceVertical(true);
    const auto header = table->add<RefreshHeader>([] {});
    int retries = 0;
    const auto read = [&](bool isCurrent) {
        ReadingNotice::update(*table, isCurrent, [&] { ++retries; });
        table->reloadData();
        screen.wait(500ms);
    };
    read(false);
    EXPECT_TRUE(screen.find("加载失败，点击重试"));
    screen.save("reading failed");
    rows.count = 30;
    read(false);
    screen.save("reading old");
    EXPECT_EQ(table->contentOffset().y(), -44);
    screen.tapText("加载失败，点击重试");
    EXPECT_EQ(retries, 1);
    screen.tap(QPointF(160, 64 + 44 + 10));
    EXPECT_EQ(retries, 1) << "on the first row";
    header->beginRefreshing();
    screen.wait(500ms);
    screen.save("reading again");
    for (const bool isCurrent : {true, false, true}) {
        header->endRefreshing();
        read(isCurrent);
        EXPECT_EQ(table->contentOffset().y(), isCurrent ? 0 : -44);
        EXPECT_EQ(screen.find("加载失败，点击重试") == nullptr, isCurrent);
        header->beginRefreshing();
        screen.wait(500ms);
    }
}
