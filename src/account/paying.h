#pragma once

#include <QUrl>
#include <QVariantMap>

#include <functional>
#include <memory>

namespace account {

// The payment application beside ours, which comes back by an address that its client reads. A phone fills
// this in with that client; a desktop has none.
class AlipayClient {
public:
    // Takes a result for which nobody waits any more.
    using Standby = std::function<void(const QVariantMap& result)>;

    virtual ~AlipayClient() = default;
    virtual void processOrderWithPaymentResult(const QUrl&, Standby) {}
    virtual void processAuthResult(const QUrl&, Standby) {}
};

AlipayClient& alipayClient();
void setAlipayClient(std::unique_ptr<AlipayClient> client);  // nothing: the desktop's

// Hands over what is the payment application's; false for all other addresses.
bool alipayHandleOpenUrl(const QUrl& url);

}  // namespace account
