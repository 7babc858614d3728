#include "ui/widgets/cells.h"
#include "support/screen.h"
#include "ui/widgets/tabledata.h"

#include <gtest/gtest.h>

using namespace ui;

TEST(JJTableData, KeepsRowsBySection)
{
    JJTableData<QString> data;
    data.setObject("a", {0, 0});
    data.setObject("d", {5, 3});
    EXPECT_EQ(data.numberOfSections(), 2);
    EXPECT_EQ(data.numberOfRowsInSection(3), 0);
    EXPECT_EQ(data.objectAtIndexPath({3, 0}), "");
    EXPECT_EQ(data.objectAtIndexPath({5, 9}), "");
    EXPECT_EQ(data.numberOfRowsInSection(5), 4);
    data.setObject("b", {5, 1});
    EXPECT_EQ(data.numberOfRowsInSection(5), 4) << "it fills the empty place";
    data.setObject("c", {5, 3});
    EXPECT_EQ(data.objectAtIndexPath({5, 3}), "c");
    EXPECT_EQ(data.objectAtIndexPath({5, 4}), "d") << "the row that was there moves on";
}

TEST(Cells, ShowThinLinesAroundTheirContent)
{
    JJTableViewCell first, second;
    second.setRow(1);
    JJTableHeadView head;
    JJTableFooterView foot;
    const std::pair<TableViewCell*, QRectF> cases[] = {{&first, {0, 1, 320, 42}},
                                                       {&second, {0, 0, 320, 43}},
                                                       {&head, {0, 1, 320, 43}},
                                                       {&foot, {0, 0, 320, 43}}};
    for (const auto& [cell, content] : cases) {
        cell->setFrame(0, 0, 320, 44);
        cell->layoutIfNeeded();
        EXPECT_EQ(cell->contentView().frame(), content);
    }
    second.setIndexPath({2, 0});
    second.layoutIfNeeded();
    EXPECT_EQ(second.contentView().frame().top(), 1);
}

TEST(Cells, SwitchOverByThemselvesOrLeaveItToThePage)
{
    Screen screen;
    QStringList heard;
    auto plain = screen.window().add<TitleSwitchCell>();
    plain->setFrame(0, 100, 320, 44);
    plain->setBlock([&](bool on) { heard << (on ? "on" : "off"); });
    auto booking = screen.window().add<AirCleanerTimeTableViewCell>();
    booking->setFrame(0, 200, 320, 60);
    booking->setRow(7);
    booking->setSwitchBtnChange([&](int row) { heard << QString::number(row); });
    screen.tap(QPointF(280, 122));
    screen.tap(QPointF(280, 122));
    screen.tap(QPointF(280, 230));
    EXPECT_EQ(heard.join(' '), "on off 7");
    EXPECT_FALSE(booking->switchBtn().isSelected());
}
