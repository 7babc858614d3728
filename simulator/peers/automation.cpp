#include "simulator/peers/automation.h"

#include "platform/json.h"
#include "platform/timeofday.h"
#include "simulator/peers/clock.h"
#include "simulator/peers/household.h"
#include "simulator/peers/phoneline.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

// Operands of a condition: the data point that is watched, and the value it is compared with.
QJsonObject operand(const QJsonObject& condition, int index)
{
    return platform::objectOf(condition["args"][index]["data"]);
}

bool watches(const QJsonObject& condition, const Change& change)
{
    const auto watched = operand(condition, 0);
    return watched["access_id"] == change.hub.accessId &&
           change.hub.endPoint(watched["ep_id"].toString()) == &change.endPoint &&
           platform::integerOf(watched["dp_id"]) == change.point;
}

// A field that only tells that something happened has no state that could last.
bool isMoment(const QJsonObject& condition)
{
    const auto wanted = operand(condition, 1);
    return std::all_of(wanted.begin(), wanted.end(), [](const QJsonValue value) { return value == ""; });
}

std::optional<Cron> timeIn(const QJsonObject& condition)
{
    if (operand(condition, 0)["access_id"] != "-999")
        return std::nullopt;
    return Cron(operand(condition, 1)["execute_time"].toString());
}

bool compares(const QJsonValue& value, const QString& method, const QJsonValue& wanted)
{
    if (method == "<")
        return platform::numberOf(value) < platform::numberOf(wanted);
    if (method == ">")
        return platform::numberOf(value) > platform::numberOf(wanted);
    if (value.isString() || wanted.isString())
        return platform::textOf(value) == platform::textOf(wanted);
    return platform::numberOf(value) == platform::numberOf(wanted);
}

QJsonArray objectsOf(const QJsonValue& list, const std::function<QJsonValue(const QJsonValue&)>& made)
{
    QJsonArray objects;
    for (const QJsonValue entry : list.toArray())
        if (const auto object = made(entry); !object.isUndefined())
            objects.append(object);
    return objects;
}

}  // namespace

Automation::Automation(Simulator& home)
    : household_(home.shared<Household>()), phone_(home.shared<PhoneLine>())
{
    furnish(dataObject("home.json"));
    household_.watch([this](const Change& change) { follow(change); });
    home.shared<Clock>().watch([this](const QDateTime& minute) { follow(minute); });
    // What has been pushed to the users' phones since the last question.
    home.control().on("alerts", [this](const QJsonObject&) { return std::exchange(alerts_, {}); });
    home.control().onLater("tapPush", [this](const QJsonObject&, const Control::Answer& answer) {
        if (lastPush_.isEmpty())
            return answer.fault("Nothing has been pushed");
        phone_.tell("push", platform::joined(lastPush_, {{"tapped", true}}));
        answer(true);
    });
    // As the clock does it with rules for a time of day.
    home.control().onLater("runRule", [this](const QJsonObject& call, const Control::Answer& answer) {
        const auto rule = rules.find(call["rule"].toInt());
        if (rule == rules.end())
            return answer.fault("There is no such rule");
        run(rule->second);
        answer(true);
    });
}

int Automation::add(Mode mode)
{
    modes[++lastId_] = std::move(mode);
    return lastId_;
}

int Automation::add(Rule rule)
{
    replace(rule, QJsonObject(rule.content));
    rules[++lastId_] = std::move(rule);
    return lastId_;
}

void Automation::replace(Rule& rule, const QJsonObject& content)
{
    rule.content = content;
    rule.times.clear();
    for (const QJsonValue condition : content["condition"].toArray())
        if (const auto time = timeIn(condition.toObject()))
            rule.times.push_back(*time);
    rule.held = holds(rule, platform::timeOfDay());
}

// Modes and rules stand in the data file in a short form.
void Automation::furnish(const QJsonObject& home)
{
    const auto owner = dataObject("home.json").value("user")["phone"].toString();
    const auto pointOf = [this](const QJsonValue& endPointId, const QJsonValue& point) {
        for (const auto& hub : household_.hubs())
            if (hub->endPoint(endPointId.toString()))
                return QJsonObject{{"access_id", hub->accessId}, {"ep_id", endPointId}, {"dp_id", point}};
        return QJsonObject();
    };
    for (const QJsonValue mode : home["modes"].toArray()) {
        const auto actions = objectsOf(mode["actions"], [&](const QJsonValue& action) {
            return QJsonObject{{"dest", pointOf(action[0], action[1])},
                               {"cmd", action[2]},
                               {"desc", action[3].toString()},
                               {"delay_time", -1}};
        });
        const auto switched = objectsOf(mode["rules"], [](const QJsonValue& rule) {
            return QJsonObject{{"rule_id", rule["id"]},
                               {"property", QJsonObject{{"enable", rule["enable"]}}}};
        });
        const auto alerts = objectsOf(mode["alerts"], [](const QJsonValue& message) {
            return QJsonObject{{"message", message},
                               {"type", 2},
                               {"sound", "default"},
                               {"extras", QJsonObject{{"epinfos", ""}}}};
        });
        modes[mode["id"].toInt()] = {
            owner, mode["desc"].toString(),
            QJsonObject{
                {"desc", mode["desc"]}, {"actions", actions}, {"rules", switched}, {"alerts", alerts}}};
    }
    for (const QJsonValue rule : home["rules"].toArray()) {
        const auto when = rule["when"];
        const QJsonArray operands{QJsonObject{{"type", "self"}, {"data", pointOf(when[0], when[1])}},
                                  QJsonObject{{"type", "data"}, {"data", when[3]}}};
        const auto run =
            objectsOf(rule["modes"], [](const QJsonValue& mode) { return QJsonObject{{"mode_id", mode}}; });
        const QJsonObject condition{{"desc", ""}, {"method", when[2]}, {"args", operands}};
        rules[rule["id"].toInt()] = {owner, rule["source"].toString(), rule["enable"].toBool(),
                                     QJsonObject{{"desc", rule["desc"]},
                                                 {"condition", QJsonArray{condition}},
                                                 {"modes", run},
                                                 {"trigger_mode", rule["trigger"].toString("ET")}},
                                     false};
    }
}

QJsonObject Automation::joined(const Mode& mode) const
{
    auto content = mode.content;
    content["rules"] = objectsOf(content["rules"], [this](const QJsonValue& entry) -> QJsonValue {
        const auto rule = rules.find(int(platform::integerOf(entry["rule_id"])));
        if (rule == rules.end())
            return QJsonValue::Undefined;
        auto joined = entry.toObject();
        joined["desc"] = rule->second.content["desc"];
        return joined;
    });
    return content;
}

QJsonObject Automation::joined(const Rule& rule) const
{
    auto content = rule.content;
    content["modes"] = objectsOf(content["modes"], [this](const QJsonValue& entry) -> QJsonValue {
        const auto mode = modes.find(int(platform::integerOf(entry["mode_id"])));
        if (mode == modes.end())
            return QJsonValue::Undefined;
        return QJsonObject{{"mode_id", mode->first}, {"desc", mode->second.name}};
    });
    return content;
}

void Automation::run(const Mode& mode)
{
    for (const QJsonValue action : mode.content["actions"].toArray()) {
        const auto to = action["dest"].toObject();
        const auto command =
            action["cmd"].isString() ? action["cmd"].toString().toUtf8() : platform::writeJson(action["cmd"]);
        const auto delay = std::max<qint64>(0, platform::integerOf(action["delay_time"]));
        const auto send = [=, this] {
            auto* hub = household_.hubWithAccessId(to["access_id"].toString());
            const auto* endPoint = hub ? hub->endPoint(to["ep_id"].toString()) : nullptr;
            if (endPoint && hub->online && endPoint->online)
                household_.command(hub->accessId, endPoint->id, int(platform::integerOf(to["dp_id"])),
                                   command);
        };
        if (delay > 0)
            platform::after(this, std::chrono::seconds(delay), send);
        else
            send();
    }
    for (const QJsonValue entry : mode.content["rules"].toArray())
        if (const auto rule = rules.find(int(platform::integerOf(entry["rule_id"]))); rule != rules.end())
            rule->second.enabled = platform::boolOf(entry["property"]["enable"]);
    for (const QJsonValue alert : mode.content["alerts"].toArray())
        push(mode.owner, alert.toObject());
}

// The push service knows a phone by its user's name; the extras stand beside what the system shows.
void Automation::push(const QString& owner, const QJsonObject& alert)
{
    alerts_.append(platform::joined(alert, {{"phone", owner}}));
    const QJsonObject shown{{"alert", alert["message"].toString()}, {"sound", alert["sound"].toString()}};
    lastPush_ = {{"alias", owner},
                 {"payload", platform::joined(platform::objectOf(alert["extras"]), {{"aps", shown}})}};
    phone_.tell("push", lastPush_);
}

void Automation::run(const Rule& rule)
{
    for (const QJsonValue entry : rule.content["modes"].toArray())
        if (const auto mode = modes.find(int(platform::integerOf(entry["mode_id"]))); mode != modes.end())
            platform::post(this, [this, mode = mode->second] { run(mode); });
}

// "ET" runs when the condition comes true, "LT" with every report for which it is true.
void Automation::follow(const Change& change)
{
    for (auto& [id, rule] : rules) {
        const auto conditions = rule.content["condition"].toArray();
        const auto watching = std::find_if(conditions.begin(), conditions.end(), [&](const QJsonValue one) {
            return watches(one.toObject(), change);
        });
        if (watching == conditions.end())
            continue;
        const bool held = std::exchange(rule.held, holds(rule, platform::timeOfDay()));
        const bool always = rule.content["trigger_mode"] == "LT" || isMoment((*watching).toObject());
        if (rule.enabled && rule.held && (always || !held))
            run(rule);
    }
}

// A rule runs when one of its times begins and all else holds.
void Automation::follow(const QDateTime& minute)
{
    for (auto& [id, rule] : rules) {
        if (rule.times.empty())
            continue;
        rule.held = holds(rule, minute);
        if (rule.enabled && rule.held &&
            std::ranges::any_of(rule.times, [&](const Cron& time) { return time.beginsAt(minute); }))
            run(rule);
    }
}

bool Automation::holds(const Rule& rule, const QDateTime& now) const
{
    if (!std::ranges::all_of(rule.times, [&](const Cron& time) { return time.holdsAt(now); }))
        return false;
    const auto conditions = rule.content["condition"].toArray();
    return !conditions.isEmpty() &&
           std::all_of(conditions.begin(), conditions.end(), [this](const QJsonValue one) {
               return timeIn(one.toObject()) || holds(one.toObject());
           });
}

bool Automation::holds(const QJsonObject& condition) const
{
    const auto watched = operand(condition, 0);
    auto* hub = household_.hubWithAccessId(watched["access_id"].toString());
    auto* endPoint = hub ? hub->endPoint(watched["ep_id"].toString()) : nullptr;
    const int point = int(platform::integerOf(watched["dp_id"]));
    if (!endPoint || !endPoint->points.contains(point))
        return false;
    // A file has no fields: all that it tells is that it came.
    if (endPoint->points.at(point).kind() == "file")
        return isMoment(condition);
    const auto value = platform::parseJson(endPoint->points.at(point).value).toObject();
    const auto wanted = operand(condition, 1);
    for (auto field = wanted.begin(); field != wanted.end(); ++field)
        if (!value.contains(field.key()) ||
            !compares(value[field.key()], condition["method"].toString(), field.value()))
            return false;
    return true;
}

}  // namespace simulator
