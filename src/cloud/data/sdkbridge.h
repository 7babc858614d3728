#pragma once

#include "platform/registration.h"

#include <QUrl>
#include <QVariantMap>

#include <memory>
#include <vector>

namespace cloud {

// Hears what happens to the application as a whole. Each delegate implements what concerns it.
class ApplicationDelegate {
public:
    virtual ~ApplicationDelegate() = default;
    virtual void didFinishLaunchingWithOptions(const QVariantMap&) {}
    virtual void openURL(const QUrl&) {}
    virtual void applicationDidBecomeActive() {}
    virtual void applicationWillResignActive() {}
    virtual void applicationDidEnterBackground() {}
    virtual void applicationWillEnterForeground() {}
    virtual void applicationWillTerminate() {}
    virtual void didRegisterForRemoteNotificationsWithDeviceToken(const QString&) {}
    virtual void didFailToRegisterForRemoteNotifications() {}
    virtual void didReceiveRemoteNotification(const QVariantMap&) {}
    virtual void didReceiveLocalNotification(const QVariantMap&) {}
};

// Hands everything to all its delegates, in their order.
class AppDelegateProxy {
public:
    explicit AppDelegateProxy(std::vector<std::shared_ptr<ApplicationDelegate>> delegates);

private:
    std::vector<platform::Registration> notices_;
};

// For main, before the phone's launch is told: the SDKs' delegate hears everything before the application's.
class KRSDKBridge {
public:
    static void registerSDK(std::shared_ptr<ApplicationDelegate> sdkDelegate,
                            std::shared_ptr<ApplicationDelegate> zuvoDelegate);
};

}  // namespace cloud
