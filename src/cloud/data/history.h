#pragma once

#include "cloud/data/signedclient.h"

namespace cloud {

// The records in a reply about a data point's history: a bare list or the member "data_list", without which
// there are none. Nothing means that the request failed.
inline std::optional<QJsonArray> historyOf(const Answer& answer)
{
    const auto list = answer.json.isObject() ? answer.json["data_list"] : answer.json;
    const bool hasNone = list.isUndefined() || list.isNull() || list == QJsonValue(QString());
    return answer.isAccepted() && (hasNone || list.isArray()) ? std::optional(list.toArray()) : std::nullopt;
}

}  // namespace cloud
