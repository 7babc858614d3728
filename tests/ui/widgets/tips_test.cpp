/*
 * Checks two overlays by touching the screen where their parts should be: a tip laid over a table,
 * and a menu of actions. The tip may take taps on its button but must leave dragging to the table
 * underneath. The menu has to grow with its items and send each tap to the matching method.
 */
#include "ui/widgets/tips.h"
#include "support/screen.h"
#include "ui/kit/tableview.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

TEST(DataTip, LeavesTheListBelowItToTheFinger)
{
    Screen screen;
    auto table = screen.window().add<TableView>(QRectF(0, 64, 320, 504));
    // The table has no rows, so without this there would be nothing to pull.
    table->setAlwaysBounceVertical(true);
    int taps = 0;
    KRDataTipView::showInView(*table, KRDataTipView::NoNetwork);
    screen.save("tip-offline");
    KRDataTipView::showInView(*table, KRDataTipView::Buy, "还没有购买任何服务\n看看有什么适合您的",
                              [&] { ++taps; });
    screen.save("tip-buy");
    screen.tap(QPointF(160, 64 + 252 + 10));
    EXPECT_EQ(taps, 0) << "on the text";
    screen.tap(QPointF(160, 64 + 252 + 60));
    EXPECT_EQ(taps, 1);

    screen.press(QPointF(160, 200));
    for (int y = 210; y <= 300; y += 10) {
        screen.wait(20ms);
        screen.moveTo(QPointF(160, y));
    }
    // Read while the finger is still down, because the list springs back after the release.
    EXPECT_LT(table->contentOffset().y(), -10);
    screen.release();
    screen.wait(2s);

    KRDataTipView::hideInView(*table);
    screen.tap(QPointF(160, 64 + 252 + 60));
    EXPECT_EQ(taps, 1);
}

TEST(Popover, HangsBelowTheBarAndSendsItsActions)
{
    Screen screen;
    struct Page : platform::Owner {
        void share() { log << "share"; }
        void remove() { log << "delete"; }
        QStringList log;
    } page;
    auto menu = std::make_shared<KRPopoverView>();
    menu->addItemWithTarger(&page, &Page::share, "分享设备");
    screen.window().addSubview(menu);
    menu->addItemWithTarger(&page, &Page::remove, "删除设备");
    // Two rows of 44 and 8 above them make 96, though the second item came after the menu was
    // shown. The taps below hit the row centres, 22 and 44 + 22 = 66.
    EXPECT_EQ(menu->frame(), QRectF(180, 64, 130, 96));
    screen.save("popover");
    screen.tap(QPointF(240, 64 + 8 + 22));
    screen.tap(QPointF(240, 64 + 8 + 66));
    EXPECT_EQ(page.log, QStringList({"share", "delete"}));
}
