#include "model/stmodel.h"

#include "platform/files.h"
#include "platform/log.h"
#include "platform/typename.h"

#include <QDir>
#include <QSet>

namespace model {
namespace {

struct Store {
    platform::Database database;
    QSet<QString> tables;  // known to have all columns of their records
};

Store& store()
{
    static Store store;
    return store;
}

// A missing text is bound as NULL, which matches no row.
void bindText(platform::Query& query, int position, const QString& text)
{
    if (text.isNull())
        query.bind(position, nullptr);
    else
        query.bind(position, text);
}

}  // namespace

QString STDBUtil::dataFilePath()
{
    const QString folder = platform::documentsFolder() + '/' + platform::databaseFolder;
    QDir().mkpath(folder);
    return folder + "/App.sqlite";
}

platform::Database& STDBUtil::getDatabase()
{
    auto& database = store().database;
    if (database.isOpen() && database.isDamaged())
        closeDB();
    if (!database.isOpen() && !database.openOrBeginAnew(dataFilePath()))
        LOG("=====fail t0  open the db !======= " + database.error());
    return database;
}

void STDBUtil::closeDB()
{
    store() = {};
}

RecordTable::RecordTable(const std::type_info& record, const platform::FieldList& fields)
    : fields_(fields),
      name_(platform::shortName(record).toLower() + "table"),
      columns_(platform::columnNames(fields))
{
    // The key is the first value of both statements, the fields follow.
    const QByteArray table = name_.toUtf8();
    const QByteArray marks = QByteArray("?, ").repeated(int(fields.size())).chopped(2);
    insert_ = "insert into " + table + "(id_, " + columns_ + ") select ?1, " + marks +
              " where not exists (select 1 from " + table + " where id_ = ?1)";
    update_ = "update " + table + " set (" + columns_ + ") = (" + QByteArray(marks).replace(0, 1, "?2") +
              ") where id_ = ?1";
}

// Once for each opening of the file, adds the columns that the table lacks, or makes it if told to.
bool RecordTable::open(Missing missing) const
{
    auto& database = STDBUtil::getDatabase();
    if (store().tables.contains(name_))
        return true;
    if (!database.isOpen() || (missing == Missing::Leave && database.columns(name_).empty()))
        return false;
    if (!createTableForModel()) {
        LOG("=====fail t0 create table !======= " + name_ + ": " + database.error());
        return false;
    }
    store().tables.insert(name_);
    return true;
}

// Makes the table, or adds the columns that an older one lacks.
bool RecordTable::createTableForModel() const
{
    auto& database = store().database;
    if (!database.columns(name_).empty())
        LOG("数据库表" + name_ + "已存在!");
    return platform::prepareTable(database, name_, fields_, "id_ text") &&
           database.exec(QString("create index if not exists %1_id on %1(id_)").arg(name_).toUtf8());
}

bool RecordTable::write(const QByteArray& sql, const QString& id, const void* record) const
{
    auto query = store().database.query(sql);
    bindText(query, 1, id);
    platform::bindFields(fields_, record, query, 2);
    query.next();
    return !query.failed();
}

bool RecordTable::insert(const QString& id, const void* record) const
{
    if (!open(Missing::Make))
        return false;
    if (write(insert_, id, record))
        return true;
    // The table may have gone with a transaction that was rolled back.
    return store().database.columns(name_).empty() && store().tables.remove(name_) && insert(id, record);
}

bool RecordTable::update(const QString& id, const void* record) const
{
    return open(Missing::Leave) && write(update_, id, record);
}

// Columns are named with their table: alone, a misspelt one would be taken for a text.
platform::Query RecordTable::query(const QString& start, const Conditions& conditions,
                                   const char* orderBy) const
{
    QString sql = start + " from " + name_;
    for (const auto& condition : conditions)
        sql += (&condition == &conditions.front() ? " where " : " and ") + name_ + '.' + condition.column +
               " = ?";
    if (orderBy)
        sql += " order by " + name_ + '.' + orderBy + " desc";
    auto query = store().database.query(sql.toUtf8());
    int position = 0;
    for (const auto& condition : conditions)
        bindText(query, ++position, condition.value);
    return query;
}

bool RecordTable::remove(const Conditions& conditions) const
{
    if (!open(Missing::Leave))
        return false;
    auto removing = query("delete", conditions);
    removing.next();
    return !removing.failed();
}

bool RecordTable::select(const Conditions& conditions, const char* orderBy,
                         const std::function<void*()>& next) const
{
    if (!open(Missing::Leave))
        return false;
    auto rows = query("select " + columns_, conditions, orderBy);
    while (rows.next())
        platform::readFields(fields_, next(), rows, 0);
    return !rows.failed();
}

std::optional<QJsonArray> RecordTable::column(const char* column, const Conditions& conditions,
                                              const char* orderBy) const
{
    if (!open(Missing::Leave))
        return std::nullopt;
    QJsonArray values;
    auto rows = query("select " + name_ + '.' + column, conditions, orderBy);
    while (rows.next()) {
        const QString text = rows.text(0);
        const auto value = platform::parseJson(text);
        values += value.isUndefined() ? QJsonValue(text) : value;
    }
    return rows.failed() ? std::nullopt : std::optional(values);
}

std::vector<platform::Database::Column> RecordTable::columns() const
{
    auto columns = STDBUtil::getDatabase().columns(name_);
    for (auto& column : columns)
        column.type = column.type.toLower();  // SQLite reports the types it knows in capitals
    return columns;
}

bool RecordTable::has(const QString& id) const
{
    return open(Missing::Leave) && query("select 1", {{"id_", id}}).next();
}

}  // namespace model
