#include "ui/kit/gridview.h"
#include "support/screen.h"
#include "ui/kit/font.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Page : platform::Owner, GridDataSource, GridDelegate {
    QStringList items;
    QSizeF size{60, 60};
    std::vector<double> widths;
    QString heard;
    int made = 0;

    int numberOfItems(GridView&) override { return int(items.size()); }
    QSizeF sizeForItem(GridView&, int index) override
    {
        return widths.empty() ? size : QSizeF(widths.at(size_t(index)), size.height());
    }
    std::shared_ptr<GridCell> cellForItem(GridView& grid, int index) override
    {
        auto cell = grid.dequeueReusableCell("tile");
        if (!cell) {
            ++made;
            cell = std::make_shared<GridCell>("tile");
            auto label = cell->contentView().add<Label>(QRectF(2, 2, size.width() - 4, size.height() - 4));
            label->setAlignment(Qt::AlignCenter);
            label->setBackgroundColor(QColor(0xdd, 0xee, 0xff));
        }
        dynamic_cast<Label&>(*cell->contentView().subviews()[0]).setText(items.at(index));
        cell->setDeleteBadge(plainImage(Qt::red), QPointF(size.width() - 15, -5));
        cell->setAllowsEditing(items.at(index) != "锁");
        return cell;
    }
    void didTapItem(GridView&, int index) override { heard += items.at(index); }
    void didTapEmptySpace(GridView&) override { heard += "-"; }
    bool mayDeleteItem(GridView&, int index) override { return index != 0; }
    void deleteItem(GridView& grid, int index) override
    {
        items.removeAt(index);
        grid.removeItem(index);
    }
};

QStringList numbers(int count)
{
    QStringList list;
    for (int i = 0; i < count; ++i)
        list << QString::number(i);
    return list;
}

struct Grid : testing::Test {
    Screen screen;
    Page page;
    std::shared_ptr<GridView> grid = screen.window().add<GridView>(QRectF(0, 100, 320, 175));
    void SetUp() override
    {
        grid->setDataSource(&page);
        grid->setDelegate(&page);
    }
};

}  // namespace

TEST_F(Grid, FitsItsColumns)
{
    struct Case {
        QSizeF item;
        double spacing, edge;
        bool centered;
        int columns;
        QPointF last;  // the corner of the last column's item in the second row
    };
    const Case cases[] = {
        {{90, 106}, 12, 12, false, 3, {216, 130}},          {{90, 106}, 12, 12, true, 3, {217, 130}},
        {{60, 60}, 50, 20, false, 3, {240, 130}},           {{106.67, 90}, 0, 0, false, 3, {213.34, 90}},
        {{310 / 3.0, 40}, 0, 0, false, 3, {620 / 3.0, 40}}, {{400, 40}, 5, 0, false, 1, {0, 45}},
    };
    page.items = numbers(12);
    for (const auto& test : cases) {
        page.size = test.item;
        grid->setSpacing(test.spacing);
        grid->setEdgeInsets(QMarginsF(test.edge, test.edge, test.edge, test.edge));
        grid->setCentered(test.centered);
        screen.picture();
        EXPECT_EQ(grid->columns(), test.columns) << test.item.width();
        const QPointF corner = grid->rectForItem(2 * test.columns - 1).topLeft();
        EXPECT_NEAR(corner.x(), test.last.x(), 0.01) << test.item.width();
        EXPECT_NEAR(corner.y(), test.last.y(), 0.01) << test.item.width();
    }
}

TEST_F(Grid, TurnsPagesThatAreFilledRowByRow)
{
    page.items = numbers(18);
    page.size = QSizeF(106.67, 85);
    grid->setArrangement(GridView::Arrangement::Pages);
    screen.picture();
    EXPECT_EQ(grid->numberOfPages(), 3);
    EXPECT_EQ(grid->contentSize().width(), 960);
    EXPECT_NEAR(grid->rectForItem(10).x(), 320 + 106.67, 0.01);
    EXPECT_EQ(grid->rectForItem(10).y(), 85);
    screen.drag(QPointF(280, 150), QPointF(100, 150), 100ms);
    screen.wait(2s);
    EXPECT_EQ(grid->contentOffset().x(), 320);
    EXPECT_FALSE(grid->cellForItem(0));
    screen.tap(*grid->cellForItem(10));
    grid->reloadData();
    screen.tap(*grid->cellForItem(10));  // a double tap
    EXPECT_EQ(page.heard, "10");
    EXPECT_LE(page.made, 12);
    screen.save("grid_pages");
}

TEST_F(Grid, TakesATapOnceItNearlyStands)
{
    page.items = numbers(90);
    page.size = QSizeF(100, 100);
    screen.picture();
    screen.drag(QPointF(50, 250), QPointF(50, 150), 800ms);
    screen.wait(300ms);
    screen.tap(QPointF(50, 220));
    EXPECT_EQ(page.heard, "") << "it only stops";
    screen.drag(QPointF(50, 250), QPointF(50, 150), 800ms);
    screen.wait(600ms);
    EXPECT_TRUE(grid->isDecelerating());
    screen.tap(QPointF(50, 220));
    EXPECT_EQ(page.heard, "9");
    screen.tap(QPointF(50, 220));  // a double tap
    EXPECT_EQ(page.heard, "9");
}

TEST_F(Grid, LaysMeasuredItemsInOneLine)
{
    page.items = {"客厅", "主人的房间", "厨房", "阳台"};
    page.widths = {60, 110, 60, 200};
    page.size.setHeight(30);
    grid->setArrangement(GridView::Arrangement::Line);
    grid->setSpacing(10);
    screen.picture();
    EXPECT_EQ(grid->contentSize(), QSizeF(460, 30));
    EXPECT_EQ(grid->rectForItem(2), QRectF(190, 0, 60, 30));
    screen.tap(QPointF(65, 110));
    screen.tap(QPointF(200, 110));
    EXPECT_EQ(page.heard, "-厨房");
}

TEST_F(Grid, EditsAfterALongPressAndDeletes)
{
    page.items = {"一", "二", "三", "锁", "五"};
    page.size = QSizeF(100, 70);
    const auto rest = [&](int index) {
        screen.press(grid->toWindow().map(grid->rectForItem(index).center()));
        screen.wait(1s);
        screen.release();
    };
    screen.picture();
    rest(1);
    EXPECT_FALSE(grid->isEditing()) << "not allowed";
    grid->setAllowsEditing(true);
    rest(3);
    EXPECT_FALSE(grid->isEditing()) << "not by this one";
    rest(1);
    EXPECT_TRUE(grid->isEditing());
    page.heard.clear();
    screen.wait(1s);
    screen.save("grid_editing");
    const auto badge = [&](int index) {
        return grid->toWindow().map(grid->rectForItem(index).topRight() + QPointF(-2, 6));
    };
    screen.tap(badge(0));  // may not go
    screen.tap(badge(3));  // has no badge
    EXPECT_EQ(page.items.size(), 5);
    const auto moved = grid->cellForItem(2);
    screen.tap(badge(1));
    EXPECT_EQ(page.items, (QStringList{"一", "三", "锁", "五"}));
    EXPECT_EQ(grid->cellForItem(1), moved);
    EXPECT_TRUE(moved->isMoving());
    screen.wait(1s);
    EXPECT_EQ(grid->subviews().size(), 4u);
    screen.tap(*moved);
    EXPECT_EQ(page.heard, "") << "no taps while it is edited";
    grid->setEditing(false);
    page.items = {"一"};
    screen.tap(*moved);
    EXPECT_EQ(page.heard, "") << "no longer there";
    screen.tap(*grid->cellForItem(0));
    EXPECT_EQ(page.heard, "一");
}

TEST_F(Grid, LosesOneItemToASlowDoubleTapAndTwoToCalmOnes)
{
    page.items = numbers(9);
    grid->setAllowsEditing(true);
    grid->setEditing(true);
    screen.picture();
    const auto badge = grid->toWindow().map(grid->rectForItem(1).topRight() + QPointF(-8, 2));
    for (const auto& [pause, left] : {std::pair(300ms, 8), std::pair(450ms, 6)}) {
        for (int tap = 0; tap < 2; ++tap, screen.wait(pause)) {
            screen.press(badge);
            screen.wait(150ms);
            screen.release();
        }
        EXPECT_EQ(page.items.size(), left);
        screen.wait(1s);
    }
}

TEST_F(Grid, SurvivesChangesInTheMiddleOfItsQuestions)
{
    struct Source : Page {
        int numberOfItems(GridView& grid) override
        {
            if (std::exchange(meddles, false))
                grid.reloadData();
            return Page::numberOfItems(grid);
        }
        std::shared_ptr<GridCell> cellForItem(GridView& grid, int index) override
        {
            meddles = index < 2;
            if (index == 1)
                grid.setEditing(true);
            return Page::cellForItem(grid, index);
        }
        bool meddles = false;
    } source;
    source.items = numbers(8);
    grid->setDataSource(&source);
    screen.picture();
    EXPECT_TRUE(grid->isEditing());
    EXPECT_EQ(grid->indexForCell(*grid->cellForItem(7)), 7);
}
