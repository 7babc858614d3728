#pragma once

#include "linkage/crontime.h"

// Modes and rules that are made on the user's behalf stand in the user's own lists. Only their descriptions
// mark them, and tie them to an end point:
//
//     a notice         anonymity_linkage:END POINT:DATA POINT
//     a tap action     anonymity_linkage:END POINT:DATA POINT:TAPS:STATE
//     a timer          anonymity_linkage:END POINT:TAG#TIME
//     a named timer    anonymity_linkage:END POINT:TAG:NAME#TIME
namespace linkage {

// The description of every mode that belongs to a single rule, whether the rule is hidden or the user's own.
inline const QString hiddenModeDesc = QStringLiteral("anonymity_mode");

// What a timer does.
namespace tags {
inline const QString push = QStringLiteral("time");
inline const QString on = QStringLiteral("powertrue");
inline const QString off = QStringLiteral("powerfalse");
inline const QString automatic = QStringLiteral("modeauto");
inline const QString sleep = QStringLiteral("modesleep");
}  // namespace tags

struct Description {
    enum Kind { Notice, Tap, Timer };

    Kind kind = Notice;
    QString epId{};
    int dpId = 0;             // of a notice or tap action
    int taps = 0, state = 0;  // of a tap action; 1 is its "on" half, 0 its "off" half
    QString tag{};            // of a timer, as are the following
    std::optional<QString> name{};
    std::optional<CronTime> time{};

    // Nothing for the user's own texts. Of a timer, name and time are left out where they can't be told.
    static std::optional<Description> parse(const QString& text);
    // Empty when the name holds a "#", after which the time would be looked for.
    QString text() const;
};

QString noticeDesc(const QString& epId, int dpId);
QString tapDesc(const QString& epId, int dpId, int taps, int state);
bool isHiddenRule(const QString& desc);
bool isSpentTimer(const QString& desc);  // its only run is over

// Picks rules by their descriptions. Ids are the same in any letter case.
using Match = std::function<bool(const QString& desc)>;
Match anyRule();
Match beginningWith(const QString& prefix);  // in whole fields: "…:1" isn't the beginning of "…:10"
Match describedAs(const QStringList& descs);
Match noticesOf(const QString& epId, const QList<int>& dpIds = {});  // without data points: of all
Match tapsOf(const QString& epId, int dpId, int taps = 0);           // without a count: of all
Match timersOf(const QString& epId, const QStringList& tags);

// What an alert tells the phone beside its text: the device whose page opens when it is tapped.
struct EpInfo {
    QString appId, epId, epType;
    friend bool operator==(const EpInfo&, const EpInfo&) = default;
};
QJsonObject epInfosExtras(const home::EPDevice* device);  // {"epinfos": "hub/end point/type"}, or with ""
QJsonObject timeInfoExtras(const home::EPDevice& device);
QList<EpInfo> parseEpInfos(const QString& text);  // the whole ones among entries joined by commas
EpInfo parseTimeInfo(const QString& text);

}  // namespace linkage
