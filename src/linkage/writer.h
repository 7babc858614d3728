#pragma once

#include "linkage/rules.h"

// Writes a linkage: its hidden mode, then the rule that runs it. No failure doubles a rule or leaves one
// without its mode.
namespace linkage {

// Who has made a new rule.
namespace sources {
inline const QString onBehalf = QStringLiteral("1");
inline const QString user = QStringLiteral("2");
}  // namespace sources

struct Draft {
    cloud::Mode_Content mode{};  // gets the description of hidden modes
    cloud::Rule_Content rule{};  // the mode is added to those that the rule names
    QString source{};
    // The rule that is replaced; own modes that it no longer names are deleted afterwards. 0 makes a new one.
    int ruleId = 0;
    int modeId = 0;  // the one among the rule's modes that this one replaces
    // The page that edits this rule. If the reply to a save is lost, the page's next save replaces what may
    // have been stored, whatever has been changed meanwhile. Without a page that works only for exactly the
    // same rule.
    const platform::Owner* editor = nullptr;
    bool isTipError = false;  // the user is told why it failed
    // The user has just chosen when it runs. A single run that has passed when the answer comes is a failure,
    // since it would come in a year: nothing new stays, and what was changed is switched off until this page
    // saves it with another time.
    bool isTimeNew = false;
};

// As it is stored, to be changed and saved: one hidden mode with all its actions, and the user's scenes.
Draft draftOf(const StoredLinkage& stored);

struct Saved {
    bool ok = false;
    int ruleId = 0;
    int modeId = 0;
    cloud::Answer answer{};  // the last one
};
using Written = std::function<void(const Saved& saved)>;

void save(Draft draft, Written done = {});

struct LinkageOptions {
    QString desc{};  // of the rule
    int ruleId = 0;  // these two as in a draft
    const platform::Owner* editor = nullptr;
    bool isShowAlert = false;
    QString message{};
    std::optional<QJsonObject> extraInfo{};  // else the alert names the first action's camera
    bool isTipError = true;
};

namespace SLLinkagePublic {
// A rule that runs the actions each time its conditions are met.
void createLinkageWithActionArray(const Devices& actions, const Devices& conditions,
                                  const LinkageOptions& options, Written done = {});
}  // namespace SLLinkagePublic

}  // namespace linkage
