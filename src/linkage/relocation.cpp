#include "linkage/relocation.h"

#include "cloud/user/account.h"
#include "linkage/records.h"
#include "linkage/rulemodemanager.h"
#include "linkage/template.h"

namespace linkage {
namespace {

using cloud::Answer;
using cloud::Rule_Content_Mode;
using cloud::userSDK;
using cloud::userToken;
using Modes = QList<Rule_Content_Mode>;

// Tells which modes the rule runs: its list needn't.
void moveRule(int ruleId, const NewHubs& hubs, const std::shared_ptr<QSet<int>>& modeIds, const Ended& done)
{
    const auto look = [=](const Looked& looked) {
        const auto take = [=](std::optional<cloud::Rule_Content> rule, const Answer& answer) {
            for (const auto& mode : rule ? rule->modes : Modes())
                *modeIds += mode.mode_id;
            if (!rule || answer.isStored || !replaceHubs(*rule, hubs))
                return looked(rule && !answer.isStored, {});
            if (rule->trigger_mode.isEmpty())
                rule->trigger_mode = triggerModeOf(*rule);
            for (auto& mode : rule->modes)
                if (mode.desc == hiddenModeDesc)
                    mode.desc.clear();  // as every rule names it
            looked(true, [=](const cloud::Done& written) {
                userSDK().update_rule(userToken(), ruleId, *rule, written);
            });
        };
        userSDK().rule_query(userToken(), ruleId, take);
    };
    rewrite(Kind::Rule, ruleId, look, done);
}

// It keeps its name in the list, which needn't be that in its content.
void moveMode(const Rule_Content_Mode& listed, const NewHubs& hubs, const Ended& done)
{
    const auto look = [=](const Looked& looked) {
        const auto take = [=](std::optional<cloud::Mode_Content> mode, const Answer& answer) {
            if (!mode || answer.isStored || !replaceHubs(*mode, hubs))
                return looked(mode && !answer.isStored, {});
            for (int place = 0; auto& alert : mode->alerts)
                if (!answer.json["alerts"][place++]["sound"].isString())
                    alert.sound = soundOf(alert);
            const auto name = listed.desc.isEmpty() ? mode->desc : listed.desc;
            looked(true, [=](const cloud::Done& written) {
                userSDK().mode_modify(userToken(), name, listed.mode_id, *mode, written);
            });
        };
        userSDK().query_mode(userToken(), listed.mode_id, take);
    };
    rewrite(Kind::Mode, listed.mode_id, look, done);
}

// These rules with their modes, then the others. Of the modes that are given, the last rules take all.
void moveAll(QList<QList<int>> ruleIds, const Modes& modes, const NewHubs& hubs, const Ended& done,
             bool ok = true)
{
    if (ruleIds.isEmpty())
        return done(ok);
    const auto these = ruleIds.takeFirst();
    const auto modeIds = std::make_shared<QSet<int>>();
    const auto moveModes = [=](bool areRulesMoved) {
        Modes theirs, others;
        for (const auto& mode : modes)
            (ruleIds.isEmpty() || modeIds->contains(mode.mode_id) ? theirs : others) += mode;
        const auto move = [hubs](const auto& mode, const Ended& next) { moveMode(mode, hubs, next); };
        const auto goOn = [=](bool areMoved) { moveAll(ruleIds, others, hubs, done, areMoved); };
        inTurn<Rule_Content_Mode>(theirs, move, goOn, areRulesMoved);
    };
    const auto move = [=](int id, const Ended& next) { moveRule(id, hubs, modeIds, next); };
    inTurn<int>(these, move, moveModes, ok);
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
                              [done](const Answer& saved) { done(saved.isConfirmed()); });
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

// What the description ties to such a device is dead without it, such as the notice of a smoke alarm: it
// comes before all else.
void moveRules(const NewHubs& hubs, Ended done)
{
    whenBuilt([=] {
        findRules(anyRule(), [=](const std::optional<Rules>& rules, const Answer&) {
            if (!rules)
                return done(false);
            QList<int> its, others;
            for (const auto& rule : *rules) {
                const auto tied = Description::parse(rule.desc);
                (tied && hubs.contains(tied->epId.toLower()) ? its : others) += rule.rule_id;
            }
            userSDK().mode_list(userToken(), [=](const auto& modes, const Answer& answer) {
                const bool areModesKnown = modes && !answer.isStored;
                moveAll({its, others}, areModesKnown ? *modes : Modes(), hubs, done, areModesKnown);
            });
        });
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
