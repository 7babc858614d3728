#pragma once

#include "home/givenname.h"
#include "linkage/writer.h"

// What a number of taps does is kept in the cloud, as a hidden linkage on the sensor's tap data point.
namespace devices::tap {

using Device = std::shared_ptr<home::KRDeviceInfo>;
using home::Devices;
using home::givenName;
using linkage::Groups;

inline constexpr int tapPoint = 1, batteryPoint = 2;

// One linkage that switches devices. Two and three taps mean "on" and "off" in turn, and have one for each.
struct TapLinkage {
    int taps;
    int linkageStatus;  // 1, or 0 for the "off" half
    int value;          // that the sensor reports

    QString command() const;
    QString desc(const home::EPDevice& sensor) const;
};
inline constexpr TapLinkage tapLinkages[] = {{2, 1, 21}, {2, 0, 22}, {3, 1, 31},
                                             {3, 0, 32}, {4, 1, 4},  {6, 1, 6}};
const TapLinkage& tapLinkage(int taps, int linkageStatus = 1);

using Linkages = QList<linkage::StoredLinkage>;

cloud::Mode_Content_Alert tapAlert(const home::EPDevice& sensor, int taps);
Groups actionsOf(const linkage::StoredLinkage& stored);
const linkage::StoredLinkage* firstOf(const Linkages& linkages, const QString& desc);

// The field of a data point that switches it, with its two values.
struct SwitchCommand {
    QString key;
    QJsonValue on, off;

    Device applied(const home::KRDeviceInfo& point, bool switchesOn) const;  // a copy with that command
};
bool switchesOn(const home::KRDeviceInfo& action);

struct OnAndOff {
    Groups epOpenArray{}, epCloseArray{};
};

Groups switched(Groups actions, bool on);  // the same actions, all switching on or all off
bool isLevel(const OnAndOff& pair);        // both switch the same data points
// The "off" half for these actions, with what is stored for the same data points.
Groups offHalfFor(const Groups& on, const Groups& stored);

namespace PKTapPublic {

using linkage::PKTapPublic::modeContentAction2device;
using linkage::SLLinkagePublic::dpInfo;
using linkage::SLLinkagePublic::groupDp;

struct Options {
    int ruleId = 0;  // the rule that is pointed at the new actions; 0 makes one
    bool isShowAlert = false;
    QList<cloud::Mode_Content_Alert> alerts{};  // in the place of a new one
    bool isTipError = true;
    const platform::Owner* editor = nullptr;  // see linkage::Draft
};
void createLinkageWithEpArray(const Groups& actions, const home::KRDeviceInfo& conditionDevice,
                              const TapLinkage& which, const Options& options, linkage::Written done = {});
// All that the taps switch, fresh and whole.
void readTapLinkages(const home::EPDevice& sensor, cloud::Found<Linkages> done);
// Reads the linkages, and then stores what a number of taps switches: in the present rule, or in a new one. A
// linkage that had actions keeps its push, or stays without one. Any other gets a push if one of the sensor's
// others has one; where no other has actions, if wantsAlert(). Without actions there is no push.
void storeTapLinkage(const home::KRDeviceInfo& sensor, const TapLinkage& which, const Groups& actions,
                     const platform::Owner* editor, linkage::Written done);
// The same for several, and answers for each. They are read together: while one is stored, what another read
// asks for may be deleted.
struct Change {
    TapLinkage which;
    Groups actions;
    const platform::Owner* editor;
};
void storeTapLinkages(const home::KRDeviceInfo& sensor, const QList<Change>& changes, linkage::Written done);
// Deletes the sensor's tap linkages, and what the phone remembers of any sensor's default actions.
void deletePellikData(const home::EPDevice& sensor);

QString phoneNum();
bool wantsAlert(const home::EPDevice& sensor);  // whether the user has switched its pushes on
QJsonValue boolJsonFor(const QString& text);
void errorTip(const cloud::Answer& failed);

// What a tap can switch. Each answers once; nothing means failed.
void appIdList(cloud::Found<QStringList> done);
// In the order of the hubs. One that fails adds nothing, and its answer is handed on.
void epList(cloud::Found<Devices> done);
void parseDpNum(const home::KRDeviceInfo& endPoint, cloud::Found<Devices> done);
// Nothing also for a data point without a field that switches it.
void parseCmd(const home::KRDeviceInfo& point, cloud::Found<SwitchCommand> done);
// The data points that can be switched, in the order of their ids: all of them, or nothing. Their "desc",
// such as "客厅开关(开关", still lacks a number and ")".
void parseSwitchDp(const home::KRDeviceInfo& endPoint, cloud::Found<Devices> done);
// One group each; none for an end point that has nothing to switch.
void factoryEpDevice(const home::KRDeviceInfo& endPoint, cloud::Found<OnAndOff> done);

bool isExistEp(const QString& epId, const Devices& devices);
// Stored actions of end points that aren't offered any more join the list: the first of each, or all.
void parseEpUnion(Devices& endPoints, const Groups& stored);
void parseDpUnion(Devices& points, const Groups& stored);

}  // namespace PKTapPublic

}  // namespace devices::tap
