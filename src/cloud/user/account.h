#pragma once

#include "cloud/data/error.h"
#include "cloud/user/usersdk.h"
#include "model/login.h"
#include "model/userdefault.h"

// How a room speaks to the cloud for the user, and to the user for the cloud.
namespace cloud {

inline ZuvoUserSDK& userSDK()
{
    return ZuvoUserSDK::sharedUserSDK();
}

// Work that outlasts a log-out stays with the user who began it.
inline QString userToken()
{
    return model::Login::atWork().token;
}

// An earlier reply that stands in for a failed request becomes that failure again.
inline Answer freshOnly(const Answer& answer)
{
    return answer.isStored ? Answer::failure(QStringLiteral("网络请求失败")) : answer;
}

// Tells the user why a request failed, in the cloud's words or in others. When he isn't logged in any more,
// nothing is told.
inline void say(const Answer& failed)
{
    if (model::Login::atWork().isPresent())
        ZuvoError::httpFailureWithInfo(failed.json);
}

inline void say(const QString& text, const Answer& failed = {})
{
    say(Answer{.json = platform::joined(failed.json.toObject(), {{"error", text}})});
}

}  // namespace cloud
