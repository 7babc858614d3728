#include "mall/hotmallvc.h"

#include "platform/settings.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/widgets/loadingview.h"

#include <QUrl>

namespace mall {

using namespace ui;

void HotMallVC::viewDidLoad()
{
    web_ = view()->add<WebView>(view()->bounds().adjusted(0, barHeight, 0, 0));
    web_->setBackgroundColor(rgb(0xF6F6F6));
    web_->setGrowsWithParent(true);
    KRNavigationController::viewDidLoad();
    setUpBar(QStringLiteral("商城"), type == tabType ? Back : Logo, type == tabType ? NoRight : Add);

    web_->didStartLoad = whileAlive([this] {
        ZuvoLoadingView::showInView(*view(), ZuvoLoadingView::Loading, 15, whileAlive([this](bool timedOut) {
            if (timedOut)
                makeToast(*view(), QStringLiteral("请求超时"));
        }));
    });
    web_->didEndLoad = whileAlive([this](bool) { finishLoading(); });
    web_->load(QUrl(platform::settingText("shop.page")), 20s);
}

void HotMallVC::finishLoading()
{
    ZuvoLoadingView::hideInView(*view());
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
    constexpr bool isGatewayGuid = false;
    if (rightBtnStyle() == Add)
        pushPage(makePage(QStringLiteral("KROneKeyVC"), isGatewayGuid));
}

}  // namespace mall
