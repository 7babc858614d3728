#include "linkage/rules.h"

#include "cloud/user/account.h"
#include "platform/gather.h"

namespace linkage {

using cloud::Answer;
using cloud::Found;
using cloud::Rule_With_Mode;
using cloud::userSDK;
using cloud::userToken;

namespace {

template <typename Model>
Found<Model> taking(Reply reply, Found<Model> done)
{
    return [=](const std::optional<Model>& found, const Answer& answer) {
        if (answer.isStored && reply == Reply::Fresh)
            done(std::nullopt, freshOnly(answer));
        else
            done(found, answer);
    };
}

// A value that several answers fill in. It fails with the first that fails, and is stored if one of them is
// an earlier reply.
template <typename Whole>
struct Joint {
    std::optional<Whole> whole;
    Answer answer;

    template <typename Piece>
    bool takes(const std::optional<Piece>& piece, const Answer& its)
    {
        if (whole && !piece) {
            whole.reset();
            answer = its;
        } else if (whole) {
            answer.isStored |= its.isStored;
        }
        return whole.has_value();
    }
};

void deleteOwnModes(const Rules& rules)
{
    QList<int> modeIds;
    for (const auto& rule : rules)
        for (const int id : ownModesOf(rule))
            if (!modeIds.contains(id))
                modeIds += id;
    if (!modeIds.isEmpty())
        userSDK().del_mode_list(userToken(), modeIds, {});
}

}  // namespace

void findRules(Match match, Found<Rules> done, Reply reply)
{
    const auto pick = [=](std::optional<Rules> rules, const Answer& answer) {
        if (rules)
            rules->removeIf([&](const Rule_With_Mode& rule) { return !match(rule.desc); });
        done(rules, answer);
    };
    userSDK().rule_list(userToken(), taking<Rules>(reply, pick));
}

void dropDeadRules(const Rules& rules, Found<Rules> done)
{
    const auto joint = std::make_shared<Joint<Rules>>(Joint<Rules>{rules, {.ok = true}});
    const auto answered = platform::gather(int(rules.size()), [=] { done(joint->whole, joint->answer); });
    for (const auto& listed : rules) {
        if (!listed.modes.isEmpty()) {
            answered();
            continue;
        }
        const auto take = [=, id = listed.rule_id](const auto& rule, const Answer& answer) {
            if (joint->takes(rule, answer) && rule->modes.isEmpty())
                joint->whole->removeIf([=](const Rule_With_Mode& one) { return one.rule_id == id; });
            answered();
        };
        userSDK().rule_query(userToken(), listed.rule_id, taking<cloud::Rule_Content>(Reply::Fresh, take));
    }
}

QList<int> StoredLinkage::hiddenModeIds() const
{
    QList<int> ids;
    for (const auto& mode : rule.modes)
        if (modes.value(mode.mode_id).desc == hiddenModeDesc)
            ids += mode.mode_id;
    return ids;
}

Devices StoredLinkage::actions() const
{
    Devices all;
    for (const int id : hiddenModeIds())
        all += SLLinkagePublic::modeContentAction2device(modes[id].actions);
    return all;
}

bool StoredLinkage::hasAlert() const
{
    return std::ranges::any_of(hiddenModeIds(), [this](int id) { return !modes[id].alerts.isEmpty(); });
}

std::optional<CronTime> StoredLinkage::time() const
{
    std::optional<CronTime> last;
    for (const auto& condition : conditions())
        if (const auto time = timeOf(*condition))
            last = time;
    return last;
}

void readLinkage(int ruleId, Found<StoredLinkage> done, Reply reply)
{
    const auto readModes = [=](const std::optional<cloud::Rule_Content>& rule, const Answer& answer) {
        if (!rule)
            return done(std::nullopt, answer);
        const auto joint = std::make_shared<Joint<StoredLinkage>>(
            Joint<StoredLinkage>{StoredLinkage{.ruleId = ruleId, .rule = *rule}, answer});
        const auto answered =
            platform::gather(int(rule->modes.size()), [=] { done(joint->whole, joint->answer); });
        for (const auto& named : rule->modes) {
            const auto take = [=, id = named.mode_id](const auto& mode, const Answer& its) {
                if (joint->takes(mode, its))
                    joint->whole->modes[id] = *mode;
                answered();
            };
            userSDK().query_mode(userToken(), named.mode_id, taking<cloud::Mode_Content>(reply, take));
        }
    };
    userSDK().rule_query(userToken(), ruleId, taking<cloud::Rule_Content>(reply, readModes));
}

void findLinkages(Match match, Found<QList<StoredLinkage>> done, Reply reply, std::function<void()> listed)
{
    using Linkages = QList<StoredLinkage>;
    const auto readEach = [=](const std::optional<Rules>& rules, const Answer& answer) {
        if (listed)
            listed();
        if (!rules)
            return done(std::nullopt, answer);
        const auto joint =
            std::make_shared<Joint<Linkages>>(Joint<Linkages>{Linkages(rules->size()), answer});
        const auto answered =
            platform::gather(int(rules->size()), [=] { done(joint->whole, joint->answer); });
        for (qsizetype place = 0; place < rules->size(); ++place) {
            const auto take = [=, enabled = rules->at(place).property.enable](const auto& read,
                                                                              const Answer& its) {
                if (joint->takes(read, its))
                    ((*joint->whole)[place] = *read).enabled = enabled;
                answered();
            };
            readLinkage(rules->at(place).rule_id, take, reply);
        }
    };
    findRules(std::move(match), readEach, reply);
}

bool isSpent(const cloud::Rule_Content& rule)
{
    return std::ranges::any_of(conditionDevices(rule.condition), [](const auto& condition) {
        const auto time = timeOf(*condition);
        return time && time->runsOnce() && time->hasPassed();
    });
}

Answer timeHasPassed()
{
    return Answer::failure(QStringLiteral("预约时间已过，请重新选择"));
}

QList<int> ownModesOf(const Rule_With_Mode& rule)
{
    QList<int> ids;
    for (const auto& mode : rule.modes)
        if (isHiddenRule(rule.desc) || mode.desc == hiddenModeDesc)
            ids += mode.mode_id;
    return ids;
}

void deleteRules(const Rules& rules, Finished done)
{
    if (!done)
        done = [](bool, const Answer&) {};
    if (rules.isEmpty())
        return platform::post([done] { done(false, {}); });
    QList<int> ruleIds;
    for (const auto& rule : rules)
        ruleIds += rule.rule_id;
    userSDK().del_rule_list(userToken(), ruleIds, [=](const Answer& answer) {
        if (answer.isConfirmed()) {
            deleteOwnModes(rules);
            return done(true, answer);
        }
        // The reply may have been lost, or another phone was quicker.
        findRules(anyRule(), [=](const std::optional<Rules>& left, const Answer&) {
            auto gone = rules;
            gone.removeIf([&](const Rule_With_Mode& rule) {
                return !left || std::ranges::count(*left, rule.rule_id, &Rule_With_Mode::rule_id) > 0;
            });
            deleteOwnModes(gone);
            done(gone.size() == rules.size(), answer);
        });
    });
}

void deleteRuleWithId(int ruleId, Finished done)
{
    findRules(anyRule(), [=](std::optional<Rules> rules, const Answer& answer) {
        if (rules)
            rules->removeIf([=](const Rule_With_Mode& rule) { return rule.rule_id != ruleId; });
        if (rules && !rules->isEmpty())
            deleteRules(*rules, done);
        else if (done)
            done(rules.has_value(), answer);
    });
}

}  // namespace linkage
