#include "account/sharing.h"

#include "platform/phone.h"
#include "platform/settings.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QBuffer>

namespace account {
namespace {

std::unique_ptr<ShareClient>& client()
{
    static std::unique_ptr<ShareClient> present = std::make_unique<ShareClient>();
    return present;
}

}  // namespace

bool ShareClient::hasQQ() const
{
    return platform::phone().links->canOpen(QUrl(QStringLiteral("mqq://")));
}

ShareClient& shareClient()
{
    return *client();
}

void setShareClient(std::unique_ptr<ShareClient> next)
{
    client() = next ? std::move(next) : std::make_unique<ShareClient>();
}

void startSharing()
{
    shareClient().registerApps(platform::settingText("sharing.weixin"), platform::settingText("sharing.qq"));
}

void shareEnded(ShareTarget target, bool sent)
{
    auto* page = ui::JJNavigationController::sharedInstance().visibleViewController();
    if (auto* listener = dynamic_cast<ShareListener*>(page))
        listener->shareEnded(target, sent);
}

void share(const ui::Image& picture, const QString& title, ShareTarget target)
{
    const bool byWeixin = target == ShareTarget::WeixinFriend || target == ShareTarget::WeixinMoments;
    if (byWeixin && !shareClient().hasWeixin())
        return ui::makeToast(QStringLiteral("您未安装微信！"));
    QBuffer png;
    picture.pixels().save(&png, "PNG");
    shareClient().send(png.data(), title, target);
}

}  // namespace account
