#include "platform/database.h"

#include "platform/display.h"
#include "platform/files.h"
#include "platform/latelibrary.h"
#include "platform/mainloop.h"

#include <QFileInfo>
#include <QHash>

#include <sqlite3.h>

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

// Copies the rows that can still be read. The query reads from the bound id on. It fails at the damage, and
// is then begun again behind it. False when rows are lost.
bool copyRows(Query& rows, Query& copy)
{
    constexpr qint64 most = Q_INT64_C(1) << 60;
    const auto startAt = [&](qint64 id) {
        rows.reset();
        rows.bind(1, id);
    };
    const auto failsAt = [&](qint64 id) {
        startAt(id);
        return !rows.next() && rows.failed();
    };
    bool isWhole = true;
    qint64 next = 1;
    for (int holes = 0; holes < 100; ++holes, ++next) {  // more would take too long
        startAt(next);
        for (const auto first = next; rows.next();) {
            const auto id = rows.integer(0);
            if (id < first || id > most)  // as in a page of zeros
                continue;
            next = id + 1;
            copy.reset();
            for (int column = 1; column < rows.columns(); ++column)
                copy.bind(column, rows, column);
            copy.next();
        }
        if (!rows.failed())
            return isWhole;
        isWhole = false;
        qint64 step = 1;  // to the end of the damage
        while (failsAt(next + step)) {
            if ((step *= 2) > most)
                return false;
        }
        while (step /= 2) {
            if (failsAt(next + step))
                next += step;
        }
    }
    return false;
}

// Copies what can still be read of a damaged file. False when the new file can't be written.
bool takeOver(Database& damaged, Database& mended, bool& isWhole)
{
    Transaction copying(mended);
    auto schema = damaged.query(
        "select sql from sqlite_master where type in ('table', 'index') and name not glob 'sqlite_*'");
    while (schema.next())
        isWhole &= mended.exec(schema.text(0).toUtf8());
    isWhole &= !schema.failed();
    // SQLite's own table comes first: it knows which ids were in use and aren't given again.
    auto tables = mended.query(
        "select name from sqlite_master where type = 'table' order by name glob 'sqlite_*' desc");
    while (tables.next()) {
        const auto name = quotedName(tables.text(0)).toUtf8();
        auto rows = damaged.query("select rowid, * from " + name + " where rowid >= ? order by rowid");
        const auto marks = QByteArray(", ?").repeated(rows.columns() - 1).mid(2);
        auto copy = mended.query("insert or ignore into " + name + " values(" + marks + ')');
        isWhole &= !rows.failed() && copyRows(rows, copy);
    }
    return copying.commit();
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

void Query::bind(int position, const Query& row, int column)
{
    check(LIBSQLITE(sqlite3_bind_value)(statement_, position,
                                        LIBSQLITE(sqlite3_column_value)(row.statement_, column)));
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
    const QString mended = path + QStringLiteral(".mended");
    if (!QFile::exists(path))
        QFile::rename(mended, path);  // the program was ended between the two renamings below
    if (open(path)) {
        auto check = query("pragma integrity_check(1)");
        const bool isSound = check.next() ? check.text(0) == QLatin1String("ok") : !isDamaged();
        // Damage to the file's header can make SQLite open it for reading only.
        const bool isFrozen =
            LIBSQLITE(sqlite3_db_readonly)(connection_->handle_, "main") == 1 && QFileInfo(path).isWritable();
        if (isSound && !isFrozen)
            return true;
    } else if (!isDamaged()) {
        return false;
    }
    close();
    removePath(mended);
    bool isWhole = true;
    {
        Database from, to;
        // A writable schema is one that SQLite reads in spite of damage.
        if (!from.open(path, SQLITE_OPEN_READWRITE, "pragma writable_schema=on") ||
            !to.open(mended, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, "pragma journal_mode=memory") ||
            !takeOver(from, to, isWhole))
            return false;  // as on a full disk: the next opening tries it again
    }
    if (!syncToDisk(mended))
        return false;
    QString broken = path + QStringLiteral(".broken");
    for (int copy = 2; QFile::exists(broken); ++copy)
        broken = path + QStringLiteral(".broken%1").arg(copy);
    // What the log still holds belongs to the old file, and would damage the new one.
    for (const QString part : {"-wal", "-shm", ""})
        QFile::rename(path + part, broken + part);
    QFile::rename(mended, path);
    if (!isWhole)
        post([] { Display::shared().toast(QStringLiteral("部分本地记录已损坏")); });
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
    // The scripts are right, so a plain error is the file's: a format that SQLite doesn't know.
    fault_->isDamage |= LIBSQLITE(sqlite3_errcode)(connection_->handle_) == SQLITE_ERROR;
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
