#include "model/schema.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/log.h"

#include <QHash>

namespace model {
namespace {

using Kind = KRField::Kind;

// A later list wins over an earlier one.
constexpr std::pair<const char*, Kind> valueLists[] = {
    {"CustomFactor", Kind::KRFactorField}, {"Bool2Factor", Kind::BoolFactor},
    {"Bool2Trigger", Kind::BoolTrigger},   {"Value2Factor", Kind::ValueFactor},
    {"Value2Trigger", Kind::ValueTrigger},
};

std::optional<Kind> kindOf(const QString& type)
{
    static const QHash<QString, Kind> kinds = {{"value", Kind::KRValueField},
                                               {"boolean", Kind::BoolFactor},
                                               {"string", Kind::KRStringField},
                                               {"factor", Kind::KRFactorField},
                                               {"trigger", Kind::KRTriggerField}};
    const auto found = kinds.find(type);
    return found != kinds.end() ? std::optional(*found) : std::nullopt;
}

}  // namespace

QJsonObject dpList(const QString& list, const QString& epType)
{
    static QHash<QString, QJsonObject> lists;  // by path
    const QString path = platform::resource(list + ".json");
    if (path.isEmpty())
        return {};
    auto known = lists.constFind(path);
    if (known == lists.constEnd()) {
        const auto content = platform::parseJson(platform::readFile(path).value_or(QByteArray()));
        if (!content.isObject())
            LOG(list + " can't be read");
        known = lists.insert(path, content.toObject());
    }
    return known->value(epType).toObject();
}

DpCustomInfo KRSchema::customInfoFromDp(int dpId, const QString& epType)
{
    const QString dp = QString::number(dpId);
    DpCustomInfo custom{epType, dpId, dpList("CustomDpName", epType)[dp].toString(), {}, {}};
    for (const auto& [list, kind] : valueLists) {
        if (const auto entry = dpList(list, epType).value(dp); entry.isObject()) {
            custom.fieldRef = kind;
            custom.info = entry.toObject();
        }
    }
    return custom;
}

std::optional<KRSchema> KRSchema::schemaWithDictionary(const QJsonValue& info, const DpCustomInfo& custom)
{
    static const QJsonObject onAndOff{{"true", "打开"}, {"false", "关闭"}};
    const auto dp = platform::objectOf(info);
    const auto schema = dp["dp_schema"];
    if (dp["dp_type"] != "obj" || !schema.isObject())
        return std::nullopt;

    KRSchema result{
        custom.epType, custom.dpId, "obj", dp["dp_mode"].toString(), dp["dp_desc"].toString(), {}, {}};
    const auto fields = schema["fields"].toObject();
    for (auto i = fields.begin(); i != fields.end(); ++i) {
        const auto description = i.value().toObject();
        const auto kind = kindOf(description["type"].toString());
        if (!kind)
            return std::nullopt;
        const bool plainFlag = !custom.fieldRef && kind == Kind::BoolFactor;
        KRField field(custom.fieldRef.value_or(*kind), i.key(), description,
                      plainFlag ? onAndOff : custom.info);
        if (!custom.dpName.isEmpty())
            field.desc = custom.dpName;
        result.fields.insert(field.isFactor() ? result.fields.begin() : result.fields.end(), field);
    }
    const auto methods = schema["methods"].toObject();
    for (const auto& method : methods)
        result.methods += method;
    return result;
}

std::optional<KRSchema> KRSchema::schemaWithJson(const QString& info)
{
    return schemaWithDictionary(platform::parseJson(info));
}

QString KRSchema::description() const
{
    QStringList keys;
    for (const auto& field : fields)
        keys += field.key();
    return QStringLiteral("eptype:%1,dpid:%2,dptype:%3,dpmode:%4,fields:(%5),methods:%6,dpdesc:%7")
        .arg(epType, QString::number(dpId), dp_type, dp_mode, keys.join(", "), platform::textOf(methods),
             dp_desc);
}

}  // namespace model
