#include "home/datacache.h"

#include "model/login.h"
#include "model/userdefault.h"
#include "platform/gather.h"
#include "platform/log.h"
#include "platform/notifications.h"

#include <algorithm>

namespace home {

using cloud::Answer;
using cloud::Found;
using cloud::ZuvoUserSDK;

namespace {

const QString defaultMode = QStringLiteral("default_");
const QString anonymousMode = QStringLiteral("anonymity_mode");
const QString anonymousRule = QStringLiteral("anonymity_linkage");

QString userToken()
{
    return model::ZDUserDefault::sharedDefault().userToken();
}

// The entries whose description has this beginning, or with `begins` false all others.
template <typename List>
List filtered(const List& all, const QString& beginning, bool begins)
{
    List some;
    std::ranges::copy_if(all, std::back_inserter(some),
                         [&](const auto& entry) { return entry.desc.startsWith(beginning) == begins; });
    return some;
}

template <typename List>
Found<List> filtering(Found<List> done, const QString& beginning, bool begins)
{
    return [=](const std::optional<List>& all, const Answer& answer) {
        done(all ? std::optional(filtered(*all, beginning, begins)) : std::nullopt, answer);
    };
}

// Passes on what was found, unless the login that it was found for has ended.
template <typename List>
Found<List> duringLogin(Found<List> done)
{
    return [=](const std::optional<List>& found, const Answer& answer) {
        const bool isOver = !model::Login::atWork().isPresent();
        done(isOver ? std::nullopt : found, isOver ? Answer() : answer);
    };
}

std::shared_ptr<ZuvoModel> hubWith(const Hubs& hubs, QString KRDevice::* field, const QString& id)
{
    const auto found =
        std::ranges::find_if(hubs, [&](const auto& hub) { return isSameId((*hub).*field, id); });
    return found == hubs.end() ? nullptr : *found;
}

}  // namespace

KRDataCache& KRDataCache::sharedInstance()
{
    static KRDataCache cache;
    return cache;
}

void KRDataCache::initCache()
{
    LOG(QStringLiteral("initCache"));
    clear();
    if (userToken().isEmpty())
        return;
    linkageAll([](const auto&, const Answer&) {});
    modesAll([](const auto&, const Answer&) {});
}

void KRDataCache::clear()
{
    hubs_.reset();
    devices_.clear();
    modes_.clear();
    rules_.clear();
}

void KRDataCache::buildDefaultModes(const Modes& present)
{
    const auto token = userToken();
    if (std::exchange(builtFor_, token) == token)
        return;
    QList<cloud::Mode_Content> missing;
    for (const QString name : {"回家", "离开", "旅游", "睡眠", "起床"}) {
        cloud::Mode_Content mode;
        mode.desc = defaultMode + name;
        if (std::ranges::find(present, mode.desc, &model::KRMode::desc) == present.end())
            missing += mode;
    }
    const auto answered = platform::gather(int(missing.size()), [] { platform::notify(modesDefault); });
    for (const auto& mode : missing) {
        ZuvoUserSDK::sharedUserSDK().build_mode(token, mode, [=, desc = mode.desc](const Answer& answer) {
            if (answer.isAccepted())
                LOG(QStringLiteral("创建模式：") + desc);
            answered();
        });
    }
}

// A reloaded hub keeps what the cloud's list doesn't tell: whether it is at home, its end points, and its
// ability when its status couldn't be read. Without an ability it would pass for a Wi-Fi device.
void KRDataCache::takeHubs(const Hubs& hubs)
{
    const auto before = gateway_list();
    QStringList ids;
    for (const auto& hub : hubs) {
        const auto isHub = [&](const auto& old) { return isSameHub(*old, *hub); };
        if (const auto old = std::ranges::find_if(before, isHub); old != before.end()) {
            hub->islocal = (*old)->islocal;
            hub->devices = (*old)->devices;
            if (hub->ability == 0)
                hub->ability = (*old)->ability;
            if (hub->gwId.isEmpty())  // the list was asked for before the id and the name were stored
                hub->gwId = (*old)->gwId;
            if (hub->alias().isEmpty())
                hub->setAlias((*old)->alias());
        }
        ids += hub->gwId;
    }
    hubs_ = hubs;
    KovraConfigSDK::sharedConfigSDK().setOwnGateways(ids);
}

void KRDataCache::doubtHubs()
{
    for (const auto& hub : gateway_list())
        hub->isCurrent = hub->hasCurrentDevices = false;
}

// The hub list may have been loaded anew while this hub's end points were on their way.
void KRDataCache::takeDevices(const ZuvoModel& loaded)
{
    for (const auto& hub : gateway_list()) {
        if (hub->appId == loaded.appId) {
            hub->devices = loaded.devices;
            hub->hasCurrentDevices = loaded.hasCurrentDevices;
        }
    }
}

void KRDataCache::gateWay_list(Found<Hubs> done)
{
    ZuvoManager::searchMyZuvo(
        duringLogin<Hubs>([=, this](const std::optional<Hubs>& hubs, const Answer& answer) {
            if (hubs)
                takeHubs(*hubs);
            else
                doubtHubs();
            done(hubs, answer);
        }));
}

void KRDataCache::endpoint_all(Found<Devices> done)
{
    gateWay_list([=, this](const std::optional<Hubs>& hubs, const Answer& answer) {
        if (!hubs)
            return done({}, answer);
        const auto take =
            duringLogin<Devices>([=, this](const std::optional<Devices>& devices, const Answer& answer) {
                if (devices)
                    devices_ = *devices;
                done(devices, answer);
            });
        const auto loaded = platform::gather(int(hubs->size()), [=](bool areFresh) {
            Devices all;  // in the order of the hubs, whichever answered first: tiles keep their places
            for (const auto& hub : *hubs)
                all += hub->devices;
            auto outcome = answer;
            outcome.isStored |= !areFresh;
            take(all, outcome);
        });
        for (const auto& hub : *hubs) {
            hub->searchDevices([=, this](const Answer& devices) {
                if (devices.list())
                    takeDevices(*hub);
                loaded(devices.list() && !devices.isStored);
            });
        }
    });
}

void KRDataCache::modesAll(Found<Modes> done)
{
    const auto take = [=, this](const std::optional<QList<cloud::Rule_Content_Mode>>& found,
                                const Answer& answer) {
        if (!found)
            return done({}, answer);
        Modes modes;
        for (const auto& entry : *found) {
            model::KRMode mode;
            mode.modeId = QString::number(entry.mode_id);
            mode.desc = entry.desc;
            modes.append(mode);
        }
        modes_ = modes;
        if (!answer.isStored)  // an earlier reply doesn't tell what is missing now
            buildDefaultModes(modes);
        done(modes, answer);
    };
    ZuvoUserSDK::sharedUserSDK().mode_list(userToken(), duringLogin<QList<cloud::Rule_Content_Mode>>(take));
}

void KRDataCache::linkageAll(Found<Rules> done)
{
    const auto take = [=, this](const std::optional<Rules>& rules, const Answer& answer) {
        if (rules)
            rules_ = *rules;
        done(rules, answer);
    };
    ZuvoUserSDK::sharedUserSDK().rule_list(userToken(), "2", duringLogin<Rules>(take));
}

void KRDataCache::modesNamed(Found<Modes> done)
{
    modesAll(filtering(std::move(done), anonymousMode, false));
}

void KRDataCache::modesAnonymity(Found<Modes> done)
{
    modesAll(filtering(std::move(done), anonymousMode, true));
}

void KRDataCache::linkageNamed(Found<Rules> done)
{
    linkageAll(filtering(std::move(done), anonymousRule, false));
}

void KRDataCache::linkageAnonymity(Found<Rules> done)
{
    linkageAll(filtering(std::move(done), anonymousRule, true));
}

Modes KRDataCache::modes_named() const
{
    return filtered(modes_, anonymousMode, false);
}

Modes KRDataCache::modes_default() const
{
    return filtered(modes_, defaultMode, true);
}

Modes KRDataCache::modes_anonymity() const
{
    return filtered(modes_, anonymousMode, true);
}

Rules KRDataCache::linkage_named() const
{
    return filtered(rules_, anonymousRule, false);
}

Rules KRDataCache::linkage_anonymity() const
{
    return filtered(rules_, anonymousRule, true);
}

void KRDataCache::dropRule(int ruleId)
{
    rules_.removeIf([=](const cloud::Rule_With_Mode& rule) { return rule.rule_id == ruleId; });
}

// A dead hub still lists a device that has moved to another hub, so the entry that is on line counts.
std::shared_ptr<KRDeviceInfo> KRDataCache::getDeviceWithEpId(const QString& epId) const
{
    std::shared_ptr<KRDeviceInfo> found;
    for (const auto& device : devices_)
        if (isSameId(device->epId(), epId) && (!found || (device->online && !found->online)))
            found = device;
    return found;
}

Devices KRDataCache::getDeviceWithEpType(int epType) const
{
    Devices some;
    std::ranges::copy_if(devices_, std::back_inserter(some),
                         [&](const auto& device) { return device->epType.toInt() == epType; });
    return some;
}

std::shared_ptr<ZuvoModel> KRDataCache::zuvoWithGwId(const QString& gwId) const
{
    return hubWith(gateway_list(), &ZuvoModel::gwId, gwId);
}

std::shared_ptr<ZuvoModel> KRDataCache::zuvoWithAppId(const QString& appId) const
{
    return hubWith(gateway_list(), &ZuvoModel::appId, appId);
}

}  // namespace home
