#pragma once

#include "cloud/data/error.h"
#include "cloud/user/usersdk.h"
#include "model/login.h"
#include "model/userdefault.h"

// How the files of this room speak to the cloud for the user, and what they make of its answers.
namespace linkage {

inline cloud::ZuvoUserSDK& userSDK()
{
    return cloud::ZuvoUserSDK::sharedUserSDK();
}

// Work that outlasts a log-out stays with the user who began it.
inline QString userToken()
{
    return model::Login::atWork().token;
}

// The cloud has said yes, or no. After any other answer, what was asked may or may not have been done.
inline bool isConfirmed(const cloud::Answer& answer)
{
    return answer.isAccepted() && answer.json.toString().isEmpty();
}

inline bool isRefused(const cloud::Answer& answer)
{
    return !answer.isBusy && platform::integerOf(answer.json["error_code"]) != 0;
}

inline bool isUnanswered(const cloud::Answer& answer)
{
    return !answer.ok && answer.json.toObject().keys() == QStringList{"error"};
}

// An earlier reply that stands in for a failed request becomes that failure again.
inline cloud::Answer freshOnly(const cloud::Answer& answer)
{
    return answer.isStored ? cloud::Answer::failure(QStringLiteral("网络请求失败")) : answer;
}

// Tells the user: the cloud's reason, or other words for it. Another user hears nothing.
inline void say(const cloud::Answer& failed)
{
    if (model::Login::atWork().isPresent())
        cloud::ZuvoError::httpFailureWithInfo(failed.json);
}

inline void say(const QString& text, const cloud::Answer& failed = {})
{
    say(cloud::Answer{.json = platform::joined(failed.json.toObject(), {{"error", text}})});
}

}  // namespace linkage
