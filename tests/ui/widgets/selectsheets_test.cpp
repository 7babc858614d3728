#include "ui/widgets/selectsheets.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

const QStringList days{"周一", "周二", "周三", "周四", "周五", "周六", "周日"};

struct SelectSheets : testing::Test {
    SelectSheets() { page->setBackgroundColor(QColor(0xf2, 0xf4, 0xf6)); }

    template <class Sheet>
    std::shared_ptr<Sheet> shown(const QStringList& options)
    {
        answers.clear();
        auto sheet = std::make_shared<Sheet>(
            Sheet::screen(), options, [this](const QStringList& chosen) { answers << chosen.join(' '); });
        sheet->titleLabel().setText("重复");
        sheet->showInView(*page);
        screen.wait(1s);
        return sheet;
    }
    void tapRow(ZuvoSelectBaseView& sheet, int row)
    {
        const auto cell = sheet.tableView().cellForRow({0, row});
        ASSERT_TRUE(cell);
        screen.tap(*cell);
    }

    Screen screen;
    std::shared_ptr<View> page = screen.window().add<View>(QRectF(0, 0, 320, 568));
    QStringList answers;
};

}  // namespace

TEST_F(SelectSheets, FitTheirRows)
{
    const std::tuple<int, double, bool> singles[] = {{0, 100, false}, {3, 172, false}, {5, 240, true}};
    for (const auto& [count, height, scrolls] : singles) {
        auto sheet = shown<ZuvoSingleSelectView>(days.mid(0, count));
        EXPECT_EQ(sheet->popUpBgView().frame(), QRectF(0, 568 - height, 320, height));
        EXPECT_EQ(sheet->tableView().frame(), QRectF(0, 40, 320, height - 40)) << "no row is cut";
        EXPECT_EQ(sheet->tableView().isScrollEnabled(), scrolls);
    }
    const std::tuple<int, double, bool> several[] = {{0, 200, false}, {7, 398, false}, {8, 400, true}};
    for (const auto& [count, height, scrolls] : several) {
        auto sheet = shown<ZuvoMultiSelectView>((days + days).mid(0, count));
        EXPECT_EQ(sheet->popUpBgView().height(), height);
        EXPECT_EQ(sheet->tableView().frame(), QRectF(0, 45, 320, height - 90));
        EXPECT_EQ(sheet->tableView().isScrollEnabled(), scrolls);
    }
}

TEST_F(SelectSheets, OneTapChooses)
{
    auto sheet = shown<ZuvoSingleSelectView>({"只执行一次", "工作日", "自定义"});
    sheet->setSelectedData("只执行一次");
    screen.save("singleselect");
    tapRow(*sheet, 1);
    EXPECT_EQ(answers, QStringList("工作日"));
    EXPECT_NE(sheet->tableView().cellForRow({0, 0})->textLabel().textColor(),
              sheet->tableView().cellForRow({0, 1})->textLabel().textColor());
    screen.tap(QPointF(160, 500));  // while it closes
    screen.wait(1s);
    EXPECT_EQ(answers, QStringList("工作日"));
    EXPECT_EQ(sheet->superview(), nullptr);

    sheet = shown<ZuvoSingleSelectView>({"只执行一次"});
    screen.tap(QPointF(160, 100));
    screen.wait(1s);
    EXPECT_TRUE(answers.isEmpty());
    EXPECT_EQ(sheet->superview(), nullptr);
}

TEST_F(SelectSheets, SeveralAreToldInTheOrderOfTheirTicks)
{
    auto sheet = shown<ZuvoMultiSelectView>(days);
    sheet->setSelectedData({"周一", "周三"});
    tapRow(*sheet, 1);
    screen.save("multiselect");
    tapRow(*sheet, 0);
    screen.tap(sheet->sureButton());
    EXPECT_EQ(answers, QStringList("周三 周二"));

    sheet = shown<ZuvoMultiSelectView>(days);
    tapRow(*sheet, 1);
    screen.tap(sheet->cancelButton());
    screen.wait(1s);
    EXPECT_TRUE(answers.isEmpty());
    EXPECT_EQ(sheet->superview(), nullptr);
}
