#pragma once

#include "platform/http.h"

#include <QJsonValue>

namespace cloud {

// Fetches JSON from servers other than our cloud, unsigned.
class KRJsonRequest {
public:
    // Parameters, if there are any, are posted as a form. Only a 2xx reply is a success; `json` is undefined
    // when the reply isn't JSON.
    static void jsonFromPath(const QString& url, const platform::HttpFields& params,
                             std::function<void(bool ok, const QJsonValue& json)> complete);
    static void jsonFromPath(const QString& url,
                             std::function<void(bool ok, const QJsonValue& json)> complete)
    {
        jsonFromPath(url, {}, std::move(complete));
    }
};

}  // namespace cloud
