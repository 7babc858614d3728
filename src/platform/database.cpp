#include "platform/database.h"

#include "platform/display.h"
#include "platform/files.h"
#include "platform/latelibrary.h"
#include "platform/mainloop.h"

#include <QFile>
#include <QHash>

#include <sqlite3.h>

#include <set>
#include <unordered_map>

namespace platform {
namespace {

struct TextHash {
    using is_transparent = void;
    size_t operator()(QByteArrayView text) const { return qHash(text); }
};

struct SameText {
    using is_transparent = void;
    bool operator()(QByteArrayView a, QByteArrayView b) const { return a == b; }
};

// The rows of a damaged file that can still be read. A query ends at the damage, so they are sought from both
// ends of each table. False when they can't be written.
bool takeOver(Database& database, const QString& damaged)
{
    bool isWhole = true;
    const auto goesOn = [&](bool isDone) {
        isWhole &= isDone;
        return isDone || database.isDamaged();
    };
    // Each row is written by itself, since damage ends a transaction. A log would grow by some pages a row.
    if (!database.exec("pragma journal_mode=memory; pragma synchronous=off") ||
        !goesOn(database.exec("attach ? as damaged", damaged)))
        return false;
    auto tables = database.query(
        "select name, sql from damaged.sqlite_master where type = 'table' and name not glob 'sqlite_*'");
    while (tables.next()) {
        const auto name = quotedName(tables.text(0)).toUtf8();
        if (!goesOn(database.exec(tables.text(1).toUtf8())))
            return false;
        std::set<qint64> rows;
        for (const QByteArray direction : {"asc", "desc"}) {
            auto found = database.query("select rowid from damaged." + name + " order by rowid " + direction);
            while (found.next())
                rows.insert(found.integer(0));
            isWhole &= !found.failed();
        }
        const auto copy =
            "insert or ignore into main." + name + " select * from damaged." + name + " where rowid = ?";
        for (const auto row : rows) {
            if (!goesOn(database.exec(copy, row)))
                return false;
        }
    }
    if (tables.failed() || !isWhole)
        post([] { Display::shared().toast(QStringLiteral("部分本地记录已损坏")); });
    return true;
}

}  // namespace

// The open file with the prepared statements that no query is using.
class Connection {
public:
    ~Connection()
    {
        for (const auto& [sql, statement] : idle_)
            LIBSQLITE(sqlite3_finalize)(statement);
        LIBSQLITE(sqlite3_close_v2)(handle_);
    }

    sqlite3_stmt* take(QByteArrayView sql)
    {
        const auto found = idle_.find(sql);
        return found != idle_.end() && found->second ? std::exchange(found->second, nullptr) : prepare(sql);
    }

    void giveBack(sqlite3_stmt* statement)
    {
        LIBSQLITE(sqlite3_reset)(statement);
        LIBSQLITE(sqlite3_clear_bindings)(statement);
        const QByteArrayView sql(LIBSQLITE(sqlite3_sql)(statement));
        auto found = idle_.find(sql);
        if (found == idle_.end() && idle_.size() < 200)
            found = idle_.emplace(sql.toByteArray(), nullptr).first;
        if (found == idle_.end() || found->second)
            LIBSQLITE(sqlite3_finalize)(statement);
        else
            found->second = statement;
    }

    void noteError()
    {
        const int code = LIBSQLITE(sqlite3_errcode)(handle_);
        *fault_ = {QString::fromUtf8(LIBSQLITE(sqlite3_errmsg)(handle_)),
                   code == SQLITE_CORRUPT || code == SQLITE_NOTADB};
    }

    sqlite3* handle_ = nullptr;
    std::shared_ptr<DatabaseFault> fault_ = std::make_shared<DatabaseFault>();

private:
    sqlite3_stmt* prepare(QByteArrayView sql)
    {
        sqlite3_stmt* statement = nullptr;
        const char* rest = nullptr;
        if (LIBSQLITE(sqlite3_prepare_v3)(handle_, sql.data(), int(sql.size()), SQLITE_PREPARE_PERSISTENT,
                                          &statement, &rest)) {
            noteError();
        } else if (!QByteArrayView(rest, sql.end()).trimmed().isEmpty()) {
            *fault_ = {QStringLiteral("more than one statement")};  // the rest would silently not run
            LIBSQLITE(sqlite3_finalize)(std::exchange(statement, nullptr));
        }
        return statement;
    }

    std::unordered_map<QByteArray, sqlite3_stmt*, TextHash, SameText> idle_;
};

Query::Query(std::shared_ptr<Connection> connection, QByteArrayView sql) : connection_(std::move(connection))
{
    if (connection_)
        statement_ = connection_->take(sql);
    failed_ = !statement_;
}

Query::Query(Query&& other) noexcept
    : connection_(std::move(other.connection_)),
      statement_(std::exchange(other.statement_, nullptr)),
      bound_(std::move(other.bound_)),
      failed_(other.failed_)
{
}

Query::~Query()
{
    if (statement_)
        connection_->giveBack(statement_);
}

void Query::check(int result)
{
    if (result != SQLITE_OK && !failed_) {
        failed_ = true;
        if (connection_ && statement_)
            connection_->noteError();
    }
}

void Query::bind(int position, const QString& text)
{
    const auto& kept = bound_.emplace_back(text.toUtf8());
    check(LIBSQLITE(sqlite3_bind_text)(statement_, position, kept.isNull() ? "" : kept.constData(),
                                       int(kept.size()), SQLITE_STATIC));
}

void Query::bind(int position, const QByteArray& bytes)
{
    const auto& kept = bound_.emplace_back(bytes);
    check(LIBSQLITE(sqlite3_bind_blob)(statement_, position, kept.isNull() ? "" : kept.constData(),
                                       int(kept.size()), SQLITE_STATIC));
}

void Query::bind(int position, double number)
{
    check(LIBSQLITE(sqlite3_bind_double)(statement_, position, number));
}

void Query::bind(int position, std::nullptr_t)
{
    check(LIBSQLITE(sqlite3_bind_null)(statement_, position));
}

void Query::bindInteger(int position, qint64 number)
{
    check(LIBSQLITE(sqlite3_bind_int64)(statement_, position, number));
}

bool Query::next()
{
    if (failed_)
        return false;
    const int result = LIBSQLITE(sqlite3_step)(statement_);
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        check(result);
    return result == SQLITE_ROW;
}

void Query::reset()
{
    if (!statement_)
        return;
    LIBSQLITE(sqlite3_reset)(statement_);
    LIBSQLITE(sqlite3_clear_bindings)(statement_);
    bound_.clear();
    failed_ = false;
}

int Query::columns() const
{
    return LIBSQLITE(sqlite3_column_count)(statement_);
}

bool Query::isNull(int column) const
{
    return LIBSQLITE(sqlite3_column_type)(statement_, column) == SQLITE_NULL;
}

qint64 Query::integer(int column) const
{
    return LIBSQLITE(sqlite3_column_int64)(statement_, column);
}

double Query::number(int column) const
{
    return LIBSQLITE(sqlite3_column_double)(statement_, column);
}

QString Query::text(int column) const
{
    const auto* text = reinterpret_cast<const char*>(LIBSQLITE(sqlite3_column_text)(statement_, column));
    return QString::fromUtf8(text, LIBSQLITE(sqlite3_column_bytes)(statement_, column));
}

QByteArray Query::bytes(int column) const
{
    const auto* bytes = static_cast<const char*>(LIBSQLITE(sqlite3_column_blob)(statement_, column));
    return {bytes, LIBSQLITE(sqlite3_column_bytes)(statement_, column)};
}

bool Database::open(const QString& path)
{
    // The write-ahead log spares waiting for the disk at each change and loses nothing when the program ends
    // suddenly.
    return open(path, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE,
                "pragma journal_mode=wal; pragma synchronous=normal");
}

bool Database::openOrBeginAnew(const QString& path)
{
    if (open(path)) {
        auto check = query("pragma integrity_check(1)");
        const bool isSound = check.next() ? check.text(0) == QLatin1String("ok") : !isDamaged();
        if (isSound)
            return true;
    } else if (!isDamaged()) {
        return false;
    }
    close();
    const QString mended = path + QStringLiteral(".mended");
    for (const QString part : {"-wal", "-shm", ""})
        removePath(mended + part);
    if (Database rows; !rows.open(mended) || !takeOver(rows, path) || !syncToDisk(mended))
        return false;  // as on a full disk: the next opening tries it again
    QString broken = path + QStringLiteral(".broken");
    for (int copy = 2; QFile::exists(broken); ++copy)
        broken = path + QStringLiteral(".broken%1").arg(copy);
    // What the log still holds belongs to the old file, and would damage the new one.
    for (const QString part : {"-wal", "-shm", ""}) {
        removePath(broken + part);
        QFile::rename(path + part, broken + part);
    }
    QFile::rename(mended, path);
    return open(path);
}

bool Database::openReadOnly(const QString& path)
{
    return open(path, SQLITE_OPEN_READONLY, "pragma schema_version");
}

// The first script reads the file, which tells whether it is a database at all.
bool Database::open(const QString& path, int flags, QByteArrayView firstScript)
{
    auto connection = std::make_shared<Connection>();
    connection_.reset();
    fault_ = connection->fault_;
    if (path.isEmpty())  // to SQLite, a file that is gone once closed
        return false;
    flags |= SQLITE_OPEN_NOMUTEX;
    if (LIBSQLITE(sqlite3_open_v2)(path.toUtf8().constData(), &connection->handle_, flags, nullptr) !=
        SQLITE_OK) {
        connection->noteError();
        return false;
    }
    LIBSQLITE(sqlite3_busy_timeout)(connection->handle_, 1000);
    connection_ = std::move(connection);
    if (run(firstScript))
        return true;
    close();
    return false;
}

bool Database::run(QByteArrayView script)
{
    if (!connection_)
        return false;
    if (LIBSQLITE(sqlite3_exec)(connection_->handle_, script.toByteArray().constData(), nullptr, nullptr,
                                nullptr) == SQLITE_OK)
        return true;
    connection_->noteError();
    return false;
}

int Database::changes() const
{
    return connection_ ? LIBSQLITE(sqlite3_changes)(connection_->handle_) : 0;
}

std::vector<Database::Column> Database::columns(const QString& table) const
{
    std::vector<Column> columns;
    Query query(connection_, "select name, type from pragma_table_info(?)");
    query.bind(1, table);
    while (query.next())
        columns.push_back({query.text(0), query.text(1)});
    return columns;
}

// Savepoints are transactions that may be nested.
Transaction::Transaction(Database& database) : database_(database), open_(database.exec("savepoint t")) {}

Transaction::~Transaction()
{
    if (open_)
        database_.exec("rollback to t; release t");
}

bool Transaction::commit()
{
    if (!open_ || !database_.exec("release t"))
        return false;
    open_ = false;
    return true;
}

QString quotedName(const QString& name)
{
    return '"' + QString(name).replace('"', QLatin1String("\"\"")) + '"';
}

}  // namespace platform
