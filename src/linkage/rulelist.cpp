#include "linkage/rulelist.h"

#include "cloud/user/account.h"
#include "linkage/upkeep.h"

namespace linkage {

using cloud::Answer;
using cloud::Rule_With_Mode;
using cloud::userSDK;
using cloud::userToken;

namespace {

void write(const Rule_With_Mode& rule, bool enable, const Finished& finished)
{
    userSDK().rule_property_modify(userToken(),
                                   {{.rule_id = rule.rule_id, .desc = rule.desc, .property = {enable}}},
                                   [=](const Answer& answer) { finished(answer.isConfirmed(), answer); });
}

// If the rule's only time passes while the request is on its way, it is switched off again.
void switchOn(const Rule_With_Mode& rule, const std::function<bool()>& hasPassed, const Finished& finished)
{
    write(rule, true, [=](bool ok, const Answer& answer) {
        if (!ok || !hasPassed())
            return finished(ok, answer);
        write(rule, false, [=](bool isOff, const Answer&) {
            if (!isOff)
                switchOffSpentRule(rule.rule_id);
            finished(false, timeHasPassed());
        });
    });
}

}  // namespace

const Rule_With_Mode* RuleList::ruleWithId(int ruleId) const
{
    const auto found = std::ranges::find(rules_, ruleId, &Rule_With_Mode::rule_id);
    return found != rules_.end() ? &*found : nullptr;
}

void RuleList::load(Ended done)
{
    read(std::move(done), false, {});
}

void RuleList::loadQuietly(std::function<bool()> mayDraw, Ended done)
{
    read(std::move(done), true, mayDraw);
}

void RuleList::read(Ended done, bool isQuiet, const std::function<bool()>& mayDraw)
{
    if (done)
        waiting_ += std::move(done);
    isQuiet_ = isQuiet && (isQuiet_ || !isLoading_);  // one that replaces a loud load is loud, too
    isLoading_ = true;
    const auto loaded = [=, this](const std::optional<Rules>& rules, const Answer& answer) {
        isLoading_ = false;
        const bool isTaken = !mayDraw || mayDraw();
        const auto waiting = std::exchange(waiting_, {});
        if (isTaken && take(rules, answer))
            tell();
        const bool ok = rules && !answer.isStored;
        for (const auto& ended : waiting)
            ended(ok && isTaken);
        if (!ok && !isQuiet_)
            say(freshOnly(answer));
    };
    loader_(platform::guard(this, loads_.next(), loaded));
}

bool RuleList::take(const std::optional<Rules>& rules, const Answer& answer)
{
    const auto state = !rules ? Failed : answer.isStored ? Stored : Loaded;
    bool isNews = std::exchange(state_, state) != state;
    // What was read while the page is open is newer than any stored reply.
    if (rules && (state == Loaded || !hasRead_)) {
        isNews |= rules_ != *rules;
        rules_ = *rules;
    }
    hasRead_ |= rules.has_value();
    return isNews;
}

void RuleList::toggle(int ruleId, Ended done)
{
    const auto* listed = ruleWithId(ruleId);
    const bool enable = listed && !listed->property.enable;
    // The list doesn't tell when the user's own linkages run, so the rule itself is read first.
    const auto ask = [=](const Rule_With_Mode& rule, const Finished& finished) {
        if (!enable)
            return write(rule, false, finished);
        if (isHiddenRule(rule.desc))
            return switchOn(rule, [desc = rule.desc] { return isSpentTimer(desc); }, finished);
        userSDK().rule_query(userToken(), rule.rule_id, [=](const auto& read, const Answer& answer) {
            if (!read || answer.isStored)
                finished(false, freshOnly(answer));
            else if (isSpent(*read))
                finished(false, timeHasPassed());
            else
                switchOn(rule, [read = *read] { return isSpent(read); }, finished);
        });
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
            if (!ok && readAgain)
                readAgain();
            else if (isLoading_ || (!ok && !answer.isRefused()))
                loadQuietly();  // a list that is on its way may be older than the change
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
