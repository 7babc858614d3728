#pragma once

#include <QList>
#include <QString>

// What the application knows of a kind of device by the type code of its end point: names, pages, icons, and
// in which lists it appears.
namespace model {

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
bool isSceneActionCapableEpType(int epType);  // with the general editor for that
bool isLinkageConditionEpType(int epType);    // may start a linkage
bool isTapTargetEpType(int epType);           // may follow a tap sensor
bool isShakerEpType(int epType);

// The page of an infrared remote: 1 set-top box, 2 television, 3 air conditioner.
QString irPageClassNameForKind(int kind);

}  // namespace model
