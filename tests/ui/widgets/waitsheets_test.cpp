/*
 * Runs the count-up and count-down sheets against the screen's clock and checks their text, their
 * bar and how they end. Each sheet is shown on a shared page, and its closing callback writes to a
 * log, so a test can see both who ended it and that it was told just once. The log has to be
 * cleared before another sheet is shown in the same test.
 */
#include "ui/widgets/waitsheets.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct WaitSheets : testing::Test {
    WaitSheets() { page->setBackgroundColor(QColor(0xf2, 0xf4, 0xf6)); }

    // Leaving seconds at 0 keeps the sheet's own time limit, which the tests take to be 30 for
    // counting up and 60 for counting down.
    template <class Sheet>
    std::shared_ptr<Sheet> shown(qint64 seconds = 0)
    {
        auto sheet = std::make_shared<Sheet>();
        if (seconds > 0)
            sheet->setTimeCount(seconds);
        sheet->showInView(*page, [this](bool byPage) { log << (byPage ? "by the page" : "by itself"); });
        return sheet;
    }
    // The text of the seconds.
    static QString seconds(Sheet& sheet)
    {
        // Finds the label by its ending, so a message text ending in the same character could be
        // taken for it. Without a match the result is an empty string.
        for (const auto& view : sheet.popUpBgView().subviews()) {
            if (auto* label = dynamic_cast<Label*>(view.get()); label && label->text().endsWith("秒"))
                return label->text();
        }
        return {};
    }
    // How long the bar's fill is seen to be.
    static double filled(Sheet& sheet)
    {
        for (const auto& view : sheet.popUpBgView().subviews()) {
            // Measures the fill as it is drawn at this moment, not the width it is heading for. A
            // sheet without a bar gives -1, which no expected width matches.
            if (auto* bar = dynamic_cast<WaitBar*>(view.get()))
                return bar->subviews().front()->shownBounds().width();
        }
        return -1;
    }

    // Must stay above page, whose initializer already uses the screen.
    Screen screen;
    std::shared_ptr<View> page = screen.window().add<View>(QRectF(0, 0, 320, 568));
    QStringList log;
};

}  // namespace

TEST_F(WaitSheets, CountUpFillsItsBarAndEnds)
{
    for (const int limit : {30, 40}) {
        log.clear();
        auto sheet = shown<ZuvoCountUpView>(limit == 30 ? 0 : limit);
        screen.wait(100ms);
        EXPECT_EQ(seconds(*sheet), "1秒");
        // Now 200 ms past half the limit. The full bar is 276 wide, so for 30 seconds it shows 276
        // * 15.2 / 30, about 139.8, which is why a tolerance is needed.
        screen.wait(100ms + limit * 500ms);
        EXPECT_NEAR(filled(*sheet), 138, 2);
        sheet->messageLabel().setText("2");
        sheet->setNeedsLayout();  // which doesn't disturb the bar
        screen.wait(10ms);
        EXPECT_NEAR(filled(*sheet), 138, 3);
        EXPECT_EQ(sheet->popUpBgView().frame(), QRectF(0, 368, 320, 200));
        screen.save("countup");
        // Brings the clock to 1090 ms before the limit. The text starts at 1, so after 28.91 s it
        // reads 29, and a second later it reads 30 and the sheet ends.
        screen.wait(limit * 500ms - 1300ms);
        EXPECT_EQ(seconds(*sheet), QString("%1秒").arg(limit - 1));
        EXPECT_TRUE(log.isEmpty());
        screen.wait(1s);
        EXPECT_EQ(seconds(*sheet), QString("%1秒").arg(limit));
        EXPECT_EQ(log, QStringList("by itself"));
        screen.wait(60s);
        EXPECT_EQ(log.size(), 1);
        EXPECT_EQ(sheet->superview(), nullptr);
    }
}

TEST_F(WaitSheets, CountUpWithoutACloseButtonFollowsTheProgress)
{
    auto sheet = shown<ZuvoCountUpView>(40);
    sheet->setIsModal(true);
    sheet->setIsShowCloseButton(false);
    screen.wait(5s);
    screen.window().layoutIfNeeded();
    // Without the close button the bar ignores the clock and waits for setProgress, and the sheet
    // is 50 lower in height.
    EXPECT_EQ(filled(*sheet), 0);
    EXPECT_EQ(sheet->popUpBgView().frame(), QRectF(0, 418, 320, 150));
    sheet->setProgress(0.5);
    screen.wait(500ms);
    EXPECT_EQ(filled(*sheet), 138);
    screen.save("countup-progress");
    sheet->setProgress(0.99);
    screen.wait(1s);
    // A modal sheet stays open when the page above it is touched.
    screen.tap(QPointF(160, 100));
    EXPECT_TRUE(log.isEmpty());
    // Progress beyond 1 fills the bar to 276 and no further, and ends the sheet; 0.99 did not.
    sheet->setProgress(1.5);
    screen.wait(500ms);
    EXPECT_EQ(filled(*sheet), 276);
    EXPECT_EQ(log, QStringList("by itself"));
}

TEST_F(WaitSheets, CountUpTellsWhoClosedIt)
{
    const std::tuple<const char*, std::function<void(ZuvoCountUpView&)>, QString> ways[] = {
        {"page", [](auto& sheet) { sheet.closeView(); }, "by the page"},
        {"button", [&](auto& sheet) { screen.tap(sheet.closeButton()); }, "by itself"},
        {"touch", [&](auto&) { screen.press(QPointF(160, 100)); }, "by itself"}};
    for (const auto& [name, close, answer] : ways) {
        log.clear();
        auto sheet = shown<ZuvoCountUpView>();
        screen.wait(3s);
        close(*sheet);
        EXPECT_EQ(log, QStringList(answer)) << name;
        // Runs well past the 30 second limit, so a timer still going after the close would show up
        // as a second entry.
        screen.wait(60s);
        screen.release();
        EXPECT_EQ(log.size(), 1) << name;
    }
}

TEST_F(WaitSheets, CountDownEndsByItselfOrByThePage)
{
    auto sheet = shown<ZuvoCountDownView>();
    EXPECT_EQ(seconds(*sheet), "60秒");
    screen.wait(30s);
    EXPECT_EQ(seconds(*sheet), "30秒");
    EXPECT_NEAR(filled(*sheet), 138, 3);
    screen.save("countdown");
    screen.tap(QPointF(160, 100));
    EXPECT_TRUE(log.isEmpty());
    // At 59 seconds it is still open: unlike the count-up, this one takes its full 60 seconds and
    // ends on 0.
    screen.wait(29s);
    EXPECT_TRUE(log.isEmpty());
    screen.wait(1s);
    EXPECT_EQ(seconds(*sheet), "0秒");
    EXPECT_EQ(log, QStringList("by itself"));
    screen.wait(1s);

    log.clear();
    sheet = shown<ZuvoCountDownView>();
    screen.wait(10s);
    sheet->closeView();
    screen.wait(100s);
    EXPECT_EQ(log, QStringList("by the page"));
}
