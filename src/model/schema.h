#pragma once

#include "model/field.h"

#include <QJsonArray>
#include <QJsonObject>

#include <optional>
#include <vector>

namespace model {

// What the application itself knows of a data point: a better name, and how its values are to be offered.
struct DpCustomInfo {
    QString epType;
    int dpId = 0;
    QString dpName;
    std::optional<KRField::Kind> fieldRef;  // the kind of all its fields, whatever type the cloud gives them
    QJsonObject info;                       // levels or trigger value for that kind
};

// A structured data point of an end point: what can be read from it and sent to it.
struct KRSchema {
    QString epType;
    int dpId = 0;
    QString dp_type;
    QString dp_mode;  // like "rw"
    QString dp_desc;
    std::vector<KRField> fields;  // factors first
    QJsonArray methods;

    // From the cloud's description; nothing when it isn't structured or has a field of unknown type.
    //     KRSchema::schemaWithDictionary(info, KRSchema::customInfoFromDp(dpId, epType))
    static std::optional<KRSchema> schemaWithDictionary(const QJsonValue& info,
                                                        const DpCustomInfo& custom = {});
    static std::optional<KRSchema> schemaWithJson(const QString& info);
    static DpCustomInfo customInfoFromDp(int dpId, const QString& epType);

    QString description() const;  // for logs
};

// What one of the application's lists says of a type of end points, by data-point id. The lists:
//   CustomDpName    names
//   DeviceDpFilter  the fields that editors offer, by their keys; types without an entry offer all
//   CustomFactor    level names by the texts that stand for them
//   Bool2Factor     level names for "true" and "false"
//   Value2Factor    ranges by their level names
//   Bool2Trigger, Value2Trigger  the one "value" that can be sent
QJsonObject dpList(const QString& list, const QString& epType);

}  // namespace model
