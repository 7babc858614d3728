#pragma once

#include <QJsonValue>

namespace cloud {

// Told when the cloud no longer accepts the user's token: back to the login page.
inline constexpr auto tokenInvalid = "ZUVO_NOTIFY_TOKEN_INVALID";

class ZuvoError {
public:
    // Tells the user why a request failed, given the JSON of its answer, and ends the login when that is the
    // reason.
    static void httpFailureWithInfo(const QJsonValue& info = {});
    static bool endsLogin(const QJsonValue& info);
    // The phone's clock is wrong, so the cloud hasn't looked at the request.
    static bool isWrongTime(const QJsonValue& info);
};

}  // namespace cloud
