#include "platform/json.h"
#include "simulator/peers/accounts.h"
#include "simulator/peers/automation.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

// The users' modes and rules as the cloud lists, keeps and runs them.
class AutomationService : public Peer {
public:
    explicit AutomationService(Simulator& home)
        : api_(home.shared<CloudApi>()),
          accounts_(home.shared<Accounts>()),
          automation_(home.shared<Automation>())
    {
        home.control().on("terse", [this](const QJsonObject& call) {
            isTerse_ = call["on"].toBool(true);
            return true;
        });
        addModes();
        addRules();
    }

private:
    // A cloud may keep these to itself.
    QJsonObject told(QJsonObject record) const
    {
        if (!isTerse_)
            return record;
        auto alerts = record["alerts"].toArray();
        for (auto alert : alerts) {
            auto told = alert.toObject();
            told.remove("sound");
            alert = told;
        }
        if (record.contains("alerts"))
            record["alerts"] = alerts;
        record.remove(record.contains("rule_id") ? "modes" : "trigger_mode");
        return record;
    }

    void on(const QString& path,
            std::function<CloudReply(const CloudRequest&, const QString& owner)> operation)
    {
        api_.on("/v2.1.4" + path, CloudApi::Form, [=, this](const CloudRequest& request) {
            return operation(request, accounts_.ofRequest(request).phone);
        });
    }

    template <typename Things>
    static auto& find(Things& things, const QJsonValue& id, const QString& owner)
    {
        const auto thing = things.find(int(platform::integerOf(id)));
        if (thing == things.end() || thing->second.owner != owner)
            throw Refusal{40101, QStringLiteral("记录不存在")};
        return thing->second;
    }

    // Nothing is deleted when one of them isn't there.
    template <typename Things>
    static void remove(Things& things, const QJsonArray& list, const QString& key, const QString& owner)
    {
        for (const QJsonValue entry : list)
            find(things, entry[key], owner);
        for (const QJsonValue entry : list)
            things.erase(int(platform::integerOf(entry[key])));
    }

    void addModes()
    {
        on("/mode/mode_list", [this](const CloudRequest&, const QString& owner) {
            QJsonArray list;
            for (const auto& [id, mode] : automation_.modes)
                if (mode.owner == owner)
                    list.append(QJsonObject{{"mode_id", id}, {"mode_desc", mode.name}});
            return list;
        });
        on("/mode/build_mode", [this](const CloudRequest& request, const QString& owner) {
            const auto content = request.json("mode_content").toObject();
            const int id = automation_.add(Mode{owner, content["desc"].toString(), content});
            return QJsonObject{{"mode_id", id}};
        });
        on("/mode/mode_modify", [this](const CloudRequest& request, const QString& owner) {
            auto& mode = find(automation_.modes, request["mode_id"], owner);
            mode.content = request.json("mode_content").toObject();
            mode.name = request["mode_desc"];
            return noError;
        });
        on("/mode/del_mode_list", [this](const CloudRequest& request, const QString& owner) {
            remove(automation_.modes, request.json("mode_list").toArray(), "mode_id", owner);
            return noError;
        });
        on("/mode/query_mode", [this](const CloudRequest& request, const QString& owner) {
            return told(automation_.joined(find(automation_.modes, request["mode_id"], owner)));
        });
        on("/mode/mode_call", [this](const CloudRequest& request, const QString& owner) {
            automation_.run(find(automation_.modes, request["mode_id"], owner));
            return noError;
        });
    }

    void addRules()
    {
        on("/rule/rule_list", [this](const CloudRequest& request, const QString& owner) {
            QJsonArray list;
            for (const auto& [id, rule] : automation_.rules) {
                if (rule.owner != owner ||
                    (request.has("source_type") && rule.source != request["source_type"]))
                    continue;
                const auto content = automation_.joined(rule);
                list.append(told({{"rule_id", id},
                                  {"desc", content["desc"]},
                                  {"property", QJsonObject{{"enable", rule.enabled}}},
                                  {"modes", content["modes"]}}));
            }
            return list;
        });
        on("/rule/build_rule", [this](const CloudRequest& request, const QString& owner) {
            const int id = automation_.add(
                Rule{owner, request["source_type"], true, request.json("rule_content").toObject()});
            return QJsonObject{{"rule_id", id}};
        });
        on("/rule/update_rule", [this](const CloudRequest& request, const QString& owner) {
            automation_.replace(find(automation_.rules, request["rule_id"], owner),
                                request.json("rule_content").toObject());
            return noError;
        });
        on("/rule/del_rule_list", [this](const CloudRequest& request, const QString& owner) {
            remove(automation_.rules, request.json("rule_list").toArray(), "rule_id", owner);
            return noError;
        });
        on("/rule/rule_query", [this](const CloudRequest& request, const QString& owner) {
            return told(automation_.joined(find(automation_.rules, request["rule_id"], owner)));
        });
        on("/rule/rule_property_modify", [this](const CloudRequest& request, const QString& owner) {
            const auto list = request.json("rule_property").toArray();
            for (const QJsonValue entry : list)
                find(automation_.rules, entry["rule_id"], owner);
            for (const QJsonValue entry : list)
                find(automation_.rules, entry["rule_id"], owner).enabled =
                    platform::boolOf(entry["property"]["enable"]);
            return noError;
        });
    }

    CloudApi& api_;
    Accounts& accounts_;
    Automation& automation_;
    bool isTerse_ = false;
};

const AddPeer<AutomationService> service;

}  // namespace

}  // namespace simulator
