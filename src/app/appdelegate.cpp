#include "app/appdelegate.h"

#include "account/paying.h"
#include "account/sharing.h"
#include "app/applaunchmgr.h"
#include "app/krmainvc.h"
#include "app/pushhandler.h"
#include "cloud/data/datasdk.h"
#include "cloud/user/usersdk.h"
#include "home/commonhandle.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "screens/zuvoreachability.h"
#include "ui/kit/pages.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace app {

void SDKDelegate::didFinishLaunchingWithOptions(const QVariantMap& options)
{
    account::startSharing();
    platform::phone().push->registerDevice();
    platform::phone().system->setBadge(0);
    const auto key = platform::settingText("developer.key"),
               secret = platform::settingText("developer.secret");
    auto& data = cloud::ZuvoDataSDK::sharedDataSDK();
    auto& user = cloud::ZuvoUserSDK::sharedUserSDK();
    data.setDevKey(key, secret);
    user.setDevKey(key, secret);
    data.openLocalCache(true);
    user.openLocalCache(true);
    PushHandler::sharedHandler().launched(options);
}

void SDKDelegate::applicationDidBecomeActive()
{
    platform::phone().system->setBadge(0);
    PushHandler::sharedHandler().setActive(true);
}

void SDKDelegate::applicationWillResignActive()
{
    PushHandler::sharedHandler().setActive(false);
}

void SDKDelegate::didReceiveRemoteNotification(const QVariantMap& payload)
{
    PushHandler::sharedHandler().received(payload);
}

void SDKDelegate::openURL(const QUrl& url)
{
    if (!account::alipayHandleOpenUrl(url))
        account::shareClient().openUrl(url);
}

void AppDelegate::didFinishLaunchingWithOptions(const QVariantMap&)
{
    window_ = ui::KRWindow::sharedWindow();
    window_->setStatusBar(ui::Window::StatusBar::Dark);
    window_->setRootController(ui::JJNavigationController::shared());
    window_->makeKeyAndVisible();  // before the first page, which sets the status bar
    APPLaunchMgr::sharedInstance().start();
    platform::phone().system->setBadge(0);
    platform::phone().system->cancelScheduled();
    screens::ZuvoReachability::shareReachability();
    home::KRCommonHandle::sharedClient().openGatewayTimer();
}

void registerPages()
{
    ui::registerPage(QStringLiteral("KRMainVC"), [](const std::any&) { return KRMainVC::shared(); });
}

void launch(const QVariantMap& options)
{
    cloud::KRSDKBridge::registerSDK(std::make_shared<SDKDelegate>(), std::make_shared<AppDelegate>());
    platform::phone().launch(options);
}

}  // namespace app
