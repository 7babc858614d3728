#include "linkage/writer.h"

#include "cloud/user/account.h"
#include "linkage/records.h"
#include "linkage/upkeep.h"
#include "model/devicetypes.h"
#include "platform/flow.h"
#include "platform/reset.h"

namespace linkage {

using cloud::Answer;
using cloud::Rule_Content_Mode;
using cloud::Rule_With_Mode;
using cloud::userSDK;
using cloud::userToken;
using platform::Answered;
using platform::answered;
using platform::Flow;

namespace {

bool names(const QList<Rule_Content_Mode>& modes, int modeId)
{
    return std::ranges::count(modes, modeId, &Rule_Content_Mode::mode_id) > 0;
}

const Rule_With_Mode* ruleRunning(int modeId, const Rules& rules)
{
    const auto found =
        std::ranges::find_if(rules, [=](const auto& rule) { return names(rule.modes, modeId); });
    return found != rules.end() ? &*found : nullptr;
}

void deleteModes(const QList<int>& modeIds)
{
    if (!modeIds.isEmpty())
        userSDK().del_mode_list(userToken(), modeIds, {});
}

// What tells a new rule from others. The user may well give two the same name and conditions.
QJsonArray identityOf(const Draft& draft)
{
    return {platform::toJson(draft.rule),
            isHiddenRule(draft.rule.desc) ? QJsonObject() : platform::toJson(draft.mode)};
}

// A new rule of which nobody knows whether it was stored. If so, it runs this mode.
struct Doubt {
    int modeId;
    QString user;
    QJsonArray identity;
    std::weak_ptr<const void> editor;
};

// Whether a rule that is off is to be on once a save from this page ends well.
struct Wish {
    int ruleId;
    bool on;
    std::weak_ptr<const void> editor;
};

// What earlier saves have left for later ones.
template <class Thing>
QList<Thing>& left()
{
    static platform::Remembered<QList<Thing>> all;
    return *all;
}
constexpr auto doubts = left<Doubt>;
constexpr auto wishes = left<Wish>;

void dropDoubt(int modeId)
{
    doubts().removeIf([=](const Doubt& doubt) { return doubt.modeId == modeId; });
}

// One writing, from the look at what is stored to the end.
class Writing : public std::enable_shared_from_this<Writing> {
public:
    explicit Writing(Draft draft) : draft_(std::move(draft))
    {
        draft_.mode.desc = hiddenModeDesc;
        identity_ = identityOf(draft_);
        if (draft_.editor)
            editor_ = draft_.editor->life();
    }

    Flow<Saved> run()
    {
        const auto doubt = earlierDoubt();
        if (draft_.ruleId != 0 || doubt) {
            const auto [rules, answer] = co_await allRules();
            if (!rules)
                co_return failed(answer);
            if (doubt)
                settle(*doubt, *rules);
            const auto replaced = std::ranges::find(*rules, draft_.ruleId, &Rule_With_Mode::rule_id);
            if (replaced != rules->end())
                replace(*replaced, *rules);
            else if (draft_.ruleId != 0)
                co_return failed(Answer::failure(QStringLiteral("记录不存在")));
        } else if (hasPassed()) {
            co_await answered([](platform::Task done) { platform::post(done); });
        }
        if (!hasPassed())
            co_return co_await write();
        if (draft_.ruleId == 0)
            co_return failed(timeHasPassed());
        co_return co_await (isNew_ ? refuseTime() : failWithoutSpent(timeHasPassed()));
    }

private:
    Flow<Saved> write()
    {
        const bool isNewMode = draft_.modeId == 0;
        const auto written = co_await writeMode();
        if (isNewMode)
            draft_.modeId = int(platform::integerOf(written.json["mode_id"]));
        if (!written.isConfirmed() || draft_.modeId == 0)
            co_return failed(written);

        auto answer = co_await writeRule();
        // The reply was lost: a rule that runs the new mode can only be ours. Where no server has answered,
        // or only that it is busy, the request may yet be carried out, and its mode has to stay.
        bool mayBeStored = false;
        if (isNewMode && !answer.isConfirmed() && !answer.isRefused()) {
            const auto [rules, its] = co_await allRules();
            mayBeStored = !rules || answer.isUnanswered() || answer.isBusy;
            if (const auto* rule = rules ? ruleRunning(draft_.modeId, *rules) : nullptr)
                answer = {.ok = true, .json = QJsonObject{{"rule_id", rule->rule_id}}};
        }
        if (answer.isConfirmed())
            co_return co_await finish(answer);

        if (isNewMode && !mayBeStored)
            deleteModes({draft_.modeId});
        else if (isNewMode && draft_.ruleId == 0)
            remember();
        if (hasPassed() && !isNew_ && !answer.isRefused())
            co_return co_await failWithoutSpent(answer);
        co_return failed(answer);
    }

    Flow<Saved> finish(Answer written)
    {
        if (draft_.ruleId == 0)
            draft_.ruleId = int(platform::integerOf(written.json["rule_id"]));
        dropDoubt(draft_.modeId);
        formerModes_.removeIf([this](int id) { return names(draft_.rule.modes, id); });
        deleteModes(formerModes_);
        if (isWanted_ && !isOn_ && !hasPassed()) {
            const auto answer = co_await setOn(true);
            isOn_ = answer.isConfirmed();
            if (!isOn_ && isNew_)  // only this page's next save is to find it
                doubts().append({draft_.modeId, model::Login::atWork().user, {}, editor_});
            if (!isOn_)
                co_return failed(answer);
        }
        if (hasPassed())
            co_return co_await refuseTime();
        dropWish();
        co_return Saved{true, draft_.ruleId, draft_.modeId, written};
    }

    Flow<Saved> refuseTime()
    {
        if (isNew_) {
            dropDoubt(draft_.modeId);
            const auto [ok, answer] = co_await answered([this](Finished done) {
                deleteRules({{.rule_id = draft_.ruleId, .modes = {{draft_.modeId, hiddenModeDesc}}}}, done);
            });
            if (ok)
                co_return failed(timeHasPassed());
            remember();
        }
        co_return co_await switchOff(timeHasPassed());
    }

    // An earlier save, or this one, may have stored a time that has passed, though its answer was lost.
    Flow<Saved> failWithoutSpent(Answer failure)
    {
        const auto [rule, answer] = co_await answered([this](cloud::Found<cloud::Rule_Content> done) {
            userSDK().rule_query(userToken(), draft_.ruleId, done);
        });
        const bool isKnown = rule && !answer.isStored;
        if (isKnown && isSpent(*rule))
            co_return co_await switchOff(failure);
        if (!isKnown && isOn_) {
            keepWish();
            switchOffSpentRule(draft_.ruleId);
        }
        co_return failed(failure);
    }

    Flow<Saved> switchOff(Answer failure)
    {
        if (isOn_) {
            keepWish();
            const auto answer = co_await setOn(false);
            if (!answer.isConfirmed())
                switchOffSpentRule(draft_.ruleId);
        }
        co_return failed(failure);
    }

    Saved failed(const Answer& answer) const { return {false, draft_.ruleId, draft_.modeId, answer}; }

    // The requests

    static Answered<cloud::Found<Rules>> allRules()
    {
        return answered([](cloud::Found<Rules> done) { findRules(anyRule(), done); });
    }

    Answered<cloud::Done> writeMode()
    {
        return answered([this](cloud::Done done) {
            if (draft_.modeId == 0)
                buildMode(draft_.mode, done);
            else
                updateMode(hiddenModeDesc, draft_.modeId, draft_.mode, done);
        });
    }

    Answered<cloud::Done> writeRule()
    {
        // A rule names its hidden mode by the id alone, even if the cloud has told the mode's description.
        auto& modes = draft_.rule.modes;
        const auto former = std::ranges::find(modes, formerMode_, &Rule_Content_Mode::mode_id);
        if (former != modes.end())
            *former = {.mode_id = draft_.modeId};  // among scenes, the order may matter
        else
            modes.prepend({.mode_id = draft_.modeId});
        return answered([this](cloud::Done done) {
            if (draft_.ruleId == 0)
                buildRule(draft_.source, draft_.rule, done);
            else
                updateRule(draft_.ruleId, draft_.rule, done);
        });
    }

    Answered<cloud::Done> setOn(bool on)
    {
        return answered([=, this](cloud::Done done) {
            userSDK().rule_property_modify(userToken(), {{draft_.ruleId, draft_.rule.desc, {on}}}, done);
        });
    }

    // What is known

    bool isEditorOf(const auto& earlier) const
    {
        return !editor_.expired() && editor_.lock() == earlier.editor.lock();
    }

    bool hasPassed() const { return draft_.isTimeNew && isSpent(draft_.rule); }

    std::optional<Doubt> earlierDoubt() const
    {
        const auto user = model::Login::atWork().user;
        for (const auto& doubt : doubts())
            if (draft_.ruleId == 0 && doubt.user == user &&
                (doubt.identity == identity_ || isEditorOf(doubt)))
                return doubt;
        return std::nullopt;
    }

    // What the earlier try has stored is rewritten, unless it has become something else since.
    void settle(const Doubt& doubt, const Rules& rules)
    {
        const auto* stored = ruleRunning(doubt.modeId, rules);
        if (stored && (isEditorOf(doubt) || stored->desc == draft_.rule.desc)) {
            draft_.ruleId = stored->rule_id;
            draft_.modeId = doubt.modeId;
            return;
        }
        dropDoubt(doubt.modeId);
        if (!stored)
            deleteModes({doubt.modeId});
    }

    void replace(const Rule_With_Mode& replaced, const Rules& rules)
    {
        formerModes_ = ownModesOf(replaced);
        for (const auto& other : rules)
            if (other.rule_id != draft_.ruleId)
                formerModes_.removeIf([&](int id) { return names(other.modes, id); });
        isOn_ = replaced.property.enable;
        isWanted_ = isWanted(replaced);
        if (!isOn_)
            keepWish();
        // The rule takes over a new mode in one step. If the cloud took a rewritten one and then refused the
        // rule, the new tasks would run under the old conditions.
        if (!isNew_)
            formerMode_ = std::exchange(draft_.modeId, 0);
    }

    // One that had its only run gets a new time, and so is wanted again.
    bool isWanted(const Rule_With_Mode& stored) const
    {
        for (const auto& wish : wishes())
            if (isMine(wish))
                return wish.on;
        return isOn_ || isSpentTimer(stored.desc);
    }
    bool isMine(const Wish& wish) const { return wish.ruleId == draft_.ruleId && isEditorOf(wish); }
    void dropWish()
    {
        wishes().removeIf([this](const Wish& wish) { return wish.editor.expired() || isMine(wish); });
    }
    void keepWish()
    {
        dropWish();
        wishes().append({draft_.ruleId, isWanted_, editor_});
    }

    // A later save settles it.
    void remember() { doubts().append({draft_.modeId, model::Login::atWork().user, identity_, editor_}); }

    Draft draft_;
    QJsonArray identity_;
    std::weak_ptr<const void> editor_;
    int formerMode_ = 0;      // the one that the draft names
    QList<int> formerModes_;  // all that the cloud names
    const bool isNew_ = draft_.ruleId == 0;
    bool isOn_ = true, isWanted_ = true;  // whether the rule is on, and is to be on
};

}  // namespace

Draft draftOf(const StoredLinkage& stored)
{
    Draft draft{.mode = stored.modes.value(stored.modeId()),
                .rule = stored.rule,
                .ruleId = stored.ruleId,
                .modeId = stored.modeId()};
    for (const int id : stored.hiddenModeIds()) {
        if (id == draft.modeId)
            continue;
        draft.mode.actions += stored.modes[id].actions;
        draft.mode.alerts += stored.modes[id].alerts;
        draft.rule.modes.removeIf([id](const Rule_Content_Mode& mode) { return mode.mode_id == id; });
    }
    return draft;
}

void save(Draft draft, Written done)
{
    const bool tellsFailure = draft.isTipError;
    std::make_shared<Writing>(std::move(draft))->run().then([=](const Saved& saved) {
        if (done)
            done(saved);
        if (!saved.ok && tellsFailure)
            say(saved.answer);
    });
}

void SLLinkagePublic::createLinkageWithActionArray(const Devices& actions, const Devices& conditions,
                                                   const LinkageOptions& options, Written done)
{
    Draft draft{.rule = {.desc = options.desc, .trigger_mode = "LT"},
                .ruleId = options.ruleId,
                .editor = options.editor,
                .isTipError = options.isTipError};
    for (const auto& device : actions)
        draft.mode.actions += actionOf(*device);
    for (const auto& device : conditions)
        draft.rule.condition += conditionOf(*device, IdCase::Upper);
    draft.isTimeNew = !isSpent(draft.rule);  // the pages have looked, but it may pass on the way
    if (options.isShowAlert) {
        const auto first = actions.value(0);
        const auto* camera = first && first->epType.toInt() == model::liveCameraType ? first.get() : nullptr;
        draft.mode.alerts.append({.message = options.message,
                                  .type = 2,
                                  .extras = options.extraInfo.value_or(epInfosExtras(camera))});
    }
    save(std::move(draft), std::move(done));
}

}  // namespace linkage
