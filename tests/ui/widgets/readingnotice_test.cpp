#include "ui/widgets/readingnotice.h"
#include "support/screen.h"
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
    bool canEditRow(TableView&, const IndexPath&) override { return true; }
    int count = 0;
};

}  // namespace

TEST(ReadingNotice, MovesNoRow)
{
    Screen screen;
    Rows rows;
    auto table = screen.window().add<TableView>(QRectF(0, 64, 320, 504));
    table->setDataSource(&rows);
    int retries = 0;
    const auto read = [&](bool isCurrent, platform::Ms pause = 500ms) {
        ReadingNotice::update(*table, isCurrent, [&] { ++retries; });
        table->reloadData();
        screen.wait(pause);
    };
    read(false);
    screen.save("reading failed");
    rows.count = 30;
    read(false);
    for (const QString row : {"29", "3"}) {
        table->setContentOffset(row == "29" ? table->maximumOffset() : table->minimumOffset());
        const auto place = [&] { return screen.find(row)->toWindow().map(QPointF()); };
        const QPointF before = place();
        for (const bool isCurrent : {true, false}) {
            read(isCurrent);
            EXPECT_EQ(place(), before);
            EXPECT_EQ(screen.find("加载失败，点击重试") == nullptr, isCurrent);
        }
        screen.tapText("加载失败，点击重试");
        screen.tapText(row);  // which it doesn't cover
    }
    EXPECT_EQ(retries, 2);
    screen.save("reading old");

    // A finger that was on its way when the notice went, or came, does nothing.
    for (const bool isCurrent : {true, false}) {
        read(isCurrent, 300ms);
        screen.tap(QPointF(160, 550));
        EXPECT_FALSE(table->indexPathForSelectedRow());
        screen.wait(1s);
    }
    EXPECT_EQ(retries, 2);
    read(true, 0ms);
    for (const double y : {200, 550}) {  // a finger that works on elsewhere is not held up
        screen.tap(QPointF(160, y));
        EXPECT_EQ(table->indexPathForSelectedRow(), table->indexPathForRowAtPoint({160, y - 64}));
        screen.wait(330ms);
    }
    read(false);

    // Slid aside, it uncovers no delete button of the row below it.
    for (const double y : {550, 200, 550}) {
        screen.drag({250, y}, {100, y});
        screen.wait(1s);
        EXPECT_EQ(table->hasOpenRow(), y == 200);
    }
}
