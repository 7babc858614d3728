#include "camera/storage/folder.h"

#include "camera/storage/tables.h"
#include "platform/files.h"

namespace camera {

QString cameraFolder(const QString& did)
{
    const bool isPlain = !did.contains('/') && !did.startsWith(databaseName, Qt::CaseInsensitive);
    return isPlain ? platform::insideDocuments(did) : QString();
}

QString cameraFile(const QString& did, const QString& name)
{
    return name.contains('/') ? QString() : platform::insideFolder(cameraFolder(did), name);
}

}  // namespace camera
