#include "cloud/data/error.h"

#include "platform/json.h"
#include "platform/notifications.h"
#include "ui/kit/toast.h"

#include <algorithm>

namespace cloud {
namespace {

constexpr int endsLogin[] = {60502, 60702, 60902, 70102, 70302, 70402, 70502,
                             70602, 70702, 90104, 10301, 10302, 10303};
constexpr int wrongTime = 10102;

}  // namespace

void ZuvoError::httpFailureWithInfo(const QJsonValue& info)
{
    if (!info.isObject())
        return ui::makeToast(QStringLiteral("操作失败"));
    const auto code = platform::integerOf(info["error_code"]);
    if (std::ranges::find(endsLogin, code) != std::end(endsLogin))
        platform::notify(tokenInvalid);
    const auto reason = platform::textOf(info["error"]);
    if (code == wrongTime)
        ui::makeToast(QStringLiteral("请正确设置您的手机时间"));
    else
        ui::makeToast(reason.isEmpty() ? QStringLiteral("操作失败!") : reason);
}

}  // namespace cloud
