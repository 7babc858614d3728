#include "linkage/template.h"

#include "home/datacache.h"
#include "linkage/commands.h"

namespace linkage {
namespace {

int typeOf(const QJsonValue& entry)
{
    return int(platform::integerOf(entry["epType"]));
}

EndPoints devicesFor(const QJsonArray& entries)
{
    EndPoints devices;
    for (const QJsonValue entry : entries) {
        const auto device = std::make_shared<home::EPDevice>();
        const auto first = home::KRDataCache::sharedInstance().getDeviceWithEpType(typeOf(entry)).value(0);
        const auto owned = first ? cachedDevice(first->epId()) : nullptr;
        device->epType = QString::number(typeOf(entry));
        device->exists = owned != nullptr;
        if (owned) {
            device->appId = owned->appId;
            device->setEpId(owned->epId());
            device->setAlias(owned->alias());
        }
        devices += device;
    }
    return devices;
}

QJsonArray bound(const QJsonArray& entries, const EndPoints& devices)
{
    for (const QJsonValue entry : entries) {
        if (const auto device = Template::getDeviceWithEpType(typeOf(entry), devices)) {
            QJsonObject item{{"ep_id", device->epId()}, {"access_id", device->appId}};
            item.insert("dp_id", entry["dpInfoId"]);
            return {item};
        }
    }
    return {};
}

}  // namespace

platform::Fields<Template> Template::fields()
{
    return {{"templateId", &Template::templateId, "id templateId"},
            {"skuId", &Template::skuId},
            {"goodsId", &Template::goodsId},
            {"status", &Template::status},
            {"triggerMode", &Template::triggerMode},
            {"condition", &Template::condition},
            {"actions", &Template::actions}};
}

EndPoints Template::conditionDevices() const
{
    return devicesFor(condition);
}

EndPoints Template::actionDevices() const
{
    return devicesFor(actions);
}

std::shared_ptr<home::EPDevice> Template::getDeviceWithEpType(int epType, const EndPoints& among)
{
    const auto last = std::find_if(among.rbegin(), among.rend(),
                                   [=](const auto& device) { return device->epType.toInt() == epType; });
    return last != among.rend() ? *last : nullptr;
}

QJsonObject Template::line_config_from(const EndPoints& actionDevices, const EndPoints& conditionDevices,
                                       const QJsonArray& alerts) const
{
    return {{"line_config", QJsonObject{{"condition", bound(condition, conditionDevices)},
                                        {"actions", bound(actions, actionDevices)},
                                        {"alerts", alerts}}}};
}

QJsonObject Template::line_config() const
{
    const auto& cached = home::KRDataCache::sharedInstance().endpoint_all();
    const EndPoints all(cached.begin(), cached.end());
    auto config = line_config_from(all, all, {});
    platform::setValueAt(config, {"line_config", "alerts"}, QJsonValue::Undefined);
    return config;
}

}  // namespace linkage
