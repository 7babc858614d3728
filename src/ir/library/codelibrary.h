#pragma once

#include "platform/database.h"

#include <QList>

// The library that comes with the application: the kinds of appliance, their brands and models, and the code
// sets that drive them. It is only read; when it can't be, every list is empty.
namespace ir {

struct IEADevice {
    static QString dataFilePath();  // the name among the resources
    static platform::Database db_orlimo();
};

// A kind of appliance.
struct Type : IEADevice {
    QString type_id{}, type_value{};

    static QString getTableName() { return QStringLiteral("types"); }
    static QList<Type> allTypes();
    std::optional<Type> currentType() const;  // the library's kind of this name
};

// The number of the kind with this name; 0 when the library has none.
int kindNumber(const QString& name);

struct Brand : IEADevice {
    QString brand_id{}, brand_value{};

    static QString getTableName() { return QStringLiteral("brand"); }
    static QList<Brand> brandsWithType(const QString& type);
};

// That a brand makes appliances of a kind.
struct TypeBrand : IEADevice {
    QString type_brand_id{}, typeid_{}, brandid{};

    static QString getTableName() { return QStringLiteral("type_brand"); }
};

struct Model : IEADevice {
    QString modes_id{}, model_value{}, typebrand_id{};
    QString protocalid{};  // no column has this name, so it stays empty

    static QString getTableName() { return QStringLiteral("models"); }
    static QList<Model> modelsWithType(const QString& type, const QString& brand);
};

// A code set. Its identifier, protocols_uri, names the package that holds the codes.
struct ZuvoIRProtocol : IEADevice {
    QString protocols_id{}, protocols_uri{}, typebrandid{};

    static QString getTableName() { return QStringLiteral("protocols"); }
    static QList<ZuvoIRProtocol> protocolsWithType(const QString& type, const QString& brand);
    // One for each model of that name; it is empty when the model has none.
    static QList<ZuvoIRProtocol> protocolsWithType(const QString& type, const QString& brand,
                                                   const QString& model);
};

}  // namespace ir
