#include "linkage/rulelist.h"

#include "linkage/account.h"

namespace linkage {

using cloud::Answer;
using cloud::Rule_With_Mode;

const Rule_With_Mode* RuleList::ruleWithId(int ruleId) const
{
    const auto found = std::ranges::find(rules_, ruleId, &Rule_With_Mode::rule_id);
    return found != rules_.end() ? &*found : nullptr;
}

void RuleList::load(Ended done)
{
    if (done)
        waiting_ += std::move(done);
    isLoading_ = true;
    loader_(
        [this, life = life(), number = ++loads_](const std::optional<Rules>& rules, const Answer& answer) {
            if (life.expired() || number != loads_)
                return;
            isLoading_ = false;
            // What was read while the page is open is newer than any stored reply.
            if (rules && (!answer.isStored || !hasRead_))
                rules_ = *rules;
            hasRead_ |= rules.has_value();
            state_ = !rules ? Failed : answer.isStored ? Stored : Loaded;
            const bool ok = state_ == Loaded;
            const auto waiting = std::exchange(waiting_, {});
            tell();
            for (const auto& ended : waiting)
                ended(ok);
            if (!ok)
                say(freshOnly(answer));
        });
}

void RuleList::toggle(int ruleId, Ended done)
{
    const auto* listed = ruleWithId(ruleId);
    const bool enable = listed && !listed->property.enable;
    const auto ask = [enable](Rule_With_Mode rule, const Finished& finished) {
        rule.property.enable = enable;
        userSDK().rule_property_modify(
            userToken(), {{.rule_id = rule.rule_id, .desc = rule.desc, .property = rule.property}},
            [=](const Answer& answer) { finished(isConfirmed(answer), answer); });
    };
    change(ruleId, std::move(done), ask, [=, this](qsizetype row) { rules_[row].property.enable = enable; });
}

void RuleList::remove(int ruleId, Ended done)
{
    const auto ask = [this](const Rule_With_Mode& rule, const Finished& finished) {
        if (state_ == Loaded)
            deleteRules({rule}, finished);
        else
            deleteRuleWithId(rule.rule_id, finished);
    };
    change(ruleId, std::move(done), ask, [this](qsizetype row) { rules_.removeAt(row); });
}

void RuleList::change(int ruleId, Ended done, const std::function<void(Rule_With_Mode, Finished)>& ask,
                      std::function<void(qsizetype row)> apply)
{
    if (!done)
        done = [](bool) {};
    const auto* rule = ruleWithId(ruleId);
    if (!rule || isBusy(ruleId))
        return platform::post(this, [done] { done(false); });
    busy_ += ruleId;
    ask(*rule, [=, this, life = life()](bool ok, const Answer& answer) {
        if (!life.expired()) {
            busy_ -= ruleId;
            if (const auto* listed = ruleWithId(ruleId); listed && ok)
                apply(listed - rules_.constData());
            if (isLoading_ || (!ok && !isRefused(answer)))
                load();  // the answer on its way may be from before; one that was lost tells nothing
            tell();
            done(ok);
        }
        if (!ok)
            say(answer);
    });
    tell();
}

void RuleList::tell() const
{
    if (changed)
        changed();
}

}  // namespace linkage
