#include "ui/widgets/fakenavigationbar.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;

namespace {

struct Page : platform::Owner, KRFakeNavigationViewDelegate {
    void fakeNavigationViewDidClickLeftButton() override { ++backs; }
    int backs = 0;
};

struct TheTopBar : testing::Test {
    TheTopBar()
    {
        bar.titleLabel().setText("设备管理");
        screen.window().setBackgroundColor(QColor(0xf2, 0xf4, 0xf6));
    }

    Screen screen;
    std::shared_ptr<KRFakeNavigationView> view =
        screen.window().add<KRFakeNavigationView>(QRectF(0, 0, 320, 568));
    KRFakeNavigationBar& bar = view->fakeNavigationBar();
};

}  // namespace

TEST_F(TheTopBar, PlacesItsPartsAndKeepsOneRightButton)
{
    auto first = std::make_shared<Button>();
    auto second = std::make_shared<Button>();
    bar.addRightButton(first);
    bar.addRightButton(second);
    view->setFrame(0, 0, 375, 600);
    view->layoutIfNeeded();
    EXPECT_EQ(bar.frame(), QRectF(0, 0, 375, 64));
    EXPECT_EQ(bar.titleLabel().frame(), QRectF(60, 27, 200, 30));
    EXPECT_EQ(bar.leftButton().frame(), QRectF(0, 20, 44, 44));
    EXPECT_EQ(second->frame(), QRectF(325, 20, 44, 44));
    EXPECT_EQ(first->superview(), nullptr);
    bar.addRightButton(nullptr);
    EXPECT_EQ(second->superview(), nullptr);
}

TEST_F(TheTopBar, HasThreeLooks)
{
    auto more = std::make_shared<Button>();
    more->setImage(Image::named("标题栏添加按钮"));
    bar.addRightButton(more);
    screen.save("topbar-plain");
    const auto background = bar.titleBgView().image();

    bar.setIsLightContent(false);
    EXPECT_EQ(screen.window().statusBar(), Window::StatusBar::Light);
    EXPECT_EQ(bar.titleLabel().textColor(), QColor(Qt::white));
    screen.save("topbar-blue");

    bar.setIsLightContent(true);
    EXPECT_EQ(screen.window().statusBar(), Window::StatusBar::Dark);
    EXPECT_EQ(bar.titleBgView().image(), background);

    bar.setBarStyle(KRFakeNavigationBar::Style::Plain);
    EXPECT_EQ(bar.titleBgView().image(), background);
    bar.setBarStyle(KRFakeNavigationBar::Style::Transparent);
    EXPECT_EQ(bar.leftButton().image(State::Normal), Image::named("按钮返回.png"));
    EXPECT_EQ(more->image(State::Normal), Image::named("更多按钮.png"));
    EXPECT_TRUE(bar.titleBgView().image().isNull());
    view->setBackgroundColor(QColor(0x35, 0xbe, 0x7b));
    screen.save("topbar-transparent");
}

TEST_F(TheTopBar, TellsOfTheWayBackWhileSomeoneListens)
{
    screen.tap(QPointF(20, 40));
    auto page = std::make_shared<Page>();
    view->setDelegate(page.get());
    screen.tap(QPointF(20, 40));
    EXPECT_EQ(page->backs, 1);
    page.reset();
    screen.tap(QPointF(20, 40));
}
