#include "support/screen.h"
#include "ui/kit/button.h"
#include "ui/kit/countdownpicker.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

// Hours in five copies, of which the middle one is shown after each choice, and a unit that doesn't turn.
struct Hours : platform::Owner, WheelSource {
    int numberOfColumns(WheelPicker&) override { return 2; }
    int numberOfRows(WheelPicker&, int column) override { return column == 0 ? rows : 1; }
    double widthOfColumn(WheelPicker&, int) override { return 60; }
    QString titleForRow(WheelPicker&, int row, int) override { return QString::number(row % 24); }
    std::shared_ptr<View> viewForRow(WheelPicker& picker, int row, int column,
                                     const std::shared_ptr<View>& reused) override
    {
        views += !reused;
        return WheelSource::viewForRow(picker, row, column, reused);
    }
    void didSelectRow(WheelPicker& picker, int row, int column) override
    {
        chosen.push_back(row);
        if (column == 0 && rows == 120)
            picker.selectRow(48 + row % 24, 0);
    }

    int rows = 120;
    int views = 0;
    std::vector<int> chosen;
};

}  // namespace

class Wheels : public testing::Test {
protected:
    Wheels()
    {
        picker->setSource(&hours);
        picker->on(Event::ValueChanged, &screen.window(), [this] { ++changes; });
    }

    Screen screen;
    Hours hours;
    std::shared_ptr<WheelPicker> picker = screen.window().add<WheelPicker>(QRectF(0, 0, 320, 180));
    int changes = 0;
    const QPointF wheel{130, 90};  // the two columns of 60 stand in the middle
};

TEST_F(Wheels, SnapToARowAndTellOnlyOfTheUsersChoices)
{
    picker->selectRow(55, 0);
    picker->selectRow(57, 0, true);
    EXPECT_EQ(picker->selectedRow(0), 57);
    screen.wait(2s);
    screen.window().turnWheel(wheel, {-40, 0});  // across
    screen.wait(2s);
    EXPECT_EQ(changes, 0);

    screen.drag(wheel, wheel - QPointF(0, 90), 3s);  // slowly, by two rows
    EXPECT_EQ(changes, 0) << "it is still coming to rest";
    screen.wait(2s);
    EXPECT_EQ(hours.chosen, std::vector{59});
    EXPECT_EQ(picker->selectedRow(0), 59);

    screen.drag(wheel, wheel + QPointF(0, 80), 100ms);  // a throw rolls on
    screen.wait(2s);
    ASSERT_EQ(hours.chosen.size(), 2u);
    EXPECT_LT(hours.chosen[1], 55);
    EXPECT_EQ(changes, 2);

    picker->selectRow(60, 0);
    screen.tap(wheel + QPointF(0, 40));  // the row below
    screen.wait(2s);
    EXPECT_EQ(hours.chosen.back(), 61);
}

// A wheel seems to stand long before it does, and whoever taps "save" means what stands in the band.
TEST_F(Wheels, RestAtOnceWhenTheUserTouchesSomethingElse)
{
    auto save = screen.window().add<Button>(QRectF(0, 200, 320, 40));
    int saved = -1;
    save->on(Event::UpInside, save.get(), [&] { saved = picker->selectedRow(0); });
    for (const auto rolls : {0ms, 100ms, 500ms, 900ms}) {
        hours.chosen.clear();
        changes = 0;
        picker->selectRow(60, 0);
        screen.drag(wheel, wheel + QPointF(0, 80), 100ms);
        screen.wait(rolls);
        const int shown = picker->selectedRow(0);
        EXPECT_LT(shown, 60);
        EXPECT_EQ(changes, 0) << "it still rolls";
        screen.tap(*save);
        EXPECT_EQ(saved % 24, shown % 24);
        screen.wait(2s);
        EXPECT_EQ(hours.chosen, std::vector{shown});
        EXPECT_EQ(changes, 1);
    }

    // A finger that still holds the wheel lets go of it.
    const int before = picker->selectedRow(0);
    screen.press(wheel);
    screen.moveTo(wheel + QPointF(10, -5));  // a thumb may set out askew
    screen.moveTo(wheel - QPointF(0, 30));
    screen.moveTo(wheel - QPointF(0, 90));
    const int held = picker->selectedRow(0);
    EXPECT_NE(held, before);
    screen.tap(*save);
    EXPECT_EQ(saved, held);
}

TEST_F(Wheels, TellOnceWhenAllOfThemRest)
{
    auto both = screen.window().add<CountDownPicker>(QRectF(0, 200, 320, 180));
    std::vector<int> told;
    both->on(Event::ValueChanged, both.get(), [&] { told.push_back(int(both->duration().count())); });
    screen.drag(QPointF(75, 290), QPointF(75, 250), 100ms);
    screen.wait(200ms);
    screen.drag(QPointF(185, 290), QPointF(185, 250), 100ms);  // the hours roll on
    screen.wait(3s);
    ASSERT_EQ(told.size(), 1u);
    EXPECT_GT(told[0] / 60, 0);
    EXPECT_GT(told[0] % 60, 0);
}

TEST_F(Wheels, NeverEndWithManyCopies)
{
    picker->selectRow(119, 0);
    screen.drag(wheel, wheel - QPointF(0, 80));  // pulled past the end
    screen.wait(2s);
    EXPECT_EQ(hours.chosen, std::vector{119});
    EXPECT_EQ(picker->selectedRow(0), 71);
    EXPECT_LE(hours.views, 8) << "rows out of sight give their views to others";
}

TEST_F(Wheels, KeepTheirPlaceWhenRowsGoAndStopWhenSetDuringATurn)
{
    picker->selectRow(100, 0);
    hours.rows = 10;
    picker->reload();
    EXPECT_EQ(picker->selectedRow(0), 9);
    screen.drag(wheel, wheel + QPointF(0, 80), 100ms);
    screen.wait(50ms);
    picker->selectRow(3, 0);
    screen.wait(2s);
    EXPECT_EQ(picker->selectedRow(0), 3);
    EXPECT_TRUE(hours.chosen.empty());
    hours.rows = 0;
    picker->reload();
    EXPECT_EQ(picker->selectedRow(0), -1);
    screen.drag(wheel, wheel + QPointF(0, 80), 100ms);
    screen.wait(2s);
}

TEST_F(Wheels, MayGoWhileAFingerTurnsThem)
{
    screen.press(wheel);
    screen.moveTo(wheel + QPointF(0, 30));
    picker->removeFromSuperview();
    picker.reset();
    screen.moveTo(wheel + QPointF(0, 60));
    screen.release();
    screen.wait(2s);
    EXPECT_EQ(changes, 0);
}

TEST(CountDownPicker, ShowsAndTakesHoursAndMinutes)
{
    Screen screen(QSizeF(320, 240));
    auto picker = screen.window().add<CountDownPicker>(QRectF(0, 20, 320, 200));
    picker->setDuration(1min * (2 * 60 + 59));
    EXPECT_EQ(picker->duration(), 179min);
    int changes = 0;
    picker->on(Event::ValueChanged, &screen.window(), [&] { ++changes; });
    screen.drag(QPointF(180, 120), QPointF(180, 80), 3s);
    screen.wait(2s);
    EXPECT_EQ(picker->duration(), 120min) << "the minutes go round, the hour stays";
    EXPECT_EQ(changes, 1);
    screen.save("countdownpicker");
}
