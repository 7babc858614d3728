#include "linkage/commands.h"

#include "cloud/data/datasdk.h"
#include "home/datacache.h"
#include "model/devicetypes.h"
#include "model/text.h"

namespace linkage {
namespace {

using home::KRDeviceInfo;
using model::KRField;
using platform::textOf;

std::shared_ptr<KRDeviceInfo> deviceAt(const cloud::Mode_Content_Action_Dest& place)
{
    auto device = std::make_shared<KRDeviceInfo>();
    device->appId = place.access_id;
    device->setEpId(place.ep_id);
    device->dpid = place.dp_id;
    if (const auto known = cachedDevice(place.ep_id)) {
        device->epType = known->epType;
        device->setAlias(known->alias());
    }
    return device;
}

Group& groupOf(Groups& groups, const QString& epId)
{
    const auto place = placeIn(groups, epId);
    return place >= 0 ? groups[place] : groups.emplace_back(Group{epId, {}});
}

// The first field that the command names; else the first.
const KRField* fieldFor(const QJsonObject& command, const std::optional<model::KRSchema>& schema)
{
    if (!schema || schema->fields.empty())
        return nullptr;
    const auto named =
        std::ranges::find_if(schema->fields, [&](const KRField& f) { return command.contains(f.key()); });
    return named != schema->fields.end() ? &*named : &schema->fields.front();
}

QString valueText(const QJsonValue& value, const KRField* field)
{
    if (value.isUndefined())
        return {};
    if (field && field->isFactor())
        return field->levelFromReal(value);
    if (field &&
        (field->kind() == KRField::Kind::ValueTrigger || field->kind() == KRField::Kind::BoolTrigger))
        return {};
    return value.isObject() || value.isArray() ? QString() : textOf(value);
}

}  // namespace

std::shared_ptr<KRDeviceInfo> cachedDevice(const QString& epId)
{
    return home::KRDataCache::sharedInstance().getDeviceWithEpId(epId);
}

cloud::Mode_Content_Action actionOf(const KRDeviceInfo& device)
{
    return {.cmd = device.dpCommand,
            .desc = device.desc,
            .dest = {.access_id = device.appId, .ep_id = device.epId(), .dp_id = device.dpid},
            .delayTime = device.delayTime(),
            .method = device.method};
}

cloud::Rule_Content_Condition conditionOf(const KRDeviceInfo& device, IdCase idCase)
{
    const QJsonObject watched{{"access_id", device.appId},
                              {"ep_id", idCase == IdCase::Upper ? device.epId().toUpper() : device.epId()},
                              {"dp_id", device.dpid != 0 ? device.dpid : 1}};
    return {.method = device.method.isEmpty() ? QStringLiteral("=") : device.method,
            .desc = device.desc,
            .args = {{.type = "self", .data = watched},
                     {.type = "data", .data = platform::objectOf(device.dpCommand)}}};
}

Devices conditionDevices(const QList<cloud::Rule_Content_Condition>& conditions)
{
    Devices devices;
    for (const auto& condition : conditions) {
        const auto operand = [&](const char* type) {
            const auto found = std::ranges::find(condition.args, QLatin1String(type),
                                                 &cloud::Rule_Content_Condition_Arg::type);
            return found != condition.args.end() ? platform::objectOf(found->data) : QJsonObject();
        };
        const auto device = deviceAt(platform::fromJson<cloud::Mode_Content_Action_Dest>(operand("self")));
        device->dpCommand = textOf(operand("data"));
        device->desc = condition.desc;
        device->method = condition.method;
        devices += device;
    }
    return devices;
}

qsizetype placeIn(const Groups& groups, const QString& epId)
{
    const auto found =
        std::ranges::find_if(groups, [&](const Group& group) { return model::isSameId(group.epId, epId); });
    return found != groups.end() ? found - groups.begin() : -1;
}

Devices devicesOf(const Groups& groups)
{
    Devices all;
    for (const auto& group : groups)
        all += group.devices;
    return all;
}

QString commandText(const KRDeviceInfo& device, const std::optional<model::KRSchema>& schema)
{
    const auto command = platform::objectOf(device.dpCommand);
    const auto* field = fieldFor(command, schema);
    const auto key = field && command.contains(field->key()) ? field->key() : command.keys().value(0);
    const auto name =
        model::dpList("CustomDpName", device.epType)[QString::number(device.dpid)].toString(key);
    // A shaker's values are gestures, which aren't compared.
    const bool compares = device.method != '=' && !model::isShakerEpType(device.epType.toInt());
    return name + (compares ? device.method : QString()) + valueText(command[key], field);
}

namespace SLLinkagePublic {

Devices modeContentAction2device(const QList<cloud::Mode_Content_Action>& actions)
{
    Devices devices;
    for (const auto& action : actions) {
        if (action.dest.dp_id == 0)
            continue;
        const auto device = deviceAt(action.dest);
        device->desc = action.desc;
        device->dpCommand = action.cmd;
        device->method = action.method;
        device->setDelayTime(action.delayTime);
        devices += device;
    }
    return devices;
}

QList<cloud::Mode_Content_Action> device2modeContentAction(const Devices& devices)
{
    QList<cloud::Mode_Content_Action> actions;
    for (const auto& device : devices)
        if (device->dpid != 0)
            actions += actionOf(*device);
    return actions;
}

void groupSingleEp(const Devices& ofOneEndPoint, Groups& groups)
{
    if (const auto devices = ofOneEndPoint; !devices.isEmpty())
        groupOf(groups, devices.first()->epId()).devices = devices;
}

void groupDp(const Devices& devices, Groups& groups)
{
    for (const auto& device : devices)
        groupOf(groups, device->epId()).devices += device;
}

void dpInfo(const KRDeviceInfo& device, cloud::Found<model::KRSchema> done)
{
    using model::KRSchema;
    cloud::ZuvoDataSDK::sharedDataSDK().getDatapointInfo(
        device.appId, device.epId(), device.dpid,
        [done, custom = KRSchema::customInfoFromDp(device.dpid, device.epType)](const cloud::Answer& answer) {
            done(KRSchema::schemaWithDictionary(answer.json, custom), answer);
        });
}

void formatConditionInfo(const Devices& devices, std::function<void(const QString& text)> told)
{
    const auto texts = std::make_shared<QStringList>(devices.size());
    for (qsizetype place = 0; place < devices.size(); ++place) {
        const auto& device = devices[place];
        const auto known = cachedDevice(device->epId());
        device->epType = known ? known->epType : QString();
        device->online = known && known->online;
        dpInfo(*device, [=, asked = *device](const auto& schema, const cloud::Answer&) {
            (*texts)[place] = commandText(asked, schema) + ' ';
            if (told)
                told(texts->join(QString()));
        });
    }
}

}  // namespace SLLinkagePublic

Devices PKTapPublic::modeContentAction2device(const QList<cloud::Mode_Content_Action>& actions)
{
    const auto devices = SLLinkagePublic::modeContentAction2device(actions);
    for (const auto& device : devices)
        device->setDelayTime(-1);
    return devices;
}

}  // namespace linkage
