#include "app/pushhandler.h"

#include "app/krhomevc.h"
#include "app/krmainvc.h"
#include "home/datacache.h"
#include "model/devicetypes.h"
#include "model/userdefault.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

#include <algorithm>

namespace app {

using namespace std::chrono_literals;

namespace {

bool isCamera(const linkage::EpInfo& info)
{
    return info.epType.toInt() == model::liveCameraType;
}

void openCamera(const linkage::EpInfo& info)
{
    const auto camera = std::make_shared<home::KRDeviceInfo>();
    camera->appId = info.appId;
    camera->setEpId(info.epId);
    camera->epType = info.epType;
    const auto page = ui::makePage(QStringLiteral("CMEventListVC"), camera);
    if (auto* live = dynamic_cast<AutoLive*>(page.get()))
        live->setIsAutoLive(true);
    // Questions, dialogs and modal pages would cover the camera's page. Other pages stay below it, since
    // somebody may be making something there. Only an earlier camera on top goes, with the one page that it
    // may show, such as its live view. It goes after the push, or the page below it would wake for a moment.
    ui::KRWindow::sharedWindow()->showOnlyRootPage();
    auto& stack = ui::JJNavigationController::sharedInstance();
    const auto pages = stack.viewControllers();
    stack.push(page);
    const auto lastTwo = pages.end() - std::min<std::ptrdiff_t>(2, std::ssize(pages));
    const auto earlier =
        std::ranges::find(lastTwo, pages.end(), page->className(), &ui::Controller::className);
    std::for_each(earlier, pages.end(), [](const auto& gone) { gone->removeFromParent(); });
}

// The camera of a timed notification, or the first of those in a linkage's.
std::optional<linkage::EpInfo> cameraIn(const QVariantMap& payload)
{
    const auto timeInfo = payload[QStringLiteral("timeInfo")].toString();
    const auto infos = timeInfo.isEmpty()
                           ? linkage::parseEpInfos(payload[QStringLiteral("epinfos")].toString())
                           : QList{linkage::parseTimeInfo(timeInfo)};
    const auto camera = std::ranges::find_if(infos, isCamera);
    return camera == infos.end() ? std::nullopt : std::optional(*camera);
}

bool isOwn(const linkage::EpInfo& info)
{
    return std::ranges::any_of(home::KRDataCache::sharedInstance().endpoint_all(), [&](const auto& device) {
        return home::isSameId(device->appId, info.appId) && home::isSameId(device->epId(), info.epId);
    });
}

// Systems send the text alone or with a title.
QString alertText(const QVariantMap& payload)
{
    const auto alert = payload[QStringLiteral("aps")].toMap()[QStringLiteral("alert")];
    return alert.canConvert<QVariantMap>() ? alert.toMap()[QStringLiteral("body")].toString()
                                           : alert.toString();
}

}  // namespace

PushHandler& PushHandler::sharedHandler()
{
    static PushHandler handler;
    return handler;
}

void PushHandler::launched(const QVariantMap& options)
{
    if (const auto payload = options[launchOption].toMap(); !payload.isEmpty())
        open(payload);
}

void PushHandler::received(const QVariantMap& payload)
{
    if (!active_)
        return open(payload);
    // Those that come together are read together, the latest first.
    texts_.prepend(alertText(payload));
    texts_.removeDuplicates();
    texts_.removeAll(QString());
    ui::makeToast(texts_.join('\n'));
    platform::cancelAll(this);
    platform::after(this, 2700ms, [this] { texts_.clear(); });
}

void PushHandler::devicesLoaded(bool areCurrent)
{
    loaded_ = true;
    if (!openWaiting() && areCurrent)
        waiting_.reset();
}

void PushHandler::sessionEnded(bool sameUserReturns)
{
    loaded_ = false;
    if (!sameUserReturns) {
        texts_.clear();
        waiting_.reset();
    }
}

void PushHandler::open(const QVariantMap& payload)
{
    waiting_ = cameraIn(payload);
    if (waiting_ && loaded_ && !openWaiting())
        KRMainVC::sharedInstance().home().reload();  // another phone may have added it
}

bool PushHandler::openWaiting()
{
    // While a login ends, its devices are still known, but the login page is about to replace all others.
    const bool isEnding = model::ZDUserDefault::sharedDefault().userToken().isEmpty();
    if (!waiting_ || isEnding || !isOwn(*waiting_))
        return false;
    openCamera(*std::exchange(waiting_, std::nullopt));
    return true;
}

}  // namespace app
