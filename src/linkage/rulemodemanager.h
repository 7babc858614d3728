#pragma once

#include "linkage/writer.h"

// The hidden rules that push a notice when a data point reaches a value.
namespace linkage {

inline const QString phoneFinder = QStringLiteral(R"({"flag":"pellik_five_tap"})");  // in the push that rings
inline const QString phoneFinderSound = QStringLiteral("ios7铃声-煎茶.caf");

struct NoticeRule {
    int dpId = 0;
    QJsonObject cmd{};   // the value: {"alarm": true}
    QString message{};   // "%1" stands for the device's name
    QString nameless{};  // takes the place of "%1" for a device without a name
    QString method = "=";
    QString triggle_mode = "ET";  // when it comes true; "LT": with every report
    int type = 2;                 // of the alert
    QString push_sound = "default";
    bool namesDevice = false;  // a tap on the push leads to the device
    bool findsPhone = false;   // for a push that makes the phone ring: marked by phoneFinder
    QString ruleDesc{};        // if empty, the usual one of the data point

    QString descFor(const QString& epId) const
    {
        return ruleDesc.isEmpty() ? noticeDesc(epId, dpId) : ruleDesc;
    }
};

// A rule's trigger mode and an alert's sound, as the application sets them. The cloud may leave them out of
// its answers.
QString triggerModeFor(const Devices& conditions);  // of the user's own rules
QString triggerModeOf(const cloud::Rule_Content& rule);
QString soundOf(const cloud::Mode_Content_Alert& alert);

namespace RuleModeManager {

// What a search has found. If all matching rules are switched on, they are in force; those without a mode are
// left out, and there may be none. If one is switched off, all are stale. If neither is set, the search has
// failed. Rules from an earlier reply (see the answer) aren't checked for modes, and may only be shown.
struct HiddenRules {
    std::optional<Rules> inForce{};
    std::optional<Rules> stale{};
    cloud::Answer answer{};

    bool failed() const { return !inForce && !stale; }
};
using Checked = std::function<void(const HiddenRules& found)>;

// With deleteMode, stale rules are deleted; the completion doesn't wait for that.
void anonymityRulesWithEpId(const QString& epId, Checked done, bool deleteMode = true);  // its notices
void anonymityRulesWithDPArray(const QList<int>& dpIds, const QString& epId, Checked done,
                               bool deleteMode = true);
// These two take whatever begins with the filter, which names the end point itself.
void anonymityRulesWithEpId(const QString& epId, const QString& filterDesc, Checked done,
                            bool deleteMode = true);
void rulesWithEpId(const QString& epId, const QString& filterDesc, cloud::Found<Rules> done);

void createAnonymityRule(const home::EPDevice& device, const NoticeRule& notice, Written done);
void createAnonymityAlertModeLinkage(const home::EPDevice& device, int dpId, const QString& message, int type,
                                     const QJsonObject& cmd, Written done);
void createPlaySoundRule(const home::EPDevice& device, NoticeRule notice, Written done);
// A notice for each of the data points whose field the application's lists name. Answers once, with the first
// failure if there was one.
void creatPushLinkage(const home::KRDeviceInfo& device, const QList<int>& dpIds, bool switchStaus,
                      Finished done = {});

using linkage::deleteRules;
inline void deleteRule(const cloud::Rule_With_Mode& rule, Finished done)
{
    deleteRules({rule}, std::move(done));
}

}  // namespace RuleModeManager

}  // namespace linkage
