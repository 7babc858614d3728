#pragma once

#include "platform/database.h"
#include "platform/json.h"

#include <bit>
#include <concepts>

// A record lists its fields once; JSON, table columns and bound values follow from the list:
//
//     struct Room {
//         QString roomId;
//         int floor = 1;            // its value when the JSON has no such member
//         QStringList pictures;     // one column with JSON text, like nested records and dictionaries
//
//         static platform::Fields<Room> fields()
//         {
//             return {{"roomId", &Room::roomId, "id roomId"},  // read from "id" or "roomId", written as "id"
//                     {"floor", &Room::floor},
//                     {"pictures", &Room::pictures}};
//         }
//     };
//
//     auto room = fromJson<Room>(reply["room"]);
//     preferences().set("room", toJson(room));
//
// Fields may be texts, flags, numbers, enumerations, bytes, JSON values, records, and lists, QMaps by text,
// std::optional and std::shared_ptr of those. A null text, an empty optional or pointer is no value: JSON
// gets that of a fresh record, or leaves it out when there is none either; a column holds the empty text.
namespace platform {

// How the values of one type travel.
struct FieldType {
    const char* column;  // the type word of its column
    QJsonValue (*json)(const void* value);
    void (*assign)(void* value, const QJsonValue& json);
    void (*copy)(void* value, const void* from);
    void (*bind)(const void* value, Query& query, int position);
    void (*read)(void* value, const Query& query, int column);
};

template <typename Value>
const FieldType& fieldType();

struct Field {
    const char* name;  // of its column
    const char* keys;  // in JSON, separated by blanks
    std::ptrdiff_t offset;
    const FieldType& (*type)();  // a function, so that records may hold records of their own kind
};

template <typename Record>
struct FieldOf : Field {
    template <typename Value, typename Owner>
        requires std::derived_from<Record, Owner>
    FieldOf(const char* name, Value Owner::* member, const char* keys = nullptr)
        : Field{name, keys ? keys : name, std::bit_cast<std::ptrdiff_t>(static_cast<Value Record::*>(member)),
                &fieldType<Value>}
    {
    }
};

template <typename Record>
using Fields = std::vector<FieldOf<Record>>;
using FieldList = std::vector<Field>;

template <typename Type>
concept IsRecord = requires {
    { Type::fields() } -> std::same_as<Fields<Type>>;
};

template <IsRecord Record>
const FieldList& fieldsOf()
{
    static const FieldList list = [] {
        const auto fields = Record::fields();
        return FieldList(fields.begin(), fields.end());
    }();
    return list;
}

// The templates below call these, which are the same for all records.
QJsonObject fieldsToJson(const FieldList& fields, const void* record, const void* fresh);
void fieldsFromJson(const FieldList& fields, void* record, const void* fresh, const QJsonObject& json);
void bindFields(const FieldList& fields, const void* record, Query& query, int firstPosition);
void readFields(const FieldList& fields, void* record, const Query& query, int firstColumn);
bool prepareTable(Database& database, const QString& table, const FieldList& fields, const QString& before);
QByteArray columnNames(const FieldList& fields);

template <IsRecord Record>
const Record& freshRecord()
{
    static const Record fresh{};
    return fresh;
}

template <IsRecord Record>
QJsonObject toJson(const Record& record)
{
    return fieldsToJson(fieldsOf<Record>(), &record, &freshRecord<Record>());
}

// Every field takes the JSON's value; a missing or null one gives it that of a fresh record.
template <IsRecord Record>
void updateFromJson(Record& record, const QJsonValue& json)
{
    fieldsFromJson(fieldsOf<Record>(), &record, &freshRecord<Record>(), objectOf(json));
}

template <IsRecord Record>
Record fromJson(const QJsonValue& json)
{
    Record record;
    updateFromJson(record, json);
    return record;
}

// Makes the table when it is missing, and the columns that an older one lacks. Further columns may stand
// before those of the fields: "id_ text".
template <IsRecord Record>
bool prepareTable(Database& database, const QString& table, const QString& before = {})
{
    return prepareTable(database, table, fieldsOf<Record>(), before);
}

// "roomId", "floor", "pictures": for statements that bind or read all fields in this order.
template <IsRecord Record>
QByteArray columnNames()
{
    return columnNames(fieldsOf<Record>());
}

template <IsRecord Record>
void bindFields(const Record& record, Query& query, int firstPosition = 1)
{
    bindFields(fieldsOf<Record>(), &record, query, firstPosition);
}

template <IsRecord Record>
void readFields(Record& record, const Query& query, int firstColumn = 0)
{
    readFields(fieldsOf<Record>(), &record, query, firstColumn);
}

}  // namespace platform

#include "platform/fieldtypes.h"
