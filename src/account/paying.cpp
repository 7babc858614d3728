#include "account/paying.h"

#include "platform/http.h"
#include "platform/json.h"
#include "platform/log.h"
#include "platform/settings.h"

namespace account {
namespace {

std::unique_ptr<AlipayClient>& client()
{
    static std::unique_ptr<AlipayClient> present = std::make_unique<AlipayClient>();
    return present;
}

// Only how it ended: the rest holds the order's signature or the code of a log-in.
void logResult(const QVariantMap& result)
{
    LOG("result = " + result.value("resultStatus").toString());
}

}  // namespace

void AlipayClient::payOrder(const QString& signedOrder, const QString&, Callback callback)
{
    platform::HttpRequest request;
    request.method = platform::HttpRequest::Post;
    request.url = platform::settingText("payment.simulated");
    request.form = {{"order", signedOrder}};
    if (request.url.isEmpty())
        return platform::post([callback] { callback({}); });
    platform::trustCertificates(platform::trustedCertificates());
    platform::send(std::move(request), [callback](const platform::HttpReply& reply) {
        const QVariantMap unknown{{"resultStatus", "6004"}};
        callback(reply.isSuccess() ? platform::parseJson(reply.body).toObject().toVariantMap() : unknown);
    });
}

AlipayClient& alipayClient()
{
    return *client();
}

void setAlipayClient(std::unique_ptr<AlipayClient> next)
{
    client() = next ? std::move(next) : std::make_unique<AlipayClient>();
}

bool alipayHandleOpenUrl(const QUrl& url)
{
    if (url.host() == QLatin1String("safepay"))
        alipayClient().processOrderWithPaymentResult(url, logResult);
    else if (url.host() == QLatin1String("platformapi"))
        alipayClient().processAuthResult(url, logResult);
    else
        return false;
    return true;
}

}  // namespace account
