#pragma once

#include "camera/storage/tables.h"

#include <QImage>

#include <map>
#include <optional>
#include <vector>

namespace camera {

// The pictures, or the recordings, of all cameras by day, in the order in which they were added. It reads its
// table when it is made; after that only its own operations change it. Paths are names of files in the
// camera's folder. Ids and days are compared exactly, paths in any letter case.
class PathManagement {
public:
    struct Day {
        QString day;
        QStringList paths;
    };
    struct Summary {
        int sum = 0;
        QImage img;
    };

    // False for a path that the day has already, or when its row wasn't written; then it is listed anyway.
    bool InsertPath(const QString& did, const QString& day, const QString& path);
    bool InitInsertPath(const QString& did, const QString& day, const QString& path);  // in memory only
    void PathSelectResult(const QString& did, const QString& day, const QString& path)
    {
        InitInsertPath(did, day, path);
    }
    bool reSelectAll();                        // also opens the database when it couldn't be opened before
    bool isLoaded() const { return loaded_; }  // false: the table couldn't be read

    // Nothing for a camera or day that isn't listed.
    std::optional<std::vector<Day>> GetTotalDataArray(const QString& did) const;
    std::optional<QStringList> GetTotalPathArray(const QString& did, const QString& day) const;
    std::optional<QStringList> GetTotalPicDataListArray(const QString& did) const;
    int GetTotalNumByID(const QString& did) const;
    int GetTotalNumByIDAndDate(const QString& did, const QString& day) const;
    QString GetFirstPathByID(const QString& did) const;
    QString GetFirstPathByIDAndDate(const QString& did, const QString& day) const;

    void UpdateImageByID(const QString& did, const QImage& image);
    Summary GetSumAndFirstPicByID(const QString& did) const;

    // The first two also delete from the disk: one file, or the camera's whole folder, whatever it holds.
    bool RemovePath(const QString& did, const QString& day, const QString& path);
    bool RemovePathByID(const QString& did);
    static bool DeleteFileByName(const QString& did, const QString& fileName);
    static bool DeleteFileByID(const QString& did);

protected:
    PathManagement(PathDBUtils table, const QString& tableName);

private:
    struct Camera {
        std::vector<Day> days;
        QImage image;
    };
    QStringList* pathsOf(const QString& did, const QString& day);

    PathDBUtils table_;
    QString tableName_;
    std::map<QString, Camera> cameras_;
    bool loaded_ = false;
};

class RecPathManagement : public PathManagement {
public:
    RecPathManagement() : PathManagement(RecPathDBUtils(), recordingTableName) {}
};

class PicPathManagement : public PathManagement {
public:
    using Text = const QString&;

    PicPathManagement() : PathManagement(PicPathDBUtils(), pictureTableName) {}

    bool InsertPicPath(Text did, Text day, Text path) { return InsertPath(did, day, path); }
    bool InitInsertPicPath(Text did, Text day, Text path) { return InitInsertPath(did, day, path); }
    auto GetTotalPicDataArray(Text did) const { return GetTotalDataArray(did); }
    bool RemovePicPath(Text did, Text day, Text path) { return RemovePath(did, day, path); }
    bool RemovePicPathByID(Text did);
    void updateImgByDID(const QImage& image, Text did) { UpdateImageByID(did, image); }
    Summary GetPicCountAndFirstPicByID(Text did) const { return GetSumAndFirstPicByID(did); }
};

}  // namespace camera
