#pragma once

#include <QByteArray>
#include <QJsonObject>
#include <QStringList>

#include <optional>
#include <utility>
#include <vector>

namespace simulator {

// A zip archive of these files, in their order.
QByteArray zipped(const std::vector<std::pair<QString, QByteArray>>& files);

// The codes of one remote control, as an archive with a folder of that name; nothing for a name that can't be
// a folder's. Ids that end with 3 are air conditioners, those with 7 have a table of numbers, the others a
// file for each key.
std::optional<QByteArray> controlPackage(const QString& id);
// Two codes to try for each of these remote controls.
QByteArray scanPackage(const QStringList& ids);

// The ids of all code sets in the application's library, as their packages are named.
const QStringList& libraryCodeSets();
// The "code" set and the "key" that a transmitter's signal stands for, and for an air conditioner its
// "power", "mode", "temp" and "fan". Nothing for a signal that no package of the library makes.
std::optional<QJsonObject> meaningOf(const QByteArray& signal);

}  // namespace simulator
