#pragma once

#include "linkage/commands.h"
#include "linkage/descriptions.h"

// Finds, reads and deletes the user's rules. Nothing of them is kept on the phone, and nothing is shown here.
// A completion is called once, in a later turn of the main loop. Without a value the request has failed; an
// empty list is a good answer.
namespace linkage {

using Rules = QList<cloud::Rule_With_Mode>;
using Finished = std::function<void(bool ok, const cloud::Answer& answer)>;

// While the network fails, an earlier reply may stand in for what is only shown; the answer then tells so.
enum class Reply { Fresh, AlsoStored };

// In the cloud's order.
void findRules(Match match, cloud::Found<Rules> done, Reply reply = Reply::Fresh);

// Leaves out rules that run no mode, and so do nothing. The cloud's list may leave the modes out, so a rule
// without any is read itself. When the list names modes for all of them, `done` is called at once.
void dropDeadRules(const Rules& rules, cloud::Found<Rules> done);

// A rule with all that it runs.
struct StoredLinkage {
    int ruleId = 0;
    bool enabled = true;  // known only of those that were found in the list
    cloud::Rule_Content rule{};
    QMap<int, cloud::Mode_Content> modes{};  // by id; the user's scenes among them

    QList<int> hiddenModeIds() const;  // in the rule's order
    int modeId() const { return hiddenModeIds().value(0); }
    Devices conditions() const { return conditionDevices(rule.condition); }
    Devices actions() const;  // of its hidden modes, like the alert
    bool hasAlert() const;
    std::optional<CronTime> time() const;  // of its last time condition
};

// Whole or not at all.
void readLinkage(int ruleId, cloud::Found<StoredLinkage> done, Reply reply = Reply::Fresh);
// Tells when the list has come; the rules themselves are read after that.
void findLinkages(Match match, cloud::Found<QList<StoredLinkage>> done, Reply reply = Reply::Fresh,
                  std::function<void()> listed = {});

// Its only run is over: switched on, it would wait for the same day of the next year.
bool isSpent(const cloud::Rule_Content& rule);
cloud::Answer timeHasPassed();  // the refusal

// The modes that are deleted with the rule. The user's own linkage may also run scenes, which stay.
QList<int> ownModesOf(const cloud::Rule_With_Mode& rule);

// Deletes the rules and, once they are gone, their own modes, for which it doesn't wait. A rule that is gone
// already counts as deleted; an empty list fails.
void deleteRules(const Rules& rules, Finished done = {});
// The same for one whose modes have to be looked up.
void deleteRuleWithId(int ruleId, Finished done);

}  // namespace linkage
