#pragma once

#include <QByteArrayView>
#include <QString>

#include <memory>
#include <optional>
#include <type_traits>
#include <vector>

struct sqlite3_stmt;

// An SQLite database. Values are always bound, never written into a statement. To be used by one thread at a
// time.
namespace platform {

class Connection;

// A running query: bind, then go from row to row. Its prepared statement is kept and used again.
class Query {
public:
    Query(std::shared_ptr<Connection> connection, QByteArrayView sql);
    Query(Query&& other) noexcept;
    Query& operator=(Query&&) = delete;
    ~Query();

    // Positions of values count from 1, those of columns from 0, as in SQLite itself.
    void bind(int position, const QString& text);  // a null text becomes an empty one
    void bind(int position, const char* text) { bind(position, QString::fromUtf8(text)); }
    void bind(int position, const QByteArray& bytes);
    void bind(int position, double number);
    void bind(int position, std::nullptr_t);
    void bind(int position, const Query& row, int column);  // what another query has found
    template <typename Integer>
        requires std::is_integral_v<Integer>
    void bind(int position, Integer number)
    {
        bindInteger(position, qint64(number));
    }

    // Goes to the next row; false after the last one, or when it failed.
    bool next();
    bool failed() const { return failed_; }
    void reset();  // back to before the first row, for other values

    int columns() const;
    bool isNull(int column) const;
    qint64 integer(int column) const;
    double number(int column) const;
    QString text(int column) const;
    QByteArray bytes(int column) const;

private:
    void bindInteger(int position, qint64 number);
    void check(int result);

    std::shared_ptr<Connection> connection_;
    sqlite3_stmt* statement_ = nullptr;
    std::vector<QByteArray> bound_;  // SQLite reads bound texts where they lie
    bool failed_ = false;
};

struct DatabaseFault {
    QString text{};
    bool isDamage = false;
};

class Database {
public:
    // Opens a file, made when missing, or ":memory:".
    bool open(const QString& path);
    // The same for records that the application can do without: a file that SQLite finds damaged is put
    // aside, and a new one begun with the rows that can still be read.
    bool openOrBeginAnew(const QString& path);
    // Opens a file that is there, and leaves it and its folder untouched.
    bool openReadOnly(const QString& path);
    void close() { connection_.reset(); }
    bool isOpen() const { return connection_ != nullptr; }
    QString error() const { return fault_ ? fault_->text : QString(); }  // of what failed last
    // Whether it failed because the file is damaged: not because it is locked, full or unreadable.
    bool isDamaged() const { return fault_ && fault_->isDamage; }

    // db.query("select name from rooms where id = ?", id)
    template <typename... Values>
    Query query(QByteArrayView sql, const Values&... values)
    {
        Query query(connection_, sql);
        int position = 0;
        (query.bind(++position, values), ...);
        return query;
    }
    // Runs one statement with its values to the end; without values, also a script of several statements.
    template <typename... Values>
    bool exec(QByteArrayView sql, const Values&... values)
    {
        if constexpr (sizeof...(values) == 0) {
            return run(sql);
        } else {
            auto running = query(sql, values...);
            while (running.next()) {
            }
            return !running.failed();
        }
    }

    // Waits until all changes lie on the disk. Before that, a sudden loss of power takes them back.
    bool sync() { return run("pragma wal_checkpoint"); }

    int changes() const;  // rows that the last statement changed

    struct Column {
        QString name;
        QString type;
    };
    std::vector<Column> columns(const QString& table) const;  // none: there is no such table

private:
    bool open(const QString& path, int flags, QByteArrayView firstScript);
    bool run(QByteArrayView script);

    std::shared_ptr<Connection> connection_;
    std::shared_ptr<DatabaseFault> fault_;
};

// Everything until commit() happens together or not at all. Transactions may be nested.
class Transaction {
public:
    explicit Transaction(Database& database);
    Transaction(const Transaction&) = delete;
    ~Transaction();
    bool commit();

private:
    Database& database_;
    bool open_;
};

// A name of a table or column as it may stand in a statement.
QString quotedName(const QString& name);

}  // namespace platform
