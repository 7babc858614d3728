#include "ir/library/remotestore.h"

#include "platform/files.h"
#include "platform/log.h"

#include <QDir>

namespace ir {
namespace {

const QByteArray selectRemotes = "select name, type, brand, model, protocol, epid, id from elec_table";

std::optional<QList<ElecDeivce>> remotesOf(platform::Query rows)
{
    QList<ElecDeivce> remotes;
    while (rows.next()) {
        remotes += {rows.text(0), rows.text(1), rows.text(2),        rows.text(3),
                    rows.text(4), rows.text(5), int(rows.integer(6))};
    }
    return rows.failed() ? std::nullopt : std::optional(remotes);
}

}  // namespace

QString IRDeviceConfig::dataFilePath()
{
    QDir(platform::documentsFolder()).mkdir(platform::databaseFolder);
    return platform::documentsFolder() + '/' + platform::databaseFolder + "/irconfig.db";
}

platform::Database IRDeviceConfig::db()
{
    platform::Database store;
    if (!store.openOrBeginAnew(dataFilePath())) {
        LOG("the remotes can't be opened: " + store.error());
    } else if (store.columns("elec_table").empty()) {
        const bool made = store.exec(
            "CREATE TABLE IF NOT EXISTS elec_table(id INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL, "
            "name VARCHAR DEFAULT '', type VARCHAR NOT NULL DEFAULT '', brand VARCHAR NOT NULL DEFAULT '', "
            "model VARCHAR DEFAULT '',protocol VARCHAR NOT NULL DEFAULT '',"
            "epid VARCHAR NOT NULL DEFAULT '');");
        LOG(QStringLiteral("create table %1").arg(made));
    }
    return store;
}

bool ElecDeivce::insert()
{
    auto store = IRDeviceConfig::db();
    if (!store.exec("insert or replace into elec_table (name,type,brand,model,protocol,epid) "
                    "values (?, ?, ?, ?, ?,?)",
                    name, type, brand, model, protocol, epid))
        return false;
    auto row = store.query("select last_insert_rowid()");
    uniqueId = row.next() ? int(row.integer(0)) : 0;
    return uniqueId != 0;
}

bool ElecDeivce::remove() const
{
    return IRDeviceConfig::db().exec("delete from elec_table where id = ?", uniqueId);
}

std::optional<QList<ElecDeivce>> ElecDeivce::select()
{
    return remotesOf(IRDeviceConfig::db().query(selectRemotes));
}

std::optional<QList<ElecDeivce>> ElecDeivce::selectWithEpid(const QString& epid)
{
    return remotesOf(IRDeviceConfig::db().query(selectRemotes + " where epid = ?", epid));
}

void IRAirCondition::setElecId(const QString& id)
{
    LOG("setElecId:" + id);
    elecId = id;
}

}  // namespace ir
