#include "ui/widgets/combox.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

namespace {

struct Listener : platform::Owner, KRComBoxDelegate {
    void selectAtIndex(int index, KRCombox&) override { heard << QString("choose %1").arg(index); }
    void tapAction(bool open) override { heard << (open ? "open" : "shut"); }
    QStringList heard;
};

QStringList levels(int count)
{
    QStringList all;
    for (int i = 0; i < count; ++i)
        all << QString("主机 %1").arg(i);
    return all;
}

const Label& title(const KRCombox& box)
{
    const auto& button = *box.subviews().front();
    return dynamic_cast<Label&>(*button.subviews()[2]);  // after the button's own picture and title
}

}  // namespace

TEST(KRCombox, ListFitsItsRowsAndNeverGrowsAgain)
{
    KRCombox usual(QRectF(0, 0, 280, 30));
    EXPECT_EQ(usual.tableHeight(), 150);
    usual.setLevels(levels(3));
    EXPECT_EQ(usual.tableHeight(), 90);

    KRCombox box(QRectF(0, 0, 280, 46), 460);
    box.setLevels(levels(10));
    box.setLevelIndex(4);
    EXPECT_EQ(box.tableHeight(), 460);
    EXPECT_EQ(title(box).text(), "主机 4");
    box.setLevels(levels(2));
    EXPECT_EQ(box.tableHeight(), 92);
    EXPECT_EQ(title(box).text(), "") << "after a change of height a level is to be chosen anew";
    box.setLevels(levels(10));
    EXPECT_EQ(box.tableHeight(), 92);

    box.setLevelIndex(1);
    box.setLevelIndex(10);
    EXPECT_EQ(box.levelIndex(), 1) << "there is no such level";
    EXPECT_EQ(title(box).text(), "主机 1");
}

TEST(KRCombox, OpensChoosesAndCloses)
{
    Screen screen;
    Listener listener;
    auto box = screen.window().add<KRCombox>(QRectF(20, 100, 280, 46), 138);
    auto above = screen.window().add<View>(QRectF(20, 150, 280, 200));
    box->setLevels(levels(3));
    box->setLevelIndex(0);
    box->setDelegate(&listener);
    screen.tap(QPointF(160, 120));
    EXPECT_TRUE(box->isOpen());
    screen.wait(1s);
    EXPECT_EQ(box->frame(), QRectF(20, 100, 280, 184));
    EXPECT_EQ(screen.window().subviews().back(), box) << "the list must lie above its neighbours";
    screen.save("combox");
    screen.tap(QPointF(160, 100 + 46 * 3 + 23));
    screen.wait(1s);
    EXPECT_FALSE(box->isOpen());
    EXPECT_EQ(box->frame(), QRectF(20, 100, 280, 46));
    EXPECT_EQ(title(*box).text(), "主机 2");
    EXPECT_EQ(listener.heard.join(", "), "open, shut, choose 2");

    // Its place in the page is where the page has put it, so opening it may not lay the page out anew.
    struct Page : View {
        void layoutSubviews() override { ++layouts; }
        int layouts = 0;
    };
    auto page = std::make_shared<Page>();
    screen.window().addSubview(page);
    auto inner = page->add<KRCombox>(QRectF(0, 0, 100, 30));
    page->layoutIfNeeded();
    inner->tapAction();
    page->layoutIfNeeded();
    EXPECT_EQ(page->layouts, 1);
    page->removeFromSuperview();

    // Two quick taps leave it shut, and it opens again.
    screen.tap(QPointF(160, 120));
    screen.tap(QPointF(160, 120));
    screen.wait(1s);
    EXPECT_EQ(box->frame().height(), 46);
    screen.tap(QPointF(160, 120));
    screen.wait(1s);
    EXPECT_EQ(box->frame().height(), 184);
}

TEST(KRCombox, OutlivesItsListenerAndStaysOnTheScreen)
{
    Screen screen;
    auto box = screen.window().add<KRCombox>(QRectF(20, 400, 280, 46), 460);
    box->setLevels(levels(10));
    box->setDelegate(std::make_unique<Listener>().get());
    box->tapAction();
    screen.wait(1s);
    EXPECT_EQ(box->frame().bottom(), 568) << "the last rows must be within reach";
}
