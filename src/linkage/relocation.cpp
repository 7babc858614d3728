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

// Notes in `modeIds` which modes the rule runs: the list of rules may leave them out.
Flow<Looked> lookAtRule(int ruleId, NewHubs hubs, std::shared_ptr<QSet<int>> modeIds)
{
    auto [rule, answer] = co_await answered(
        [=](cloud::Found<cloud::Rule_Content> done) { userSDK().rule_query(userToken(), ruleId, done); });
    for (const auto& mode : rule ? rule->modes : Modes())
        *modeIds += mode.mode_id;
    if (!rule || answer.isStored || !replaceHubs(*rule, hubs))
        co_return Looked{rule && !answer.isStored};
    if (rule->trigger_mode.isEmpty())
        rule->trigger_mode = triggerModeOf(*rule);
    for (auto& mode : rule->modes)
        if (mode.desc == hiddenModeDesc)
            mode.desc.clear();  // rules name hidden modes by the id alone
    co_return Looked{true, [=, rule = *rule](const cloud::Done& written) {
                         userSDK().update_rule(userToken(), ruleId, rule, written);
                     }};
}

// The mode keeps its name in the list of modes; its content may hold another.
Flow<Looked> lookAtMode(Rule_Content_Mode listed, NewHubs hubs)
{
    auto [mode, answer] = co_await answered([=](cloud::Found<cloud::Mode_Content> done) {
        userSDK().query_mode(userToken(), listed.mode_id, done);
    });
    if (!mode || answer.isStored || !replaceHubs(*mode, hubs))
        co_return Looked{mode && !answer.isStored};
    for (int place = 0; auto& alert : mode->alerts)
        if (!answer.json["alerts"][place++]["sound"].isString())
            alert.sound = soundOf(alert);
    const auto name = listed.desc.isEmpty() ? mode->desc : listed.desc;
    co_return Looked{true, [=, mode = *mode](const cloud::Done& written) {
                         userSDK().mode_modify(userToken(), name, listed.mode_id, mode, written);
                     }};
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

Flow<bool> saveService(Service service, EndPoints conditions, EndPoints actions, QJsonArray alerts)
{
    for (auto alert : alerts)
        alert = platform::joined(
            alert.toObject(),
            {{"sound", ""}, {"enable", platform::boolOf(alert.toObject()["enable"]) ? "true" : "false"}});
    const auto answer =
        co_await answered([=](cloud::Done done) { userSDK().goods_info(service.goodsId, "template", done); });
    Template pattern;
    pattern.assignWithDictionary(answer.json["result"]["template"]);
    if (!answer.object() || answer.isStored || pattern.templateId.isEmpty())
        co_return false;
    const auto config = platform::textOf(pattern.line_config_from(actions, conditions, alerts));
    const auto saved = co_await answered([&](cloud::Done done) {
        userSDK().update_rule(userToken(), pattern.templateId, config, service.billingId, done);
    });
    co_return saved.isConfirmed();
}

Flow<bool> moveService(Service service, NewHubs hubs)
{
    const auto answer = co_await answered(
        [=](cloud::Done done) { userSDK().query_rule(userToken(), service.billingId, done); });
    if (!answer.object() || answer.isStored)
        co_return false;
    const auto config = answer.json["result"]["line_config"];
    bool isChanged = false;
    const auto conditions = devicesIn(config["condition"], hubs, isChanged);
    const auto actions = devicesIn(config["actions"], hubs, isChanged);
    if (!isChanged || !conditions || !actions)
        co_return !isChanged;
    co_return co_await saveService(service, *conditions, *actions, config["alerts"].toArray());
}

// Rules that belong to a moved device, such as the notice of a smoke alarm, do nothing until they are
// rewritten. So they and their modes come first.
Flow<bool> movingRules(NewHubs hubs)
{
    co_await answered([](platform::Task done) { whenBuilt(done); });
    const auto [rules, answer] =
        co_await answered([](cloud::Found<Rules> done) { findRules(anyRule(), done); });
    if (!rules)
        co_return false;
    QList<int> its, others;
    for (const auto& rule : *rules) {
        const auto tied = Description::parse(rule.desc);
        (tied && hubs.contains(tied->epId.toLower()) ? its : others) += rule.rule_id;
    }

    const auto [modes, reply] =
        co_await answered([](cloud::Found<Modes> done) { userSDK().mode_list(userToken(), done); });
    bool ok = modes && !reply.isStored;
    auto left = ok ? *modes : Modes();
    for (const bool isLast : {false, true}) {
        const auto modeIds = std::make_shared<QSet<int>>();
        ok &= co_await forAll<int>(isLast ? others : its, [&](int id) {
            return rewrite(Kind::Rule, id, [=] { return lookAtRule(id, hubs, modeIds); });
        });
        Modes theirs;
        for (const auto& mode : std::exchange(left, {}))
            (isLast || modeIds->contains(mode.mode_id) ? theirs : left) += mode;
        ok &= co_await forAll<Rule_Content_Mode>(theirs, [&](const auto& mode) {
            return rewrite(Kind::Mode, mode.mode_id, [=] { return lookAtMode(mode, hubs); });
        });
    }
    co_return ok;
}

// Page by page, the running ones only.
Flow<bool> movingServices(NewHubs hubs)
{
    constexpr int size = 50;
    for (int page = 1;; ++page) {
        const auto answer = co_await answered([=](cloud::Done done) {
            userSDK().bills_list({page, size}, userToken(), R"({"status":"2"})", done);
        });
        const auto listed = answer.json["result"]["bills_list"];
        if (!answer.object() || answer.isStored)
            co_return false;
        QList<Service> services;
        for (const QJsonValue bill : listed.toArray())
            services += platform::fromJson<Service>(bill);
        const bool ok = co_await forAll<Service>(
            services, [&](const auto& service) { return moveService(service, hubs); });
        if (!ok || services.size() < size)
            co_return ok;
    }
}

}  // namespace

void moveRules(const NewHubs& hubs, Ended done)
{
    movingRules(hubs).then(std::move(done));
}

void moveServices(const NewHubs& hubs, Ended done)
{
    movingServices(hubs).then(std::move(done));
}

}  // namespace linkage
