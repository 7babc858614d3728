#include "app/pushhandler.h"

#include "linkage/descriptions.h"
#include "ui/kit/pages.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace app {
namespace {

bool isCamera(const linkage::EpInfo& info)
{
    return info.epType == QLatin1String(linkage::liveCameraType);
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
    auto& stack = ui::JJNavigationController::sharedInstance();
    stack.popToMain(false);
    stack.dismiss(false);  // a recording that plays would cover the camera's page
    stack.push(page);
}

// Of several cameras only the first counts.
void parseEpInfos(const QString& epInfos)
{
    for (const auto& info : linkage::parseEpInfos(epInfos))
        if (isCamera(info))
            return openCamera(info);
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
    if (const auto info = linkage::parseTimeInfo(timeInfo); isCamera(info))
        openCamera(info);
}

}  // namespace app
