#include "ui/kit/pages.h"
#include "support/screen.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/pages/krpagetabbarcontroller.h"
#include "ui/pages/krtablevc.h"

using namespace ui;
using namespace std::chrono_literals;

namespace {

class Settings : public KRNavigationController {
public:
    void viewDidLoad() override
    {
        KRNavigationController::viewDidLoad();
        setLeftBtnStyle(Back);
        setRightBtnStyle(Add);
        titleLabel().setText("设置");
    }
    void viewWillAppear(bool animated) override
    {
        KRNavigationController::viewWillAppear(animated);
        ++appearances;
    }
    void navRight() override { ++rights; }
    int rights = 0, appearances = 0;
};

std::shared_ptr<KRPageTabBarController> makeTabs()
{
    auto tabs = std::make_shared<KRPageTabBarController>();
    tabs->setClassName("KRMainVC");
    tabs->setViewControllers(
        {std::make_shared<Controller>(), std::make_shared<Settings>(), std::make_shared<Controller>()});
    const QStringList names = {"首页", "商城", "我的"}, pictures = {"home", "mall", "mine"};
    for (int i = 0; i < 3; ++i) {
        auto& item = *tabs->tabBar().items()[size_t(i)];
        item.setTitle(names[i]);
        item.setImages(Image::named(pictures[i] + "_h.png"), Image::named(pictures[i] + ".png"));
    }
    return tabs;
}

}  // namespace

TEST(KRNavigationController, GoesBackAndBringsItsStatusBar)
{
    Screen screen;
    auto root = std::make_shared<Settings>();
    auto stack = std::make_shared<NavigationController>(root);
    screen.window().setRootController(stack);
    auto page = std::make_shared<Settings>();
    page->view();
    page->setIsLightContent(false);
    stack->push(page);
    screen.wait(1s);
    EXPECT_EQ(screen.window().statusBar(), Window::StatusBar::Light);
    screen.tap(page->rightBtn());
    EXPECT_EQ(page->rights, 1);
    screen.save("page blue bar");
    page->setBarStyle(Settings::Resting);
    page->setIsLightContent(true);
    EXPECT_EQ(screen.window().statusBar(), Window::StatusBar::Dark);
    EXPECT_EQ(page->appearances, 1) << "only its bar has changed";
    screen.tap(page->leftBtn());
    screen.wait(1s);
    EXPECT_EQ(stack->topViewController(), root.get());
}

TEST(KRNavigationController, LeadsBackThroughSeveralPagesInAHurry)
{
    Screen screen;
    auto stack = std::make_shared<NavigationController>(std::make_shared<Controller>());
    screen.window().setRootController(stack);
    for (int i = 0; i < 3; ++i)
        stack->push(std::make_shared<Settings>(), false);
    for (int tap = 0; tap < 5; ++tap, screen.wait(250ms))
        screen.tap(QPointF(22, 42));
    EXPECT_EQ(stack->viewControllers().size(), 1u);
}

TEST(JJNavigationController, FindsTheWayBackToATab)
{
    ui::registerPage("MyBillsListVC", [](const std::any&) { return std::make_shared<Settings>(); });
    Screen screen;
    auto& stack = JJNavigationController::sharedInstance();
    screen.window().setRootController(JJNavigationController::shared());
    stack.setViewControllers({std::make_shared<Controller>(), std::make_shared<Settings>()});
    stack.popToMyBill();  // no main tabs: nothing happens
    EXPECT_EQ(stack.viewControllers().size(), 2u);

    const auto tabs = makeTabs();
    stack.setViewControllers({tabs});
    stack.push(std::make_shared<Settings>());
    stack.popToMyBill();
    screen.wait(1s);
    EXPECT_EQ(tabs->selectedIndex(), 2);
    EXPECT_EQ(stack.viewControllers().size(), 2u);
    EXPECT_EQ(stack.visibleViewController()->className(), "MyBillsListVC");

    stack.setAccepts([](const Controller& page) { return page.className() == "KRRegisterVC"; });
    stack.push(std::make_shared<Settings>());
    EXPECT_EQ(stack.viewControllers().size(), 2u);
    stack.setAccepts({});
    stack.setViewControllers({std::make_shared<Controller>()});
}

TEST(KRPageTabBarController, LeavesItsPagesTheRoomAboveTheBar)
{
    Screen screen;
    const auto tabs = makeTabs();
    screen.window().setRootController(tabs);
    tabs->tabBar().items()[2]->setBadge(3);
    screen.tap(*tabs->tabBar().items()[1]);
    screen.wait(1s);
    EXPECT_EQ(tabs->selectedIndex(), 1);
    screen.picture();
    EXPECT_EQ(tabs->selectedViewController()->view()->height(), 568 - 49);
    tabs->tabBar().setHeight(60);
    screen.picture();
    EXPECT_EQ(tabs->selectedViewController()->view()->height(), 568 - 60);
    screen.save("page tabs");
    tabs->setBarCoversPages(true);
    screen.picture();
    EXPECT_EQ(tabs->selectedViewController()->view()->height(), 568);
}
