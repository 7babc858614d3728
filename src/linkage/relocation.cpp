#include "linkage/relocation.h"

#include "linkage/account.h"
#include "linkage/rulemodemanager.h"
#include "linkage/template.h"

namespace linkage {
namespace {

using cloud::Answer;

// Answers whether the record named the device under another hub.
bool replaceHub(QString& accessId, const QString& epId, const NewHubs& hubs)
{
    const auto now = hubs.value(epId.toLower());
    if (now.isEmpty() || model::isSameId(accessId, now))
        return false;
    accessId = now;
    return true;
}

bool replaceHub(QJsonObject& record, const char* accessIdKey, const char* epIdKey, const NewHubs& hubs)
{
    auto accessId = platform::textOf(record.value(QLatin1String(accessIdKey)));
    if (!replaceHub(accessId, platform::textOf(record.value(QLatin1String(epIdKey))), hubs))
        return false;
    record[QLatin1String(accessIdKey)] = accessId;
    return true;
}

bool move(cloud::Rule_Content& rule, const NewHubs& hubs)
{
    bool isChanged = false;
    for (auto& condition : rule.condition) {
        for (auto& arg : condition.args) {
            if (auto point = platform::objectOf(arg.data); replaceHub(point, "access_id", "ep_id", hubs)) {
                arg.data = point;
                isChanged = true;
            }
        }
    }
    return isChanged;
}

// The entries that aren't of that form stay as they are.
bool moveEpInfos(QJsonObject& extras, const NewHubs& hubs)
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

bool moveTimeInfo(QJsonObject& extras, const NewHubs& hubs)
{
    auto info = platform::objectOf(extras.value("timeInfo"));
    const bool isChanged = replaceHub(info, "appId", "epId", hubs);
    if (isChanged)
        extras["timeInfo"] = platform::textOf(info);
    return isChanged;
}

bool move(cloud::Mode_Content& mode, const NewHubs& hubs)
{
    bool isChanged = false;
    for (auto& action : mode.actions)
        isChanged |= replaceHub(action.dest.access_id, action.dest.ep_id, hubs);
    for (auto& alert : mode.alerts) {
        isChanged |= moveEpInfos(alert.extras, hubs);
        isChanged |= moveTimeInfo(alert.extras, hubs);
    }
    return isChanged;
}

void moveRule(int ruleId, const NewHubs& hubs, const Ended& done)
{
    userSDK().rule_query(
        userToken(), ruleId, [=](std::optional<cloud::Rule_Content> rule, const Answer& answer) {
            if (!rule || answer.isStored)
                return done(false);
            if (!move(*rule, hubs))
                return done(true);
            if (rule->trigger_mode.isEmpty())
                rule->trigger_mode = triggerModeOf(*rule);
            for (auto& mode : rule->modes)
                if (mode.desc == hiddenModeDesc)
                    mode.desc.clear();  // as every rule names it
            userSDK().update_rule(userToken(), ruleId, *rule,
                                  [done](const Answer& written) { done(isConfirmed(written)); });
        });
}

// It keeps its name in the list, which needn't be that in its content.
void moveMode(const cloud::Rule_Content_Mode& listed, const NewHubs& hubs, const Ended& done)
{
    userSDK().query_mode(
        userToken(), listed.mode_id, [=](std::optional<cloud::Mode_Content> mode, const Answer& answer) {
            if (!mode || answer.isStored)
                return done(false);
            if (!move(*mode, hubs))
                return done(true);
            for (int place = 0; auto& alert : mode->alerts)
                if (!answer.json["alerts"][place++]["sound"].isString())
                    alert.sound = soundOf(alert);
            const auto name = listed.desc.isEmpty() ? mode->desc : listed.desc;
            userSDK().mode_modify(userToken(), name, listed.mode_id, *mode,
                                  [done](const Answer& written) { done(isConfirmed(written)); });
        });
}

// A bought service, as far as its rule needs it.
struct Service {
    QString billingId{}, goodsId{};

    static platform::Fields<Service> fields()
    {
        return {{"billingId", &Service::billingId, "id billingId"}, {"goodsId", &Service::goodsId}};
    }
};

// The devices of a service, with their present hubs; nothing when one of these isn't known.
std::optional<EndPoints> devicesIn(const QJsonValue& entries, const NewHubs& hubs, bool& isChanged)
{
    EndPoints devices;
    for (const QJsonValue entry : entries.toArray()) {
        const auto device = std::make_shared<home::EPDevice>();
        device->setEpId(platform::textOf(entry["ep_id"]));
        if (device->epId().isEmpty())
            continue;  // an action that only pushes
        const auto known = cachedDevice(device->epId());
        device->epType = platform::textOf(entry["ep_type"]);
        device->appId = platform::textOf(entry["access_id"]);
        isChanged |= replaceHub(device->appId, device->epId(), hubs);
        if (device->appId.isEmpty() && known)
            device->appId = known->appId;
        if (device->epType.isEmpty() && known)
            device->epType = known->epType;
        if (device->appId.isEmpty())
            return std::nullopt;
        devices += device;
    }
    return devices;
}

void saveService(const Service& service, const EndPoints& conditions, const EndPoints& actions,
                 QJsonArray alerts, const Ended& done)
{
    for (auto alert : alerts)
        alert = platform::joined(
            alert.toObject(),
            {{"sound", ""}, {"enable", platform::boolOf(alert.toObject()["enable"]) ? "true" : "false"}});
    userSDK().goods_info(service.goodsId, "template", [=](const Answer& answer) {
        Template pattern;
        pattern.assignWithDictionary(answer.json["result"]["template"]);
        if (!answer.object() || answer.isStored || pattern.templateId.isEmpty())
            return done(false);
        const auto config = platform::textOf(pattern.line_config_from(actions, conditions, alerts));
        userSDK().update_rule(userToken(), pattern.templateId, config, service.billingId,
                              [done](const Answer& saved) { done(isConfirmed(saved)); });
    });
}

void moveService(const Service& service, const NewHubs& hubs, const Ended& done)
{
    userSDK().query_rule(userToken(), service.billingId, [=](const Answer& answer) {
        if (!answer.object() || answer.isStored)
            return done(false);
        const auto config = answer.json["result"]["line_config"];
        bool isChanged = false;
        const auto conditions = devicesIn(config["condition"], hubs, isChanged);
        const auto actions = devicesIn(config["actions"], hubs, isChanged);
        if (!isChanged || !conditions || !actions)
            return done(!isChanged);
        saveService(service, *conditions, *actions, config["alerts"].toArray(), done);
    });
}

}  // namespace

void moveRules(const NewHubs& hubs, Ended done)
{
    findRules(anyRule(), [=](const std::optional<Rules>& rules, const Answer&) {
        if (!rules)
            return done(false);
        QList<int> ruleIds;
        for (const auto& rule : *rules)
            ruleIds += rule.rule_id;
        const auto moveModes = [=](bool areRulesMoved) {
            userSDK().mode_list(userToken(), [=](const auto& modes, const Answer& answer) {
                if (!modes || answer.isStored)
                    return done(false);
                const auto move = [hubs](const auto& mode, const Ended& next) { moveMode(mode, hubs, next); };
                inTurn<cloud::Rule_Content_Mode>(*modes, move, done, areRulesMoved);
            });
        };
        inTurn<int>(
            ruleIds, [hubs](int id, const Ended& next) { moveRule(id, hubs, next); }, moveModes);
    });
}

// Page by page, the running ones only.
static void moveServicesFrom(int page, const NewHubs& hubs, const Ended& done)
{
    constexpr int size = 50;
    userSDK().bills_list({page, size}, userToken(), R"({"status":"2"})", [=](const Answer& answer) {
        const auto listed = answer.json["result"]["bills_list"];
        if (!answer.object() || answer.isStored)
            return done(false);
        QList<Service> services;
        for (const QJsonValue bill : listed.toArray())
            services += platform::fromJson<Service>(bill);
        const auto goOn = [=, isLast = services.size() < size](bool ok) {
            if (!ok || isLast)
                return done(ok);
            moveServicesFrom(page + 1, hubs, done);
        };
        inTurn<Service>(
            services, [hubs](const Service& service, const Ended& next) { moveService(service, hubs, next); },
            goOn);
    });
}

void moveServices(const NewHubs& hubs, Ended done)
{
    moveServicesFrom(1, hubs, done);
}

}  // namespace linkage
