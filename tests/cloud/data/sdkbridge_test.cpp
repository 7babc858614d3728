#include "cloud/data/sdkbridge.h"

#include "platform/notifications.h"
#include "platform/phone.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

struct Delegate : cloud::ApplicationDelegate {
    Delegate(QStringList& heard, const QString& name) : heard(heard), name(name) {}
    void didFinishLaunchingWithOptions(const QVariantMap& options) override
    {
        heard += name + options["from"].toString();
    }
    void openURL(const QUrl& url) override { heard += name + url.toString(); }
    void didRegisterForRemoteNotificationsWithDeviceToken(const QString& token) override
    {
        heard += name + token;
    }
    void didFailToRegisterForRemoteNotifications() override { heard += name + "refused"; }

    QStringList& heard;
    QString name;
};

}  // namespace

TEST(SdkBridge, TheSdksHearFirst)
{
    QStringList heard;
    {
        const cloud::AppDelegateProxy proxy({std::make_shared<Delegate>(heard, "sdk "),
                                             std::make_shared<cloud::ApplicationDelegate>(),
                                             std::make_shared<Delegate>(heard, "app ")});
        notify(phonenotice::didLaunch, {}, {{"from", "icon"}});
        notify(phonenotice::openedUrl, QUrl("home:1"));
        notify(phonenotice::pushToken, QString("t"));
        notify(phonenotice::pushToken, QString());
        notify(phonenotice::willTerminate);
    }
    notify(phonenotice::openedUrl, QUrl("home:2"));
    EXPECT_EQ(heard, QStringList({"sdk icon", "app icon", "sdk home:1", "app home:1", "sdk t", "app t",
                                  "sdk refused", "app refused"}));
}
