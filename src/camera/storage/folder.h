#pragma once

#include <QString>

// Where a camera's pictures and recordings lie: in the folder of its id, in the documents. Ids and file names
// come from outside, so only plain names give a path; all others give nothing.
namespace camera {

QString cameraFolder(const QString& did);
QString cameraFile(const QString& did, const QString& name);

}  // namespace camera
