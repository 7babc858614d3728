#include "mall/hotmallvc.h"

#include "platform/settings.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QUrl>

namespace mall {

using namespace ui;

void HotMallVC::viewDidLoad()
{
    setUp(QStringLiteral("商城"), rgb(0xF6F6F6), type == tabType ? Back : Logo);
    setRightBtnStyle(type == tabType ? NoRight : Add);
    web_ = addFilling<HotMallView>(barHeight, 0);
    web_->didStartLoad = whileAlive([this] { showLoadingInTime(); });
    web_->didEndLoad = whileAlive([this](bool) { finishLoading(); });
    // Starting the web engine holds the main loop up, so the page gets its first picture before.
    platform::after(this, 50ms, [this] { web_->load(QUrl(platform::settingText("shop.page")), 20s); });
}

void HotMallVC::finishLoading()
{
    hideLoading();
    web_->stopLoading();
    web_->clearCookies();
    web_->clearCache();
}

void HotMallVC::navLeft()
{
    if (leftBtnStyle() != Back)
        return;
    web_->didStartLoad = nullptr;
    web_->didEndLoad = nullptr;
    if (isOnTop())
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
    constexpr bool isGatewayGuid = false;
    if (isOnTop())
        JJNavigationController::sharedInstance().push(makePage(QStringLiteral("KROneKeyVC"), isGatewayGuid));
}

}  // namespace mall
