#include "linkage/newhubs.h"

#include "home/datacache.h"
#include "model/login.h"
#include "model/text.h"
#include "platform/reset.h"

namespace linkage {
namespace {

using home::KRDataCache;

bool replaceIn(QJsonObject& record, const char* accessIdKey, const char* epIdKey, const NewHubs& hubs)
{
    auto accessId = platform::textOf(record.value(QLatin1String(accessIdKey)));
    if (!replaceHub(accessId, platform::textOf(record.value(QLatin1String(epIdKey))), hubs))
        return false;
    record[QLatin1String(accessIdKey)] = accessId;
    return true;
}

// Only entries of the form "hub/end point/type" are changed.
bool replaceInEpInfos(QJsonObject& extras, const NewHubs& hubs)
{
    auto entries = platform::textOf(extras.value("epinfos")).split(',');
    bool isChanged = false;
    for (auto& entry : entries) {
        auto parts = entry.split('/');
        if (parts.size() == 3 && replaceHub(parts[0], parts[1], hubs)) {
            entry = parts.join('/');
            isChanged = true;
        }
    }
    if (isChanged)
        extras["epinfos"] = entries.join(',');
    return isChanged;
}

bool replaceInTimeInfo(QJsonObject& extras, const NewHubs& hubs)
{
    auto info = platform::objectOf(extras.value("timeInfo"));
    const bool isChanged = replaceIn(info, "appId", "epId", hubs);
    if (isChanged)
        extras["timeInfo"] = platform::textOf(info);
    return isChanged;
}

struct Moved {
    QString gwId{};
    QString accessId{};                      // once the cloud has seen it there
    std::weak_ptr<const void> cachedThen{};  // the data cache's record then; a reload replaces it
};

// By the device's id in lower case.
QMap<QString, Moved>& movedByUser()
{
    static platform::Remembered<QMap<QString, QMap<QString, Moved>>> all;
    return (*all)[model::Login::atWork().user];
}

// The ids of the hubs that have got another access id, by the former one in lower case.
QMap<QString, QString>& renewedHubs()
{
    static platform::Remembered<QMap<QString, QString>> all;
    return *all;
}

// The access id of the hub that the device was added to; empty unless the device is known to be there.
QString presentHub(const QString& epId, const Moved& moved)
{
    const auto& cache = KRDataCache::sharedInstance();
    if (!moved.accessId.isEmpty() && cache.getDeviceWithEpId(epId) == moved.cachedThen.lock())
        return moved.accessId;
    std::shared_ptr<home::KRDeviceInfo> there;
    bool isElsewhere = false;
    for (const auto& device : cache.endpoint_all()) {
        if (!model::isSameId(device->epId(), epId))
            continue;
        if (model::isSameId(device->gwId, moved.gwId))
            there = device;
        else
            isElsewhere |= device->online;
    }
    return there && (there->online || !isElsewhere) ? there->appId : QString();
}

}  // namespace

bool replaceHub(QString& accessId, const QString& epId, const NewHubs& hubs)
{
    const auto hub = hubs.value(epId.toLower(), accessId);
    const auto now = hubs.value(hub.toLower(), hub);
    if (now.isEmpty() || model::isSameId(accessId, now))
        return false;
    accessId = now;
    return true;
}

bool replaceHubs(cloud::Rule_Content& rule, const NewHubs& hubs)
{
    bool isChanged = false;
    for (auto& condition : rule.condition) {
        for (auto& arg : condition.args) {
            if (auto point = platform::objectOf(arg.data); replaceIn(point, "access_id", "ep_id", hubs)) {
                arg.data = point;
                isChanged = true;
            }
        }
    }
    return isChanged;
}

bool replaceHubs(cloud::Mode_Content& mode, const NewHubs& hubs)
{
    bool isChanged = false;
    for (auto& action : mode.actions)
        isChanged |= replaceHub(action.dest.access_id, action.dest.ep_id, hubs);
    for (auto& alert : mode.alerts) {
        isChanged |= replaceInEpInfos(alert.extras, hubs);
        isChanged |= replaceInTimeInfo(alert.extras, hubs);
    }
    return isChanged;
}

void noteAdded(const QString& epId, const QString& gwId)
{
    movedByUser()[epId.toLower()] = {.gwId = gwId};
}

void noteSeen(const QString& epId, const QString& gwId, const QString& accessId)
{
    auto& moved = movedByUser()[epId.toLower()];
    if (moved.gwId.isEmpty() || model::isSameId(moved.gwId, gwId))  // else it has moved on
        moved = {gwId, accessId, KRDataCache::sharedInstance().getDeviceWithEpId(epId)};
}

void noteAccessId(const QString& former, const QString& gwId, const QString& accessId)
{
    renewedHubs()[former.toLower()] = gwId;
    if (const auto hub = KRDataCache::sharedInstance().zuvoWithGwId(gwId))
        hub->appId = accessId;
}

bool isOnItsWay(const QString& epId)
{
    const auto& moved = movedByUser();
    const auto device = moved.find(epId.toLower());
    return device != moved.end() && device->accessId.isEmpty();
}

NewHubs movedDevices()
{
    const auto& cache = KRDataCache::sharedInstance();
    NewHubs hubs;
    const auto& moved = movedByUser();
    for (auto device = moved.begin(); device != moved.end(); ++device)
        if (const auto hub = presentHub(device.key(), *device); !hub.isEmpty())
            hubs[device.key()] = hub;
    // The others may have moved earlier, or by another phone. A hub that they have left goes on listing them.
    for (const auto& device : cache.endpoint_all())
        if (const auto id = device->epId().toLower(); !device->online && !moved.contains(id))
            if (const auto present = cache.getDeviceWithEpId(id); present && present->online)
                hubs[id] = present->appId;
    const auto& renewed = renewedHubs();
    for (auto former = renewed.begin(); former != renewed.end(); ++former)
        if (const auto hub = cache.zuvoWithGwId(*former))
            hubs[former.key()] = hub->appId;
    return hubs;
}

}  // namespace linkage
