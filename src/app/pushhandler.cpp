#include "app/pushhandler.h"

#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace app {
namespace {

const auto cameraType = QStringLiteral("10090003");

void openCamera(const QString& appId, const QString& epId)
{
    const auto camera = std::make_shared<home::KRDeviceInfo>();
    camera->appId = appId;
    camera->setEpId(epId);
    camera->epType = cameraType;
    const auto page = ui::makePage(QStringLiteral("CMEventListVC"), camera);
    if (auto* live = dynamic_cast<AutoLive*>(page.get()))
        live->setIsAutoLive(true);
    auto& stack = ui::JJNavigationController::sharedInstance();
    stack.popToMain(false);
    stack.push(page);
}

// "access id/end point/type", several of them joined by commas. Only the first that is whole counts.
void parseEpInfos(const QString& epInfos)
{
    for (const auto& entry : epInfos.split(',')) {
        const auto parts = entry.split('/');
        if (parts.size() == 3 && parts[2] == cameraType)
            return openCamera(parts[0], parts[1]);
    }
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
    if (active_)
        ui::makeToast(alertText(payload));
    else
        open(payload);
}

void PushHandler::homeLoaded()
{
    loaded_ = true;
    if (const auto payload = std::exchange(waiting_, std::nullopt))
        open(*payload);
}

void PushHandler::sessionEnded()
{
    loaded_ = false;
    waiting_.reset();
}

void PushHandler::open(const QVariantMap& payload)
{
    if (!loaded_) {
        waiting_ = payload;
        return;
    }
    if (const auto timeInfo = payload[QStringLiteral("timeInfo")].toString(); !timeInfo.isEmpty())
        parseTimeInfo(timeInfo);
    else
        parseEpInfos(payload[QStringLiteral("epinfos")].toString());
}

void PushHandler::parseTimeInfo(const QString& timeInfo)
{
    const auto info = platform::parseJson(timeInfo);
    if (platform::textOf(info["epType"]) == cameraType)
        openCamera(platform::textOf(info["appId"]), platform::textOf(info["epId"]));
}

}  // namespace app
