/*
 * Checks that time pickers wrap, report and turn the way a user expects. Values are read back
 * through selectedRow and a callback, and touches go through a Screen whose clock is advanced by
 * wait, so a wheel must be given time to settle before the next step. Rows are repeated copies of
 * the values, so the value is the row modulo 24 or 60.
 */
#include "ui/widgets/timepickers.h"
#include "support/screen.h"
#include "ui/kit/countdownpicker.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

TEST(ZuvoPickerView, ShowsEachValueFiveTimesAndReturnsToTheMiddle)
{
    ZuvoPickerView picker(QRectF(0, 0, 320, 180));
    const int rows[] = {120, 1, 300, 1}, widths[] = {60, 20, 60, 20};
    for (int column = 0; column < 4; ++column) {
        // The hours 0 to 23 five times give 120 rows and the minutes 300, while columns 1 and 3
        // hold a single row.
        EXPECT_EQ(picker.numberOfRows(picker, column), rows[column]);
        EXPECT_EQ(picker.widthOfColumn(picker, column), widths[column]);
    }
    picker.didSelectRow(picker, 0, 2);  // without anyone who listens
    // Minute row 0 moves to the same value in the middle copy, which starts at 2 * 60 = 120.
    EXPECT_EQ(picker.selectedRow(2), 120);

    QList<std::pair<int, int>> times;
    picker.pickerSelect([&](int hour, int minute) { times << std::pair(hour, minute); });
    picker.selectRow(119, 0);
    EXPECT_TRUE(times.isEmpty()) << "what the page sets is no choice of the user";
    picker.didSelectRow(picker, 119, 0);
    // Row 119 is hour 119 % 24 = 23, and the middle copy of the hours starts at 48, so the wheel
    // goes to 48 + 23 = 71.
    EXPECT_EQ(picker.selectedRow(0), 71);
    picker.didSelectRow(picker, 0, 1);
    picker.didSelectRow(picker, 0, 3);
    // One entry only: the single-row columns 1 and 3 report nothing when they are selected.
    EXPECT_EQ(times, (QList<std::pair<int, int>>{{23, 0}}));
}

// A thumb that is meant for "11 时" lands on the number, on the word or beside both.
TEST(TimePickers, TurnTheNearestWheelWhereverTheyAreTouched)
{
    const QRectF frame(0, 100, 320, 180);
    const std::pair<std::shared_ptr<WheelPicker>, std::vector<int>> pickers[] = {
        {std::make_shared<ZuvoPickerView>(frame), {0, 2}},
        {std::make_shared<CountDownPicker>(frame), {0, 2}},
        {std::make_shared<ZuvoMutltiPickerView>(frame), {0, 2, 5, 7}}};
    for (const auto& [picker, wheels] : pickers) {
        Screen screen;
        screen.window().addSubview(picker);
        screen.window().layoutIfNeeded();
        // Counts on the picker's subviews being in column order, and on the layout above having
        // placed them.
        const auto left = [&](int column) { return picker->subviews()[size_t(column)]->frame().left(); };
        // Gives the first column whose row changed, or the number of columns if none did. The rows
        // are read before the wait, so the choice must already have changed when the gesture
        // returns.
        const auto turned = [&](const std::function<void()>& turn) {
            const auto rows = [&] {
                std::vector<int> chosen;
                for (int column = 0; column < picker->numberOfColumns(); ++column)
                    chosen.push_back(picker->selectedRow(column));
                return chosen;
            };
            for (const int column : wheels)
                picker->selectRow(30, column);
            const auto before = rows();
            turn();
            const auto after = rows();
            screen.wait(2s);
            return int(std::ranges::mismatch(before, after).in1 - before.begin());
        };
        for (double x = 0; x < 320; x += 8) {
            int nearest = 0;
            // The last wheel that starts at or left of x wins, and column 0 if none does. With
            // wheels starting at 80 and 160, x = 152 expects column 0 and x = 160 column 2.
            for (const int column : wheels)
                nearest = left(column) <= x ? column : nearest;
            EXPECT_EQ(turned([&] { screen.drag({x, 190}, {x, 150}); }), nearest) << x;
            EXPECT_EQ(turned([&] { screen.window().turnWheel({x, 190}, {0, -40}); }), nearest) << x;
        }
        picker->setEnabled(false);
        const QPointF word(left(1) + 5, 190);
        EXPECT_EQ(turned([&] { screen.drag(word, word - QPointF(0, 40)); }), picker->numberOfColumns());
    }
}

TEST(ZuvoMutltiPickerView, TellsHoursBeforeMinutes)
{
    Screen screen;
    auto picker = screen.window().add<ZuvoMutltiPickerView>(QRectF(0, 100, 320, 180));
    QList<int> times;
    picker->pickerMultiSelect([&](int beginHour, int endHour, int beginMinute, int endMinute) {
        times = {beginHour, endHour, beginMinute, endMinute};
    });
    const std::pair<int, int> start[] = {{0, 48 + 8}, {2, 120 + 30}, {5, 22}, {7, 15}};  // any copy will do
    // Columns run begin hour, begin minute, end hour, end minute, but the callback takes both
    // hours first. Row 56 is hour 56 % 24 = 8, and the tap one row lower makes it 9.
    for (const auto& [column, row] : start)
        picker->selectRow(row, column);
    screen.window().layoutIfNeeded();
    screen.tap(QPointF(25 + 20, 190 + 40));  // the next begin hour
    screen.wait(2s);
    EXPECT_EQ(times, (QList<int>{9, 22, 30, 15}));
    screen.save("timerange");
}
