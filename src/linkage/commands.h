#pragma once

#include "cloud/user/usersdk.h"
#include "home/device.h"
#include "model/schema.h"

// Conditions and actions as editors hold them, each a device with a command for one data point: to and from
// the cloud's records, grouped by end point, and in words.
namespace linkage {

using home::Devices;

// The end point as the data cache has it, or none.
std::shared_ptr<home::KRDeviceInfo> cachedDevice(const QString& epId);

cloud::Mode_Content_Action actionOf(const home::KRDeviceInfo& device);
enum class IdCase { AsHeld, Upper };
// Compares with "=" and watches data point 1 unless the device says otherwise.
cloud::Rule_Content_Condition conditionOf(const home::KRDeviceInfo& device, IdCase idCase = IdCase::AsHeld);
// With type and name of the end points that the data cache knows.
Devices conditionDevices(const QList<cloud::Rule_Content_Condition>& conditions);

// The devices of one end point. Lists of groups keep the order in which end points were first met.
struct Group {
    QString epId;
    Devices devices;
};
using Groups = QList<Group>;
Devices devicesOf(const Groups& groups);
qsizetype placeIn(const Groups& groups, const QString& epId);  // -1 when that end point has no group

// Name, comparison and value: "温度>30", "门磁打开".
QString commandText(const home::KRDeviceInfo& device, const std::optional<model::KRSchema>& schema);

namespace SLLinkagePublic {

// Both leave out what has no data point.
Devices modeContentAction2device(const QList<cloud::Mode_Content_Action>& actions);
QList<cloud::Mode_Content_Action> device2modeContentAction(const Devices& devices);

void groupSingleEp(const Devices& ofOneEndPoint, Groups& groups);  // in the place of that end point's group
void groupDp(const Devices& devices, Groups& groups);              // each joins its end point's group

// A description that is known already is handed over at once.
void dpInfo(const home::KRDeviceInfo& device, cloud::Found<model::KRSchema> done);
// Puts the devices' commands into one text, each followed by a blank. The cloud describes them one by one, so
// the text so far is told each time. The devices get type and state from the data cache.
void formatConditionInfo(const Devices& devices, std::function<void(const QString& text)> told);

}  // namespace SLLinkagePublic

namespace PKTapPublic {
// Tap actions and timers know no delay.
Devices modeContentAction2device(const QList<cloud::Mode_Content_Action>& actions);
}  // namespace PKTapPublic

}  // namespace linkage
