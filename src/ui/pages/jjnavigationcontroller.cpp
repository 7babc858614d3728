#include "ui/pages/jjnavigationcontroller.h"

#include "ui/kit/pages.h"
#include "ui/kit/tabcontroller.h"

namespace ui {
namespace {

constexpr int mallTab = 1, mineTab = 2;
const QString mainPage = QStringLiteral("KRMainVC");

}  // namespace

const std::shared_ptr<JJNavigationController>& JJNavigationController::shared()
{
    static const auto instance = std::make_shared<JJNavigationController>();
    return instance;
}

JJNavigationController& JJNavigationController::sharedInstance()
{
    return *shared();
}

void JJNavigationController::push(const std::shared_ptr<Controller>& page, bool animated)
{
    if (!accepts_ || accepts_(*page))
        NavigationController::push(page, animated);
}

Controller* JJNavigationController::existViewController(const QString& className) const
{
    for (auto page = viewControllers().rbegin(); page != viewControllers().rend(); ++page) {
        if ((*page)->className() == className)
            return page->get();
    }
    return nullptr;
}

void JJNavigationController::popToMain(bool animated)
{
    if (auto* main = existViewController(mainPage))
        popTo(*main, animated);
}

bool JJNavigationController::showTab(int index, bool animated)
{
    auto* main = dynamic_cast<TabController*>(existViewController(mainPage));
    if (!main)
        return false;
    popTo(*main, animated);
    main->setSelectedIndex(index);
    return true;
}

void JJNavigationController::openFromMine(const QString& page, const std::any& argument, bool animated)
{
    if (showTab(mineTab, false))
        push(makePage(page, argument), animated);
}

void JJNavigationController::popToSeivice(bool animated)
{
    showTab(mallTab, animated);
}

void JJNavigationController::popToMyBill(bool animated)
{
    openFromMine(QStringLiteral("MyBillsListVC"), {}, animated);
}

void JJNavigationController::popToMyOrderUnPaid(bool animated)
{
    openFromMine(QStringLiteral("MyOrderListVC"), false, animated);  // whether it shows the paid ones
}

void JJNavigationController::popToMyOrderPaid(bool animated)
{
    openFromMine(QStringLiteral("MyOrderListVC"), {}, animated);
}

}  // namespace ui
