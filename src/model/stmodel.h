#pragma once

#include "platform/database.h"
#include "platform/fields.h"

#include <functional>
#include <optional>
#include <typeinfo>
#include <vector>

// Records in the application's database. A class lists its fields and gets a table with a column for each:
//
//     struct KRRoom : STModel<KRRoom> {
//         QString roomId, roomName;
//
//         QString id_() const { return roomId; }  // the key; without one, each insert adds a row
//         static platform::Fields<KRRoom> fields();
//     };
//
//     KRRoom{.roomId = "1"}.insert();
//     const auto rooms = KRRoom::selectWithCondition({{"roomName", "客厅"}});
//
// From the main loop only. Many at once are much faster within a platform::Transaction.
namespace model {

// The file of all records.
struct STDBUtil {
    static QString dataFilePath();
    static platform::Database& getDatabase();  // opened when it isn't
    static void closeDB();
};

// A row meets conditions when each of these columns has its value. Without conditions, every row does.
struct Condition {
    const char* column;
    QString value;
};
using Conditions = std::vector<Condition>;

// The table of one class of records.
class RecordTable {
public:
    RecordTable(const std::type_info& record, const platform::FieldList& fields);

    bool insert(const QString& id, const void* record) const;
    bool update(const QString& id, const void* record) const;
    bool remove(const Conditions& conditions) const;
    // Each row fills the record that next() makes.
    bool select(const Conditions& conditions, const char* orderBy, const std::function<void*()>& next) const;
    // Values that are JSON text come parsed, all others as texts.
    std::optional<QJsonArray> column(const char* column, const Conditions& conditions,
                                     const char* orderBy) const;
    bool has(const QString& id) const;
    std::vector<platform::Database::Column> columns() const;

private:
    enum class Missing { Make, Leave };
    bool open(Missing missing) const;
    bool createTableForModel() const;
    bool write(const QByteArray& sql, const QString& id, const void* record) const;
    platform::Query query(const QString& start, const Conditions& conditions,
                          const char* orderBy = nullptr) const;

    const platform::FieldList& fields_;
    QString name_;
    QByteArray columns_, insert_, update_;
};

template <class Record>
struct STModel {
    QString id_() const { return {}; }

    void assignWithDictionary(const QJsonValue& json)
    {
        platform::updateFromJson(static_cast<Record&>(*this), json);
    }
    // The fields that hold a value, as JSON.
    QJsonObject propertyDictionary() const { return platform::toJson(self()); }

    // Also true when a row with this key exists already; that row stays as it is.
    bool insert() const { return table().insert(self().id_(), &self()); }
    bool update() const { return table().update(self().id_(), &self()); }
    bool remove() const { return table().remove({{"id_", self().id_()}}); }

    // Nothing when the table can't be read or when no record was ever inserted. The order is descending.
    static std::optional<std::vector<Record>> selectWithCondition(const Conditions& conditions,
                                                                  const char* orderBy = nullptr)
    {
        std::vector<Record> records;
        if (!table().select(conditions, orderBy, [&] { return &records.emplace_back(); }))
            return std::nullopt;
        return records;
    }
    static auto selectAll() { return selectWithCondition({}); }
    static std::optional<Record> selectWithId(const QString& id)
    {
        auto records = selectWithCondition({{"id_", id}});
        return records && !records->empty() ? std::optional(std::move(records->back())) : std::nullopt;
    }
    // The values of one column only.
    static std::optional<QJsonArray> selectWithColumn(const char* column, const Conditions& conditions = {},
                                                      const char* orderBy = nullptr)
    {
        return table().column(column, conditions, orderBy);
    }
    // The table as it stands in the file, the key first; none when no record was ever inserted.
    static auto getDBColumns() { return table().columns(); }
    static bool existsById(const QString& id) { return table().has(id); }
    static bool removeWithCondition(const Conditions& conditions) { return table().remove(conditions); }
    static bool removeAll() { return table().remove({}); }

private:
    const Record& self() const { return static_cast<const Record&>(*this); }
    static const RecordTable& table()
    {
        static const RecordTable table(typeid(Record), platform::fieldsOf<Record>());
        return table;
    }
};

}  // namespace model
