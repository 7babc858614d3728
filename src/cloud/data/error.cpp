#include "cloud/data/error.h"

#include "model/login.h"
#include "model/userdefault.h"
#include "platform/display.h"
#include "platform/json.h"
#include "platform/notifications.h"

#include <algorithm>

namespace cloud {
namespace {

constexpr int loginEnders[] = {60502, 60702, 60902, 70102, 70302, 70402, 70502,
                               70602, 70702, 90104, 10301, 10302, 10303};

LoginRenewal& renewal()
{
    static LoginRenewal renew;
    return renew;
}

}  // namespace

void setLoginRenewal(LoginRenewal renew)
{
    renewal() = std::move(renew);
}

bool renewLogin(const QString& token, const platform::Task& ended)
{
    return renewal() && renewal()(token, ended);
}

bool ZuvoError::endsLogin(const QJsonValue& info)
{
    return std::ranges::find(loginEnders, platform::integerOf(info["error_code"])) != std::end(loginEnders);
}

bool ZuvoError::isWrongTime(const QJsonValue& info)
{
    return platform::integerOf(info["error_code"]) == 10102;
}

void ZuvoError::httpFailureWithInfo(const QJsonValue& info)
{
    if (!model::Login::atWork().isPresent())  // who asked has logged out since
        return;
    const auto& display = platform::Display::shared();
    if (!info.isObject())
        return display.toast(QStringLiteral("操作失败"));
    if (endsLogin(info))
        platform::notify(tokenInvalid);
    // A token that is still there is being renewed. The request has failed, but the cloud's reason, such as a
    // login on another phone, would mislead.
    const bool isRenewed = endsLogin(info) && !model::ZDUserDefault::sharedDefault().userToken().isEmpty();
    const auto reason = isRenewed ? QString() : platform::textOf(info["error"]);
    if (isWrongTime(info))
        display.toast(QStringLiteral("请正确设置您的手机时间"));
    else
        display.toast(reason.isEmpty() ? QStringLiteral("操作失败!") : reason);
}

}  // namespace cloud
