#include "cloud/data/jsonrequest.h"

#include "platform/json.h"
#include "platform/settings.h"

namespace cloud {

void KRJsonRequest::jsonFromPath(const QString& url, const platform::HttpFields& params,
                                 std::function<void(bool ok, const QJsonValue& json)> complete)
{
    platform::HttpRequest request;
    request.method = params.isEmpty() ? platform::HttpRequest::Get : platform::HttpRequest::Post;
    request.url = url;
    request.form = params;
    request.timeout = std::chrono::seconds(30);
    platform::trustCertificates(platform::trustedCertificates());
    platform::send(std::move(request), [complete = std::move(complete)](const platform::HttpReply& reply) {
        if (complete)
            complete(reply.isSuccess(),
                     reply.isSuccess() ? platform::parseJson(reply.body) : QJsonValue::Undefined);
    });
}

}  // namespace cloud
