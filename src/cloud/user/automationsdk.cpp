#include "cloud/user/operations.h"
#include "cloud/user/reading.h"

// The part of ZuvoUserSDK for modes and rules.
namespace cloud {
namespace {

Rule_Content_Mode readListedMode(const QJsonValue& entry)
{
    return {.mode_id = int(platform::integerOf(entry["mode_id"])),
            .desc = platform::textOf(entry["mode_desc"])};
}

}  // namespace

void ZuvoUserSDK::mode_list(const QString& token, Found<QList<Rule_Content_Mode>> done) const
{
    send(operations::mode_list, {token}, readingEach(std::move(done), readListedMode));
}

void ZuvoUserSDK::build_mode(const QString& token, const Mode_Content& content, Done done) const
{
    send(operations::build_mode, {token, platform::toJson(content)}, std::move(done));
}

void ZuvoUserSDK::mode_modify(const QString& token, const QString& desc, int modeId,
                              const Mode_Content& content, Done done) const
{
    forget(operations::query_mode, {token, modeId});
    send(operations::mode_modify, {token, desc, modeId, platform::toJson(content)}, std::move(done));
}

void ZuvoUserSDK::del_mode_list(const QString& token, const QList<int>& modeIds, Done done) const
{
    send(operations::del_mode_list, {token, idList("mode_id", modeIds)}, std::move(done));
}

void ZuvoUserSDK::del_scene(const QString& token, const QString& modeId, Done done) const
{
    send(operations::del_mode_list, {token, idList("mode_id", QStringList(modeId))}, std::move(done));
}

void ZuvoUserSDK::query_mode(const QString& token, int modeId, Found<Mode_Content> done) const
{
    send(operations::query_mode, {token, modeId}, reading(std::move(done)));
}

void ZuvoUserSDK::mode_call(const QString& token, int modeId, Done done) const
{
    send(operations::mode_call, {token, modeId}, std::move(done));
}

void ZuvoUserSDK::rule_list(const QString& token, const QString& sourceType,
                            Found<QList<Rule_With_Mode>> done) const
{
    send(operations::rule_list, {token, unlessEmpty(sourceType)},
         readingEach(std::move(done), platform::fromJson<Rule_With_Mode>));
}

void ZuvoUserSDK::rule_list(const QString& token, Found<QList<Rule_With_Mode>> done) const
{
    rule_list(token, {}, std::move(done));
}

void ZuvoUserSDK::build_rule(const QString& token, const QString& sourceType, const Rule_Content& content,
                             Done done) const
{
    send(operations::build_rule, {token, unlessEmpty(sourceType), platform::toJson(content)},
         std::move(done));
}

void ZuvoUserSDK::build_rule(const QString& token, const Rule_Content& content, Done done) const
{
    build_rule(token, {}, content, std::move(done));
}

void ZuvoUserSDK::update_rule(const QString& token, int ruleId, const Rule_Content& content, Done done) const
{
    forget(operations::rule_query, {token, ruleId});
    send(operations::update_rule, {token, ruleId, platform::toJson(content)}, std::move(done));
}

void ZuvoUserSDK::del_rule_list(const QString& token, const QList<int>& ruleIds, Done done) const
{
    send(operations::del_rule_list, {token, idList("rule_id", ruleIds)}, std::move(done));
}

void ZuvoUserSDK::rule_query(const QString& token, int ruleId, Found<Rule_Content> done) const
{
    send(operations::rule_query, {token, ruleId}, reading(std::move(done)));
}

void ZuvoUserSDK::rule_property_modify(const QString& token, const QList<Mode_Content_Rule>& rules,
                                       Done done) const
{
    QJsonArray list;
    for (const auto& rule : rules)
        list += platform::toJson(rule);
    send(operations::rule_property_modify, {token, list}, std::move(done));
}

}  // namespace cloud
