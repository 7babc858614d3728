#include "adding/steps/awaydevices.h"

#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/login.h"
#include "platform/reset.h"

namespace adding {

using home::KRCommonHandle;
using home::KRDataCache;

namespace {

struct Noted {
    platform::Ms at{0};
    bool isOfAnyKind = false;  // until its end points are known
    bool isBound = false;      // its binding has succeeded
};

// By user and access id: one that was added by its code may have no other yet.
QHash<QString, Noted>& noted()
{
    static platform::Remembered<QHash<QString, Noted>> devices;
    return *devices;
}

QString keyOf(const QString& accessId)
{
    return model::Login::atWork().user + ' ' + accessId.toLower();
}

}  // namespace

void AwayDevices::refresh()
{
    KRDataCache::sharedInstance().gateWay_list([](const auto&, const cloud::Answer&) {});
}

void AwayDevices::note()
{
    QSet<QString> heard, online;
    for (const auto& device : KRCommonHandle::broadcastInfo())
        heard += device->gwId.toLower();
    for (const auto& device : KRDataCache::sharedInstance().gateway_list()) {
        if (device->online && device->isCurrent)
            online += device->appId;
    }
    KRDataCache::sharedInstance().gateWay_list([=, at = platform::now()](const auto&, const cloud::Answer&) {
        bool isOneBack = false;
        for (const auto& device : KRDataCache::sharedInstance().gateway_list()) {
            const auto id = device->appId;
            const bool isHeard = KRCommonHandle::localBroadcastWithGwId(device->gwId) != nullptr;
            // A device that is heard by now may have come on line since note() began. Then the cloud's
            // earlier answer counts, as it does when this request has failed.
            const bool isTooLate = device->online && isHeard;
            const bool wasOnline = device->isCurrent && !isTooLate ? device->online : online.contains(id);
            if (wasOnline || heard.contains(device->gwId.toLower()))
                continue;
            auto& one = noted()[keyOf(id)];
            one.at = std::max(one.at, at);  // an earlier flow's answer may come last
            one.isBound = false;
            isOneBack |= isHeard;
        }
        if (isOneBack)
            KRCommonHandle::sharedClient().updateGateWay();  // for pages that wait: they have passed it over
    });
}

void AwayDevices::noteBinding(const QString& accessId)
{
    noted()[keyOf(accessId)] = {.at = platform::now(), .isOfAnyKind = true};
}

void AwayDevices::noteBound(const QString& accessId)
{
    if (const auto one = noted().find(keyOf(accessId)); one != noted().end())
        one->isBound = true;
}

void AwayDevices::dropBound()
{
    noted().removeIf([](const auto& one) { return one->isBound; });
}

void AwayDevices::drop(const QString& accessId)
{
    noted().remove(keyOf(accessId));
}

bool AwayDevices::contain(const home::ZuvoModel& device, const QList<int>& types, platform::Ms since)
{
    const auto one = noted().constFind(keyOf(device.appId));
    if (one == noted().cend() || one->at < since || platform::now() - one->at >= std::chrono::minutes(30))
        return false;
    const auto isSought = [&](const auto& endPoint) { return types.contains(endPoint->epType.toInt()); };
    return types.isEmpty() || (one->isOfAnyKind && device.devices.isEmpty()) ||
           std::ranges::any_of(device.devices, isSought);
}

}  // namespace adding
