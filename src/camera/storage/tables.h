#pragma once

#include "platform/database.h"

#include <QStringList>

#include <functional>

// The camera database: one table of cameras, one of their pictures, one of their recordings. Every operation
// answers whether its statement ran to its end, whether or not it matched a row.
namespace camera {

inline constexpr auto databaseName = "OBJ_P2P_CAMERA_DB";
inline constexpr auto cameraTableName = "OBJ_P2P_CAMERA_TBL";
inline constexpr auto pictureTableName = "OBJ_P2P_PICPATH_TABLE";
inline constexpr auto recordingTableName = "OBJ_P2P_RECPATH_TABLE";

// A table of texts on a connection of its own.
class Table {
public:
    bool Open(const QString& fileName, const QString& tableName);
    bool OpenDatabase(const QString& fileName) { return db_.openOrBeginAnew(DatabaseFilePath(fileName)); }
    bool CreateTable(const QString& tableName);  // it is this object's table from then on
    void Close() { db_.close(); }
    bool isOpen() const { return db_.isOpen(); }
    static QString DatabaseFilePath(const QString& fileName);
    const QString& DatabaseName() const { return databaseName_; }
    const QString& TableName() const { return tableName_; }

protected:
    explicit Table(QStringList columns) : columns_(std::move(columns)) {}

    const QStringList& columns() const { return columns_; }
    platform::Database& db() { return db_; }
    // "%s" stands for the table.
    bool run(QString statement, const QStringList& values = {});
    bool insert(const QStringList& values);
    bool select(const std::function<void(const QStringList& row)>& receiver);

private:
    QByteArray sql(QString statement) const;

    platform::Database db_;
    QStringList columns_;
    QString databaseName_, tableName_;
};

// The passwords lie among the secrets, by their camera's id; their column stays empty.
class CameraDBUtils : public Table {
public:
    struct Row {
        QString name, did, user, pwd;
    };

    using DBSelectResultProtocol = std::function<void(const Row&)>;

    CameraDBUtils() : Table({"name", "did", "user", "pwd"}) {}
    bool InsertCamera(const Row& camera);
    bool UpdateCamera(const Row& camera, const QString& oldDid);
    bool RemoveCamera(const QString& did);
    bool SelectAll(const DBSelectResultProtocol& selectDelegate);
};

class PathDBUtils : public Table {
public:
    using PathSelectResultProtocol =
        std::function<void(const QString& did, const QString& day, const QString& path)>;

    explicit PathDBUtils(const QString& pathColumn) : Table({"did", "pictime", pathColumn}) {}
    bool InsertPath(const QString& did, const QString& day, const QString& path);
    bool RemovePath(const QString& path);  // of any camera
    bool RemovePath(const QString& did, const QString& path);
    bool RemovePathByID(const QString& did);
    bool SelectAll(const PathSelectResultProtocol& selectDelegate);
};

struct PicPathDBUtils : PathDBUtils {
    PicPathDBUtils() : PathDBUtils("picpath") {}
};
struct RecPathDBUtils : PathDBUtils {
    RecPathDBUtils() : PathDBUtils("path") {}
};

// Forgets all pictures and recordings of a camera; their files stay. It doesn't make a missing database, and
// fails without one.
class WsdkDb {
public:
    WsdkDb() { initDatabase(); }
    static QString dataFilePath() { return Table::DatabaseFilePath(databaseName); }
    bool removeWithCameraId(const QString& id);  // in any letter case

private:
    void initDatabase();

    platform::Database db_orlimo;
};

}  // namespace camera
