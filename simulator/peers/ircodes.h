#pragma once

#include <QByteArray>
#include <QString>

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

}  // namespace simulator
