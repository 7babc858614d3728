#pragma once

#include "platform/mainloop.h"

#include <QJsonValue>

namespace cloud {

// Told when the cloud no longer accepts the user's token: back to the login page.
inline constexpr auto tokenInvalid = "ZUVO_NOTIFY_TOKEN_INVALID";

// Before tokenInvalid is told, whoever keeps the session may log in anew. It then answers true, and calls
// `ended` when that login has succeeded or failed, or at once if this token was replaced already. If there is
// a new token, the refused request is then sent again, so that nobody hears of the refusal.
using LoginRenewal = std::function<bool(const QString& token, const platform::Task& ended)>;
void setLoginRenewal(LoginRenewal renew);
bool renewLogin(const QString& token, const platform::Task& ended);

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
