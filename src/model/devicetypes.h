#pragma once

#include <QList>
#include <QString>

// What the application knows of a kind of device by the type code of its end point: names, pages, icons, and
// in which lists it appears.
namespace model {

// The codes that are needed outside the table of types, too.
inline constexpr int airCleanerType = 10000002;
inline constexpr int wallSwitchType = 10030000;
inline constexpr int scenePanelType = 10030001;
inline constexpr int curtainTypeA = 10040000;
inline constexpr int curtainTypeB = 10060000;
inline constexpr int curtainTypeC = 10060001;
inline constexpr int curtainMotorType = 10060002;
inline constexpr int cameraType = 10090000;
inline constexpr int liveCameraType = 10090003;
inline constexpr int foreignCameraType = 10090004;  // of another service
inline constexpr int motionSensorType = 10180000;
inline constexpr int tapSensorType = 10180002;
inline constexpr int sweepRobotType = 100000008;
inline constexpr int wifiSocketType = 100700003;

QList<int> epTypes();  // all that are known

QString deviceNameForEpType(int epType);
// The page that controls it; nothing when it has none.
QString devicePageClassNameForEpType(int epType);
// The same for the home page (mode 0) and for the editors of scenes and linkages (mode 1).
QString devicePageClassNameForEpTypeMode(int epType, int mode);

QString deviceIconNameForEpType(int epType, bool online);      // in the home page's grid
QString deviceListIconNameForEpType(int epType, bool online);  // in rows of lists
QString hubPictureName(int ability);                           // of a hub, by what it can do

bool isSceneCapableEpType(int epType);        // may act in scenes and linkages
bool isSceneActionCapableEpType(int epType);  // its scene actions are made in the general editor
bool isLinkageConditionEpType(int epType);    // may start a linkage
bool isTapTargetEpType(int epType);           // may follow a tap sensor
bool isShakerEpType(int epType);
bool isPushSettingEpType(int epType);  // belongs among the push settings; no page lists them yet

// The page of an infrared remote: 1 set-top box, 2 television, 3 air conditioner.
QString irPageClassNameForKind(int kind);

}  // namespace model
