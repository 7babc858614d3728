#include "mall/hotmallvc.h"

#include "platform/settings.h"
#include "screens/openpage.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QUrl>

namespace mall {

using namespace ui;

void HotMallVC::viewDidLoad()
{
    setUp(QStringLiteral("商城"), look::offerGround, type == tabType ? Back : Logo);
    setRightBtnStyle(type == tabType ? NoRight : Add);
    shop_ = addFilling<HotMallView>(*view(), barHeight, 0);
    shop_->webView->didStartLoad = whileAlive([this] { loading_ = waitInTime(*shop_); });
    shop_->webView->didEndLoad = whileAlive([this](bool) { loading_.end(); });
    // Starting the web engine holds the main loop up, so the page and its sign are painted before.
    loading_ = waitInTime(*shop_);
    platform::after(this, 50ms,
                    [this] { shop_->webView->load(QUrl(platform::settingText("shop.page")), 20s); });
}

void HotMallVC::navLeft()
{
    if (leftBtnStyle() != Back || !isOnTop())
        return;
    platform::cancelAll(this);
    shop_->webView->didStartLoad = nullptr;
    shop_->webView->didEndLoad = nullptr;
    loading_.end();  // a load may be under way, or not have begun
    shop_->webView->stopLoading();
    JJNavigationController::sharedInstance().pop();  // as a tab, it leaves with the page that holds it
}

void HotMallVC::navRight()
{
    if (rightBtnStyle() == Add)
        addDevice();
}

// Over the page that holds this tab, and so over its tab bar too.
void HotMallVC::addDevice()
{
    if (isOnTop())
        screens::openAddingList();
}

}  // namespace mall
