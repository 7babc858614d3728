#include "camera/storage/pathmanagement.h"

#include "camera/storage/folder.h"
#include "platform/files.h"
#include "platform/log.h"

namespace camera {

PathManagement::PathManagement(PathDBUtils table, const QString& tableName)
    : table_(std::move(table)), tableName_(tableName)
{
    reSelectAll();
}

bool PathManagement::reSelectAll()
{
    cameras_.clear();
    loaded_ = (table_.isOpen() || table_.Open(databaseName, tableName_)) &&
              table_.SelectAll([this](const auto&... row) { PathSelectResult(row...); });
    return loaded_;
}

QStringList* PathManagement::pathsOf(const QString& did, const QString& day)
{
    if (const auto camera = cameras_.find(did); camera != cameras_.end()) {
        for (auto& group : camera->second.days) {
            if (group.day == day)
                return &group.paths;
        }
    }
    return nullptr;
}

bool PathManagement::InitInsertPath(const QString& did, const QString& day, const QString& path)
{
    if (cameraFile(did, path).isEmpty())
        return false;
    auto* paths = pathsOf(did, day);
    if (!paths)
        cameras_[did].days.push_back({day, {path}});
    else if (!paths->contains(path, Qt::CaseInsensitive))
        paths->append(path);
    else
        return false;
    return true;
}

bool PathManagement::InsertPath(const QString& did, const QString& day, const QString& path)
{
    return InitInsertPath(did, day, path) && table_.InsertPath(did, day, path);
}

std::optional<std::vector<PathManagement::Day>> PathManagement::GetTotalDataArray(const QString& did) const
{
    const auto camera = cameras_.find(did);
    return camera == cameras_.end() ? std::nullopt : std::optional(camera->second.days);
}

std::optional<QStringList> PathManagement::GetTotalPathArray(const QString& did, const QString& day) const
{
    for (const auto& group : GetTotalDataArray(did).value_or(std::vector<Day>())) {
        if (group.day == day)
            return group.paths;
    }
    return {};
}

std::optional<QStringList> PathManagement::GetTotalPicDataListArray(const QString& did) const
{
    const auto days = GetTotalDataArray(did);
    if (!days)
        return {};
    QStringList all;
    for (const auto& group : *days)
        all += group.paths;
    return all;
}

int PathManagement::GetTotalNumByID(const QString& did) const
{
    return int(GetTotalPicDataListArray(did).value_or(QStringList()).size());
}

int PathManagement::GetTotalNumByIDAndDate(const QString& did, const QString& day) const
{
    return int(GetTotalPathArray(did, day).value_or(QStringList()).size());
}

QString PathManagement::GetFirstPathByID(const QString& did) const
{
    return GetTotalPicDataListArray(did).value_or(QStringList()).value(0);
}

QString PathManagement::GetFirstPathByIDAndDate(const QString& did, const QString& day) const
{
    return GetTotalPathArray(did, day).value_or(QStringList()).value(0);
}

void PathManagement::UpdateImageByID(const QString& did, const QImage& image)
{
    if (const auto camera = cameras_.find(did); camera != cameras_.end())
        camera->second.image = image;
}

PathManagement::Summary PathManagement::GetSumAndFirstPicByID(const QString& did) const
{
    const auto camera = cameras_.find(did);
    return camera == cameras_.end() ? Summary() : Summary{GetTotalNumByID(did), camera->second.image};
}

bool PathManagement::RemovePath(const QString& did, const QString& day, const QString& path)
{
    auto* paths = pathsOf(did, day);
    for (qsizetype at = 0; paths && at < paths->size(); ++at) {
        if (paths->at(at).compare(path, Qt::CaseInsensitive) == 0)
            return DeleteFileByName(did, paths->at(at)) && table_.RemovePath(did, paths->takeAt(at));
    }
    return false;
}

bool PathManagement::RemovePathByID(const QString& did)
{
    if (!DeleteFileByID(did))
        return false;
    const bool wasListed = cameras_.erase(did) > 0;
    return table_.RemovePathByID(did) && wasListed;
}

bool PathManagement::DeleteFileByName(const QString& did, const QString& fileName)
{
    const auto path = cameraFile(did, fileName);
    return !path.isEmpty() && platform::removePath(path);
}

bool PathManagement::DeleteFileByID(const QString& did)
{
    LOG("DeleteFileByID did: " + did);
    const auto folder = cameraFolder(did);
    if (!folder.isEmpty() && platform::removePath(folder))
        return true;
    LOG("DeleteFileByID return NO");
    return false;
}

bool PicPathManagement::RemovePicPathByID(Text did)
{
    LOG("RemovePicPathByID did: " + did);
    return RemovePathByID(did);
}

}  // namespace camera
