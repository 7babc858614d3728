#pragma once

#include "linkage/rules.h"
#include "platform/guard.h"

#include <QSet>

namespace linkage {

// Rules that a page lists, switches and deletes. Rows are known by their rule ids, and change only on the
// cloud's word. It tells the user of failures itself; no completion is called once it is gone.
class RuleList : public platform::Owner {
public:
    using Loader = std::function<void(cloud::Found<Rules> done)>;
    using Ended = std::function<void(bool ok)>;
    // How the last load has ended. The rows of an earlier one stay.
    enum State { Unloaded, Failed, Stored, Loaded };

    explicit RuleList(Loader loader) : loader_(std::move(loader)) {}

    const Rules& rules() const { return rules_; }
    const cloud::Rule_With_Mode* ruleWithId(int ruleId) const;
    State state() const { return state_; }
    bool isLoading() const { return isLoading_ && !isQuiet_; }
    bool isEmpty() const { return rules_.isEmpty() && state_ == Loaded; }  // known to have no rows
    bool isOld() const { return state_ == Failed || state_ == Stored; }    // it couldn't be read anew
    bool isBusy(int ruleId) const { return busy_.contains(ruleId); }       // being switched or deleted
    bool isBusy() const { return !busy_.isEmpty(); }

    void load(Ended done = {});
    // The same without a word of a failure. What has come is only taken if it may be drawn then.
    void loadQuietly(std::function<bool()> mayDraw = {}, Ended done = {});
    // These two fail at once for a rule that is busy or isn't listed.
    void toggle(int ruleId, Ended done = {});
    void remove(int ruleId, Ended done = {});

    std::function<void()> changed;
    // Called after a failed write, since the rule may be gone. If this isn't set, the list is read again when
    // the answer leaves open what was done.
    std::function<void()> readAgain;

private:
    void read(Ended done, bool isQuiet, const std::function<bool()>& mayDraw);
    bool take(const std::optional<Rules>& rules, const cloud::Answer& answer);  // whether it is news
    void change(int ruleId, Ended done, const std::function<void(cloud::Rule_With_Mode, Finished)>& ask,
                std::function<void(qsizetype row)> apply);
    void tell() const;

    Loader loader_;
    Rules rules_;
    QSet<int> busy_;
    QList<Ended> waiting_;  // for the running load
    State state_ = Unloaded;
    bool isLoading_ = false, isQuiet_ = false;
    bool hasRead_ = false;
    platform::Newest loads_;
};

}  // namespace linkage
