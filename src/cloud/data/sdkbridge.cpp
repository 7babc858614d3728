#include "cloud/data/sdkbridge.h"

#include "platform/notifications.h"
#include "platform/phone.h"

namespace cloud {
namespace {

using platform::Notice;
using To = ApplicationDelegate;

const struct {
    const char* notice;
    void (*tell)(To& to, const Notice& notice);
} messages[] = {
    {platform::phonenotice::didLaunch,
     [](To& to, const Notice& notice) { to.didFinishLaunchingWithOptions(notice.info); }},
    {platform::phonenotice::openedUrl,
     [](To& to, const Notice& notice) { to.openURL(std::any_cast<QUrl>(notice.object)); }},
    {platform::phonenotice::didBecomeActive, [](To& to, const Notice&) { to.applicationDidBecomeActive(); }},
    {platform::phonenotice::willResignActive,
     [](To& to, const Notice&) { to.applicationWillResignActive(); }},
    {platform::phonenotice::didEnterBackground,
     [](To& to, const Notice&) { to.applicationDidEnterBackground(); }},
    {platform::phonenotice::willEnterForeground,
     [](To& to, const Notice&) { to.applicationWillEnterForeground(); }},
    {platform::phonenotice::willTerminate, [](To& to, const Notice&) { to.applicationWillTerminate(); }},
    {platform::phonenotice::pushToken,
     [](To& to, const Notice& notice) {
         const auto token = std::any_cast<QString>(notice.object);
         if (token.isEmpty())
             to.didFailToRegisterForRemoteNotifications();
         else
             to.didRegisterForRemoteNotificationsWithDeviceToken(token);
     }},
    {platform::phonenotice::remoteNotification,
     [](To& to, const Notice& notice) { to.didReceiveRemoteNotification(notice.info); }},
    {platform::phonenotice::localNotification,
     [](To& to, const Notice& notice) { to.didReceiveLocalNotification(notice.info); }},
};

}  // namespace

AppDelegateProxy::AppDelegateProxy(std::vector<std::shared_ptr<ApplicationDelegate>> delegates)
{
    for (const auto& message : messages) {
        notices_.push_back(platform::observe(message.notice, [=, tell = message.tell](const Notice& notice) {
            for (const auto& delegate : delegates)
                tell(*delegate, notice);
        }));
    }
}

void KRSDKBridge::registerSDK(std::shared_ptr<ApplicationDelegate> sdkDelegate,
                              std::shared_ptr<ApplicationDelegate> zuvoDelegate)
{
    static std::unique_ptr<AppDelegateProxy> proxy;
    proxy.reset();
    proxy = std::make_unique<AppDelegateProxy>(std::vector{std::move(sdkDelegate), std::move(zuvoDelegate)});
}

}  // namespace cloud
