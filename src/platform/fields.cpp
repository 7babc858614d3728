#include "platform/fields.h"

#include <cstring>

namespace platform {
namespace {

const void* at(const void* record, const Field& field)
{
    return static_cast<const char*>(record) + field.offset;
}

void* at(void* record, const Field& field)
{
    return static_cast<char*>(record) + field.offset;
}

QLatin1String writtenKey(const Field& field)
{
    return QLatin1String(field.keys, qsizetype(std::strcspn(field.keys, " ")));
}

// The value under the first of the field's keys that has one; else null.
QJsonValue valueOf(const Field& field, const QJsonObject& json)
{
    for (const auto key : QLatin1String(field.keys).tokenize(u' ')) {
        if (const auto value = json.value(key); !value.isUndefined() && !value.isNull())
            return value;
    }
    return {};
}

}  // namespace

QJsonObject fieldsToJson(const FieldList& fields, const void* record, const void* fresh)
{
    QJsonObject json;
    for (const auto& field : fields) {
        auto value = field.type().json(at(record, field));
        if (value.isUndefined())
            value = field.type().json(at(fresh, field));
        if (!value.isUndefined())
            json.insert(writtenKey(field), value);
    }
    return json;
}

void fieldsFromJson(const FieldList& fields, void* record, const void* fresh, const QJsonObject& json)
{
    for (const auto& field : fields) {
        if (const auto value = valueOf(field, json); value.isNull())
            field.type().copy(at(record, field), at(fresh, field));
        else
            field.type().assign(at(record, field), value);
    }
}

void bindFields(const FieldList& fields, const void* record, Query& query, int firstPosition)
{
    for (const auto& field : fields)
        field.type().bind(at(record, field), query, firstPosition++);
}

void readFields(const FieldList& fields, void* record, const Query& query, int firstColumn)
{
    for (const auto& field : fields) {
        if (!query.isNull(firstColumn))  // as in rows that are older than the column
            field.type().read(at(record, field), query, firstColumn);
        ++firstColumn;
    }
}

bool prepareTable(Database& database, const QString& table, const FieldList& fields, const QString& before)
{
    const auto known = database.columns(table);
    const QString name = quotedName(table);
    QStringList definitions = before.isEmpty() ? QStringList() : QStringList(before);
    for (const auto& field : fields) {
        const auto isField = [&field](const Database::Column& column) {
            return column.name.compare(QLatin1String(field.name), Qt::CaseInsensitive) == 0;
        };
        const auto definition = quotedName(field.name) + ' ' + field.type().column;
        if (known.empty())
            definitions += definition;
        else if (std::none_of(known.begin(), known.end(), isField) &&
                 !database.exec(QString("alter table %1 add column %2").arg(name, definition).toUtf8()))
            return false;
    }
    return !known.empty() ||
           database.exec(QString("create table %1(%2)").arg(name, definitions.join(", ")).toUtf8());
}

QByteArray columnNames(const FieldList& fields)
{
    QStringList names;
    for (const auto& field : fields)
        names += quotedName(field.name);
    return names.join(", ").toUtf8();
}

}  // namespace platform
