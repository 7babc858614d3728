#include "linkage/writer.h"

#include "cloud/user/account.h"
#include "linkage/records.h"
#include "linkage/upkeep.h"
#include "model/devicetypes.h"
#include "platform/reset.h"

namespace linkage {

using cloud::Answer;
using cloud::Rule_Content_Mode;
using cloud::Rule_With_Mode;
using cloud::userSDK;
using cloud::userToken;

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
    QString token;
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
    static QList<Thing> all = [] {
        platform::atReset([] { left<Thing>().clear(); });
        return QList<Thing>();
    }();
    return all;
}
constexpr auto doubts = left<Doubt>;
constexpr auto wishes = left<Wish>;

void dropDoubt(int modeId)
{
    doubts().removeIf([=](const Doubt& doubt) { return doubt.modeId == modeId; });
}

// One writing, from the look at what is stored to the completion. Its requests keep it alive.
class Writing : public std::enable_shared_from_this<Writing> {
public:
    Writing(Draft draft, Written done) : draft_(std::move(draft)), done_(std::move(done))
    {
        draft_.mode.desc = hiddenModeDesc;
        identity_ = identityOf(draft_);
        if (draft_.editor)
            editor_ = draft_.editor->life();
    }

    void start()
    {
        const auto doubt = earlierDoubt();
        if (draft_.ruleId == 0 && !doubt) {
            if (!hasPassed())
                return writeMode();
            return platform::post([self = shared_from_this()] { self->end(false, timeHasPassed()); });
        }
        findRules(anyRule(), [=, self = shared_from_this()](const auto& rules, const Answer& answer) {
            if (!rules)
                return self->end(false, answer);
            if (doubt)
                self->settle(*doubt, *rules);
            self->replaceAmong(*rules);
        });
    }

private:
    bool isEditorOf(const auto& earlier) const
    {
        return !editor_.expired() && editor_.lock() == earlier.editor.lock();
    }

    bool hasPassed() const { return draft_.isTimeNew && isSpent(draft_.rule); }

    std::optional<Doubt> earlierDoubt() const
    {
        doubts().removeIf([](const Doubt& doubt) { return doubt.token != userToken(); });
        for (const auto& doubt : doubts())
            if (draft_.ruleId == 0 && (doubt.identity == identity_ || isEditorOf(doubt)))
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

    void replaceAmong(const Rules& rules)
    {
        const auto replaced = std::ranges::find(rules, draft_.ruleId, &Rule_With_Mode::rule_id);
        if (replaced == rules.end() && draft_.ruleId != 0)
            return end(false, cloud::Answer::failure(QStringLiteral("记录不存在")));
        if (replaced == rules.end())
            return hasPassed() ? end(false, timeHasPassed()) : writeMode();
        formerModes_ = ownModesOf(*replaced);
        for (const auto& other : rules)
            if (other.rule_id != draft_.ruleId)
                formerModes_.removeIf([&](int id) { return names(other.modes, id); });
        isOn_ = replaced->property.enable;
        isWanted_ = isWanted(*replaced);
        if (!isOn_)
            keepWish();
        if (hasPassed())
            return isNew_ ? refuseTime() : endWithoutSpent(timeHasPassed());
        // The page's last save may have given it another mode, and deleted that.
        if (!replaced->modes.isEmpty() && !names(replaced->modes, draft_.modeId)) {
            draft_.rule.modes.removeIf([this](const auto& mode) { return mode.mode_id == draft_.modeId; });
            draft_.modeId = 0;
        }
        writeMode();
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

    void writeMode()
    {
        isNewMode_ = draft_.modeId == 0;
        const auto written = [this, self = shared_from_this()](const Answer& answer) {
            if (isNewMode_)
                draft_.modeId = int(platform::integerOf(answer.json["mode_id"]));
            if (answer.isConfirmed() && draft_.modeId != 0)
                writeRule();
            else
                end(false, answer);
        };
        if (isNewMode_)
            buildMode(draft_.mode, written);
        else
            updateMode(hiddenModeDesc, draft_.modeId, draft_.mode, written);
    }

    void writeRule()
    {
        // The rule names it by its id alone, also where the cloud has told its description.
        auto& modes = draft_.rule.modes;
        const auto its = std::ranges::find(modes, draft_.modeId, &Rule_Content_Mode::mode_id);
        if (its != modes.end())
            its->desc.clear();
        else
            modes.prepend({.mode_id = draft_.modeId});
        const auto written = [this, self = shared_from_this()](const Answer& answer) {
            if (answer.isConfirmed())
                succeed(draft_.ruleId ? draft_.ruleId : int(platform::integerOf(answer.json["rule_id"])),
                        answer);
            else if (isNewMode_ && !answer.isRefused())
                lookForRule(answer);
            else
                takeBack(answer);
        };
        if (draft_.ruleId == 0)
            buildRule(draft_.source, draft_.rule, written);
        else
            updateRule(draft_.ruleId, draft_.rule, written);
    }

    // The reply was lost: a rule that runs the new mode can only be ours. Where no server has answered at
    // all, the request may yet be carried out, and its mode has to stay.
    void lookForRule(const Answer& lost)
    {
        findRules(anyRule(), [=, this, self = shared_from_this()](const auto& rules, const Answer&) {
            if (const auto* rule = rules ? ruleRunning(draft_.modeId, *rules) : nullptr)
                return succeed(rule->rule_id, {.ok = true, .json = QJsonObject{{"rule_id", rule->rule_id}}});
            if (rules && !lost.isUnanswered())
                return takeBack(lost);
            if (draft_.ruleId == 0)
                remember();
            fail(lost);
        });
    }

    void succeed(int ruleId, const Answer& answer)
    {
        draft_.ruleId = ruleId;
        dropDoubt(draft_.modeId);
        formerModes_.removeIf([this](int id) { return names(draft_.rule.modes, id); });
        deleteModes(formerModes_);
        finish(answer);
    }

    void finish(const Answer& answer)
    {
        if (hasPassed())
            return refuseTime();
        if (isWanted_ && !isOn_)
            return switchOn(answer);
        dropWish();
        end(true, answer);
    }

    void refuseTime()
    {
        if (!isNew_)
            return switchOff(timeHasPassed());
        dropDoubt(draft_.modeId);
        deleteRules({{.rule_id = draft_.ruleId, .modes = {{draft_.modeId, hiddenModeDesc}}}},
                    [this, self = shared_from_this()](bool ok, const Answer&) {
                        if (ok)
                            return end(false, timeHasPassed());
                        remember();
                        switchOff(timeHasPassed());
                    });
    }

    void switchOff(const Answer& failure)
    {
        if (!isOn_)
            return end(false, failure);
        keepWish();
        setOn(false, [=, this](const Answer& answer) {
            if (!answer.isConfirmed())
                switchOffSpentRule(draft_.ruleId);
            end(false, failure);
        });
    }

    void switchOn(const Answer& written)
    {
        setOn(true, [=, this](const Answer& answer) {
            isOn_ = answer.isConfirmed();
            if (isOn_)
                return finish(written);
            if (isNew_)  // only this page's next save is to find it
                doubts().append({draft_.modeId, userToken(), {}, editor_});
            end(false, answer);
        });
    }

    void setOn(bool on, const cloud::Done& done)
    {
        userSDK().rule_property_modify(
            userToken(), {{draft_.ruleId, draft_.rule.desc, {on}}},
            [done, self = shared_from_this()](const Answer& answer) { done(answer); });
    }

    // An earlier save, or this one, may have stored a time that has passed, though its answer was lost.
    void endWithoutSpent(const Answer& failure)
    {
        userSDK().rule_query(userToken(), draft_.ruleId,
                             [=, this, self = shared_from_this()](const auto& rule, const Answer& answer) {
                                 const bool isKnown = rule && !answer.isStored;
                                 if (isKnown && isSpent(*rule))
                                     return switchOff(failure);
                                 if (!isKnown && isOn_) {
                                     keepWish();
                                     switchOffSpentRule(draft_.ruleId);
                                 }
                                 end(false, failure);
                             });
    }

    // A later save settles it.
    void remember() { doubts().append({draft_.modeId, userToken(), identity_, editor_}); }

    void takeBack(const Answer& answer)
    {
        if (isNewMode_)
            deleteModes({draft_.modeId});
        fail(answer);
    }

    void fail(const Answer& answer)
    {
        if (hasPassed() && !isNew_ && !answer.isRefused())
            endWithoutSpent(answer);
        else
            end(false, answer);
    }

    void end(bool ok, const Answer& answer)
    {
        if (done_)
            done_({ok, draft_.ruleId, draft_.modeId, answer});
        if (!ok && draft_.isTipError)
            say(answer);
    }

    Draft draft_;
    Written done_;
    QJsonArray identity_;
    std::weak_ptr<const void> editor_;
    QList<int> formerModes_;
    const bool isNew_ = draft_.ruleId == 0;
    bool isNewMode_ = false;
    bool isOn_ = true, isWanted_ = true;  // the rule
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
    std::make_shared<Writing>(std::move(draft), std::move(done))->start();
}

void SLLinkagePublic::createLinkageWithActionArray(const Devices& actions, const Devices& conditions,
                                                   const LinkageOptions& options, Written done)
{
    Draft draft{.rule = {.desc = options.desc, .trigger_mode = "LT"},
                .ruleId = options.ruleId,
                .modeId = options.modeId,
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
