#include "app/appdelegate.h"

#include "account/paying.h"
#include "account/sharing.h"

#include <gtest/gtest.h>

namespace {

QStringList handed;

struct Paying : account::AlipayClient {
    void processOrderWithPaymentResult(const QUrl& url, Standby standby) override
    {
        handed += "order " + url.query();
        standby({{"resultStatus", "9000"}});
    }
    void processAuthResult(const QUrl& url, Standby) override { handed += "auth " + url.query(); }
};

struct Sharing : account::ShareClient {
    bool openUrl(const QUrl& url) override
    {
        handed += "share " + url.scheme();
        return true;
    }
};

}  // namespace

TEST(SDKDelegate, HandsAddressesToTheClientsThatAskedForThem)
{
    account::setAlipayClient(std::make_unique<Paying>());
    account::setShareClient(std::make_unique<Sharing>());
    app::SDKDelegate delegate;
    for (const auto* url :
         {"home://safepay/?a", "home://platformapi/?b", "wx123://oauth?c", "tencent1://qzapp"})
        delegate.openURL(QUrl(url));
    EXPECT_EQ(std::exchange(handed, {}), QStringList({"order a", "auth b", "share wx123", "share tencent1"}));
    account::setAlipayClient(nullptr);
    account::setShareClient(nullptr);
}
