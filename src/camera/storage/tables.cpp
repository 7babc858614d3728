#include "camera/storage/tables.h"

#include "platform/files.h"
#include "platform/preferences.h"

namespace camera {
namespace {

QString passwordKey(const QString& did)
{
    const QString key = "cameraPassword." + did;
    platform::preferences().declareSecrets({key});
    return key;
}

// Writes passwords (a null one is removed) and commits the rows that belong to them: both or neither.
bool commitWith(platform::Transaction& rows, std::map<QString, QString> passwords)
{
    auto& secrets = platform::preferences();
    const auto exchange = [&] {
        for (auto& [did, password] : passwords) {
            const auto key = passwordKey(did);
            const auto before = secrets.value(key).toString();
            secrets.set(key, std::exchange(password, before));
        }
    };
    exchange();
    if (secrets.synchronize() && rows.commit())
        return true;
    exchange();
    return false;
}

}  // namespace

QString Table::DatabaseFilePath(const QString& fileName)
{
    return platform::documentsFolder() + '/' + fileName;
}

bool Table::Open(const QString& fileName, const QString& tableName)
{
    databaseName_ = fileName;
    tableName_ = tableName;
    if (OpenDatabase(fileName) && CreateTable(tableName))
        return true;
    Close();
    return false;
}

bool Table::CreateTable(const QString& tableName)
{
    tableName_ = tableName;
    return run("CREATE TABLE IF NOT EXISTS %s(ID INTEGER PRIMARY KEY AUTOINCREMENT, " +
               columns_.join(" text, ") + " text)");
}

QByteArray Table::sql(QString statement) const
{
    return statement.replace("%s", platform::quotedName(tableName_)).toUtf8();
}

bool Table::run(QString statement, const QStringList& values)
{
    auto query = db_.query(sql(std::move(statement)));
    for (int i = 0; i < values.size(); ++i)
        query.bind(i + 1, values[i]);
    query.next();
    return !query.failed();
}

bool Table::insert(const QStringList& values)
{
    const auto marks = QStringList(columns_.size(), "?").join(',');
    return run("INSERT INTO %s(" + columns_.join(',') + ") VALUES(" + marks + ')', values);
}

bool Table::select(const std::function<void(const QStringList&)>& receiver)
{
    auto query = db_.query(sql("SELECT * from %s"));
    while (query.next()) {
        QStringList row;
        for (int column = 1; column <= columns_.size(); ++column)
            row += query.text(column);
        receiver(row);
    }
    return !query.failed();
}

bool CameraDBUtils::InsertCamera(const Row& camera)
{
    platform::Transaction rows(db());
    return insert({camera.name, camera.did, camera.user, {}}) && commitWith(rows, {{camera.did, camera.pwd}});
}

bool CameraDBUtils::UpdateCamera(const Row& camera, const QString& oldDid)
{
    platform::Transaction rows(db());
    if (!run("UPDATE %s SET name=? , did=? , user=? , pwd=? WHERE did=?",
             {camera.name, camera.did, camera.user, {}, oldDid}))
        return false;
    // If the id stays, both entries have the same key, and the map keeps the first.
    return db().changes() == 0 || commitWith(rows, {{camera.did, camera.pwd}, {oldDid, {}}});
}

bool CameraDBUtils::RemoveCamera(const QString& did)
{
    platform::Transaction rows(db());
    return run("DELETE FROM %s WHERE did=?", {did}) && commitWith(rows, {{did, {}}});
}

bool CameraDBUtils::SelectAll(const DBSelectResultProtocol& selectDelegate)
{
    return select([&](const QStringList& row) {
        selectDelegate({row[0], row[1], row[2], platform::preferences().text(passwordKey(row[1]))});
    });
}

bool PathDBUtils::InsertPath(const QString& did, const QString& day, const QString& path)
{
    return insert({did, day, path}) && db().sync();
}

bool PathDBUtils::RemovePath(const QString& path)
{
    return run("DELETE FROM %s WHERE " + columns().last() + "=?", {path});
}

bool PathDBUtils::RemovePath(const QString& did, const QString& path)
{
    return run("DELETE FROM %s WHERE did=? AND " + columns().last() + "=?", {did, path});
}

bool PathDBUtils::RemovePathByID(const QString& did)
{
    return run("DELETE FROM %s WHERE did=?", {did});
}

bool PathDBUtils::SelectAll(const PathSelectResultProtocol& selectDelegate)
{
    return select([&](const QStringList& row) { selectDelegate(row[0], row[1], row[2]); });
}

void WsdkDb::initDatabase()
{
    if (QFile::exists(dataFilePath()))
        db_orlimo.openOrBeginAnew(dataFilePath());
}

bool WsdkDb::removeWithCameraId(const QString& id)
{
    bool removed = true;
    for (const QByteArray table : {pictureTableName, recordingTableName})
        removed &= db_orlimo.exec("delete from " + table + " where did = ? collate nocase", id);
    return removed;
}

}  // namespace camera
