#pragma once

#include <QUrl>
#include <QVariantMap>

#include <functional>
#include <memory>
#include <optional>

namespace account {

// The payment application beside ours, which comes back by an address that its client reads. A phone fills
// this in with that client; a desktop has none, unless the settings name the simulator's payment service.
class AlipayClient {
public:
    // Takes a result for which nobody waits any more.
    using Standby = std::function<void(const QVariantMap& result)>;

    // Takes "resultStatus" and the signed "result"; nothing when there is no payment application.
    using Callback = std::function<void(const std::optional<QVariantMap>& result)>;

    virtual ~AlipayClient() = default;
    // Calls back once, in a later turn. The scheme is the one by which the payment application returns.
    virtual void payOrder(const QString& signedOrder, const QString& scheme, Callback callback);
    virtual void processOrderWithPaymentResult(const QUrl&, Standby) {}
    virtual void processAuthResult(const QUrl&, Standby) {}
};

AlipayClient& alipayClient();
void setAlipayClient(std::unique_ptr<AlipayClient> client);  // nothing: the desktop's

// Hands over what is the payment application's; false for all other addresses.
bool alipayHandleOpenUrl(const QUrl& url);

}  // namespace account
