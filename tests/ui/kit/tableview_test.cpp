#include "ui/kit/tableview.h"
#include "support/screen.h"
#include "ui/kit/font.h"
#include "ui/kit/swipecell.h"

#include <gtest/gtest.h>

#include <set>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Page : platform::Owner, TableDataSource, TableDelegate {
    std::vector<QStringList> sections{1};
    std::vector<IndexPath> chosen;
    std::set<TableViewCell*> made;
    QString heard, header = "第%1组";
    double (*height)(int row) = [](int) { return 50.0; };
    int asked = 0;

    int numberOfSections(TableView&) override { return int(sections.size()); }
    int numberOfRowsInSection(TableView&, int section) override
    {
        return int(sections.at(size_t(section)).size());
    }
    std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override
    {
        ++asked;
        auto cell = table.reusableCell<TableViewCell>("row", TableViewCell::Style::Subtitle);
        made.insert(cell.get());
        cell->textLabel().setText(sections.at(size_t(path.section)).at(path.row));
        cell->detailTextLabel().setText(QStringLiteral("在线 · 客厅"));
        cell->imageView().setImage(picture);
        cell->setAccessoryType(path.row % 3 == 2 ? TableViewCell::Accessory::Checkmark
                                                 : TableViewCell::Accessory::Disclosure);
        return cell;
    }
    double heightForRow(TableView&, const IndexPath& path) override { return height(path.row); }
    QString titleForHeader(TableView&, int section) override
    {
        return sections.size() > 1 ? header.arg(section + 1) : QString();
    }
    void didSelectRow(TableView&, const IndexPath& path) override { chosen.push_back(path); }
    bool canEditRow(TableView&, const IndexPath& path) override { return path.row != 0; }
    void commitDelete(TableView& table, const IndexPath& path) override
    {
        sections.at(size_t(path.section)).removeAt(path.row);
        table.deleteRow(path);
    }

    Image picture = [] {
        QImage pixels(80, 80, QImage::Format_ARGB32_Premultiplied);
        pixels.fill(QColor(0, 0xaa, 0xee));
        return Image(pixels, 2);
    }();
};

QStringList names(int count, const QString& before = "设备")
{
    QStringList list;
    for (int i = 0; i < count; ++i)
        list << before + QString::number(i);
    return list;
}

struct Table : testing::Test {
    Screen screen;
    Page page;
    std::shared_ptr<TableView> table = screen.window().add<TableView>(QRectF(0, 0, 320, 568));

    void SetUp() override
    {
        table->setDataSource(&page);
        table->setDelegate(&page);
    }
    // What a person reads from top to bottom.
    QStringList read()
    {
        screen.window().layoutIfNeeded();
        QStringList texts;
        for (const auto& cell : table->visibleCells())
            texts << cell->textLabel().text();
        return texts;
    }
};

// Lets go of a swiped row right after the wheel has turned it out of sight, before the next picture.
void swipeAndTurnAway(Screen& screen)
{
    screen.press(QPointF(200, 75));
    screen.moveTo(QPointF(150, 75));
    screen.moveTo(QPointF(60, 75));
    screen.window().turnWheel(QPointF(200, 75), QPointF(0, -600));
    screen.release();
    screen.wait(1s);
}

}  // namespace

TEST_F(Table, ReusesItsFewRowsForAThousand)
{
    page.sections = {names(1000)};
    page.height = [](int row) { return row % 2 ? 60.0 : 40.0; };
    screen.picture();
    EXPECT_EQ(table->contentSize().height(), 50000);
    for (int i = 0; i < 40; ++i) {
        table->setContentOffset(QPointF(0, 37 * i));
        screen.picture();
    }
    EXPECT_LE(page.made.size(), 568u / 50 + 3);
    EXPECT_LE(table->subviews().size(), 568u / 50 + 3);
    const auto first = table->indexPathForRowAtPoint(QPointF(5, table->contentOffset().y()));
    ASSERT_TRUE(first);
    EXPECT_EQ(read().front(), page.sections[0][first->row]);
    table->scrollToRow({0, 999}, TableView::Position::Bottom, false);
    EXPECT_EQ(read().back(), "设备999");
    EXPECT_FALSE(table->cellForRow({0, 3}));
    screen.save("table");
    const int before = page.asked;
    table->reloadRow({0, 998});
    read();
    EXPECT_EQ(page.asked, before + 1);
}

// Or a finger that is on one would lose it.
TEST_F(Table, GivesEachPlaceItsOwnCellBackAfterAReload)
{
    page.sections = {names(100)};
    for (const double y : {0.0, 30.0, 100.0, 290.0, 10.0, 125.0}) {
        table->setContentOffset({0, y});
        table->layoutIfNeeded();
        const auto before = table->visibleCells();
        table->reloadData();
        table->layoutIfNeeded();
        EXPECT_EQ(table->visibleCells(), before) << y;
    }
}

TEST_F(Table, NeverAsksForRowsThatHaveGone)
{
    page.sections = {names(100), names(100)};
    screen.picture();
    page.sections = {names(5)};  // at() would throw for anything else
    table->setContentOffset(QPointF(0, 3000));
    screen.picture();
    table->setContentOffset(QPointF(0, 6000));
    screen.picture();
    EXPECT_TRUE(read().isEmpty());
    table->reloadSections({1});
    EXPECT_EQ(read(), names(5));
    EXPECT_EQ(table->contentOffset().y(), 0);
    screen.wait(500ms);
    page.sections = {names(2)};
    screen.tap(*table->cellForRow({0, 3}));  // still in sight, but no row any more
    EXPECT_TRUE(page.chosen.empty());
    screen.tap(*table->cellForRow({0, 1}));
    EXPECT_EQ(page.chosen, (std::vector<IndexPath>{{0, 1}}));
    page.sections.clear();
    table->reloadRow({0, 1});
    EXPECT_TRUE(read().isEmpty());
}

TEST_F(Table, HighlightsUntilADragBegins)
{
    page.sections = {names(100)};
    screen.press(QPointF(100, 120));
    const auto cell = table->cellForRow({0, 2});
    EXPECT_TRUE(cell->isHighlighted());
    screen.moveTo(QPointF(100, 100));
    EXPECT_FALSE(cell->isHighlighted());
    screen.release();
    EXPECT_TRUE(page.chosen.empty());
    screen.wait(1s);
    screen.press(QPointF(100, 120));
    screen.window().cancelTouches();
    screen.tap(QPointF(100, 120));
    screen.tap(QPointF(100, 120));  // a double tap
    EXPECT_EQ(page.chosen.size(), 1u);
    EXPECT_EQ(table->indexPathForSelectedRow(), page.chosen[0]);
    EXPECT_TRUE(table->cellForRow(page.chosen[0])->isSelected());
    table->deselectRow(page.chosen[0]);
    EXPECT_FALSE(table->cellForRow(page.chosen[0])->isSelected());
}

TEST_F(Table, KeepsAHeaderWhileItsRowsPass)
{
    page.sections = {names(10, "甲"), names(20, "乙")};
    const auto headerAt = [&](double y) {
        screen.window().layoutIfNeeded();
        auto hit = table->subviews().back();
        for (const auto& view : table->subviews()) {
            if (!dynamic_cast<TableViewCell*>(view.get()) && view->frame().contains(QPointF(5, y)))
                hit = view;
        }
        return dynamic_cast<Label&>(*hit->subviews().at(0)).text();
    };
    table->setContentOffset(QPointF(0, 300));
    EXPECT_EQ(headerAt(301), "第1组");
    screen.save("table_sections");
    table->setContentOffset(QPointF(0, 515));  // pushed out by the next one
    EXPECT_EQ(headerAt(516), "第1组");
    EXPECT_EQ(headerAt(529), "第2组");
    table->scrollToRow({1, 0}, TableView::Position::Top, false);
    EXPECT_EQ(table->contentOffset().y(), 528);
}

TEST_F(Table, AsksForItsHeadersAgainWhenItIsReloaded)
{
    page.sections = {names(1), names(1)};
    ASSERT_TRUE(screen.find("第1组"));
    page.header = "%1楼";
    table->reloadData();
    EXPECT_TRUE(screen.find("1楼") && !screen.find("第1组"));
}

TEST_F(Table, DeletesASwipedRowWithAFadeWhileScrolledToTheEnd)
{
    page.sections = {names(30)};
    table->scrollToRow({0, 29}, TableView::Position::Bottom, false);
    EXPECT_EQ(table->contentOffset().y(), 932);
    const auto cell = table->cellForRow({0, 25});
    const double y = cell->frame().center().y() - 932;
    screen.press(QPointF(200, y));
    screen.moveTo(QPointF(190, y));
    EXPECT_TRUE(table->hasOpenRow());
    screen.window().cancelTouches();
    EXPECT_FALSE(table->hasOpenRow());
    screen.drag(QPointF(200, y), QPointF(100, y));
    screen.wait(1s);
    EXPECT_EQ(table->contentOffset().y(), 932);
    screen.save("table_delete");
    for (int i = 0; i < 2; ++i, screen.wait(300ms))
        screen.tap(QPointF(100, 100));  // closes the button and presses nothing
    screen.wait(1s);
    EXPECT_TRUE(page.chosen.empty());
    screen.tap(QPointF(290, y));
    EXPECT_EQ(page.chosen.size(), 1u);
    EXPECT_EQ(page.sections[0].size(), 30);

    screen.drag(QPointF(200, y), QPointF(100, y));
    screen.wait(1s);
    screen.tap(QPointF(290, y));
    EXPECT_EQ(page.sections[0].size(), 29);
    EXPECT_EQ(table->contentOffset().y(), 882);
    screen.wait(150ms);
    EXPECT_NEAR(cell->shownAlpha(), 0.5, 0.1);
    EXPECT_TRUE(cell->superview());
    screen.save("table_deleting");
    screen.wait(1s);
    EXPECT_FALSE(cell->superview());
    auto expected = names(30).mid(17);
    expected.removeOne("设备25");
    EXPECT_EQ(read(), expected);
    page.sections[0].insert(20, "新");
    table->insertRow({0, 20});
    screen.wait(1s);
    EXPECT_EQ(table->cellForRow({0, 20})->textLabel().text(), "新");
    EXPECT_EQ(table->cellForRow({0, 21})->textLabel().text(), "设备20");
    EXPECT_EQ(table->subviews().size(), table->visibleCells().size());
    screen.drag(QPointF(200, 20), QPointF(280, 20));  // the other way
    EXPECT_EQ(table->cellForRow({0, 18})->bounds().x(), 0);
}

TEST_F(Table, GivesNoRowThatHasMovedUpToAFingerAimedAtAnother)
{
    using Paths = std::vector<IndexPath>;
    for (const bool slides : {true, false}) {
        page.sections = {names(30)};
        page.chosen.clear();
        table->reloadData();
        screen.wait(1s);
        const auto remove = [&](int row) {
            screen.window().layoutIfNeeded();
            page.sections[0].removeAt(row);
            slides ? table->deleteRow({0, row}) : table->reloadData();
        };
        remove(1);
        screen.wait(300ms);
        screen.tap({100, 125});
        EXPECT_EQ(page.chosen, Paths());
        screen.tap({100, 25});
        EXPECT_EQ(page.chosen, Paths({{0, 0}})) << "which hasn't moved";
        screen.wait(500ms);
        screen.tap({100, 125});
        EXPECT_EQ(page.chosen, Paths({{0, 0}, {0, 2}}));
        screen.wait(500ms);

        remove(1);
        screen.wait(200ms);
        remove(8);
        screen.tap({100, 125});
        EXPECT_EQ(page.chosen.size(), 2u) << "which moved before the last change";
        screen.wait(500ms);

        remove(1);
        screen.drag({250, 125}, {60, 125});
        EXPECT_FALSE(table->hasOpenRow());
        for (int tap = 0; tap < 2; ++tap) {
            screen.wait(600ms);
            screen.tap({250, 125});
        }
        EXPECT_EQ(page.chosen.size(), 2u) << "where its button would be, and then the answer to a question";
        screen.wait(500ms);
        screen.press({250, 125});
        remove(1);
        screen.moveTo({150, 125});
        screen.moveTo({60, 125});
        screen.release();
        EXPECT_FALSE(table->hasOpenRow()) << "the finger was on it before";

        screen.wait(500ms);
        remove(2);
        screen.drag({250, 125}, {60, 125});
        EXPECT_TRUE(table->hasOpenRow()) << "who deletes one after the other means the next one";
        table->closeSwipe();
        screen.wait(500ms);

        remove(1);
        screen.drag({100, 325}, {100, 125});
        EXPECT_GT(table->contentOffset().y(), 100);
        screen.wait(3s);
        table->setContentOffset({});
    }
}

TEST_F(Table, EndsTheSwipeOfARowThatHasLeftTheWindow)
{
    page.sections = {names(30)};
    screen.picture();
    swipeAndTurnAway(screen);
    EXPECT_FALSE(table->hasOpenRow());
}

TEST_F(Table, ShowsWhatTheSourceHasWhenADeletedRowIsStillThere)
{
    page.sections = {names(20)};
    screen.picture();
    table->deleteRow({0, 3});
    screen.wait(1s);
    EXPECT_EQ(read(), names(12));
}

TEST_F(Table, SurvivesChangesInTheMiddleOfItsQuestions)
{
    struct Source : Page {
        int numberOfSections(TableView& table) override
        {
            if (cellsMade == 1 && std::exchange(reloads, false))  // asked about the next row
                table.reloadData();
            return Page::numberOfSections(table);
        }
        std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override
        {
            auto cell = Page::cellForRow(table, path);
            if (path.row == 5) {
                sections[0] = names(3);
                table.reloadData();
            }
            ++cellsMade;
            return cell;
        }
        bool reloads = true;
        int cellsMade = 0;
    } source;
    source.sections = {names(20)};
    table->setDataSource(&source);
    table->setDelegate(nullptr);
    screen.picture();
    EXPECT_EQ(read(), names(3));
}

TEST(SwipeCell, UncoversItsButtonsAndClosesOnATap)
{
    struct Owner : Page, SwipeCellDelegate {
        std::shared_ptr<TableViewCell> cellForRow(TableView& table, const IndexPath& path) override
        {
            auto cell = table.reusableCell<SwipeCell>("row");
            cell->textLabel().setText(sections[0][path.row]);
            cell->setSwipeDelegate(this);
            cell->setRightButtons({{"编辑", QColor(0xc0, 0xc0, 0xc0)}, {"删除\n全部"}});
            return cell;
        }
        void swipeWillChange(SwipeCell&, bool open) override { heard += open ? "o" : "c"; }
        void swipeButtonTapped(SwipeCell&, int index) override { heard += QString::number(index); }
    } page;
    Screen screen;
    auto table = screen.window().add<TableView>(QRectF(0, 0, 320, 568));
    page.sections = {names(30)};
    table->setDataSource(&page);
    table->setDelegate(&page);
    const auto cell = std::dynamic_pointer_cast<SwipeCell>(table->cellForRow({0, 2}));
    screen.drag(QPointF(250, 125), QPointF(120, 125), 1000ms);
    screen.wait(1s);
    EXPECT_TRUE(cell->isOpen());
    EXPECT_EQ(cell->bounds().x(), 140);
    screen.save("swipe_cell");
    screen.tap(QPointF(300, 125));
    screen.tap(QPointF(200, 125));
    EXPECT_EQ(page.heard, "o10");
    screen.tap(QPointF(50, 125));
    screen.wait(200ms);
    screen.tap(QPointF(50, 125));  // a double tap only closes it
    screen.wait(1s);
    EXPECT_EQ(cell->bounds().x(), 0);
    EXPECT_EQ(page.heard, "o10c");
    EXPECT_TRUE(page.chosen.empty());
    screen.drag(QPointF(250, 125), QPointF(230, 125), 1000ms);  // too short
    EXPECT_FALSE(cell->isOpen());
    cell->showButtons(false);
    table->reloadData();
    screen.picture();
    EXPECT_FALSE(cell->isOpen()) << "filled anew it is closed";
    swipeAndTurnAway(screen);
    EXPECT_FALSE(table->hasOpenRow()) << "the row that its cell shows now";
}
