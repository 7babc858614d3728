#include "ir/library/codelibrary.h"

#include "platform/files.h"
#include "platform/log.h"

#include <QDir>

namespace ir {
namespace {

const QByteArray kindAndBrand =
    " inner join types on types.type_id = type_brand.typeid"
    " inner join brand on brand.brand_id = type_brand.brandid";
const QByteArray modelsOfBrand =
    " from models inner join type_brand on type_brand.type_brand_id = models.typebrand_id" + kindAndBrand +
    " left join protocols on protocols.protocols_id = models.protocolid"
    " where type_value = ? and brand_value = ?";
const QByteArray selectCodeSets = "select protocols_id, protocols_uri, typebrandid";

// The columns of each row fill these fields, in their order.
template <class Record>
using Columns = std::initializer_list<QString Record::*>;

constexpr Columns<Type> typeColumns = {&Type::type_id, &Type::type_value};
constexpr Columns<ZuvoIRProtocol> codeSetColumns = {
    &ZuvoIRProtocol::protocols_id, &ZuvoIRProtocol::protocols_uri, &ZuvoIRProtocol::typebrandid};

template <class Record, class... Values>
QList<Record> select(Columns<Record> fields, const QByteArray& sql, const Values&... values)
{
    auto library = IEADevice::db_orlimo();
    auto rows = library.query(sql, values...);
    QList<Record> records;
    while (rows.next()) {
        auto& record = records.emplace_back();
        for (int column = 0; const auto field : fields)
            record.*field = rows.text(column++);
    }
    if (!rows.failed())
        return records;
    LOG("the code library can't be read: " + library.error());
    return {};
}

}  // namespace

QString IEADevice::dataFilePath()
{
    QDir(platform::documentsFolder()).mkdir(platform::databaseFolder);
    return QStringLiteral("orlimo.db");
}

platform::Database IEADevice::db_orlimo()
{
    const auto installed = platform::resource(dataFilePath());
    platform::Database library;
    library.openReadOnly(installed.isEmpty() ? QStringLiteral(BUILT_LIBRARY) : installed);
    return library;
}

QList<Type> Type::allTypes()
{
    return select(typeColumns, "select type_id, type_value from types");
}

std::optional<Type> Type::currentType() const
{
    const auto types =
        select(typeColumns, "select type_id, type_value from types where type_value = ?", type_value);
    return types.isEmpty() ? std::nullopt : std::optional(types.first());
}

int kindNumber(const QString& name)
{
    return Type{{}, {}, name}.currentType().value_or(Type()).type_id.toInt();
}

QList<Brand> Brand::brandsWithType(const QString& type)
{
    return select<Brand>(
        {&Brand::brand_id, &Brand::brand_value},
        "select brand_id, brand_value from type_brand" + kindAndBrand + " where type_value = ?", type);
}

QList<Model> Model::modelsWithType(const QString& type, const QString& brand)
{
    return select<Model>({&Model::modes_id, &Model::model_value, &Model::typebrand_id},
                         "select model_id, model_value, typebrand_id" + modelsOfBrand, type, brand);
}

QList<ZuvoIRProtocol> ZuvoIRProtocol::protocolsWithType(const QString& type, const QString& brand)
{
    const QByteArray sql =
        selectCodeSets +
        " from protocols inner join type_brand on type_brand.type_brand_id = protocols.typebrandid" +
        kindAndBrand + " where type_value = ? and brand_value = ?";
    return select(codeSetColumns, sql, type, brand);
}

QList<ZuvoIRProtocol> ZuvoIRProtocol::protocolsWithType(const QString& type, const QString& brand,
                                                        const QString& model)
{
    return select(codeSetColumns, selectCodeSets + modelsOfBrand + " and model_value = ?", type, brand,
                  model);
}

}  // namespace ir
