#include "model/schema.h"

#include "platform/files.h"
#include "platform/json.h"
#include "support/folder.h"

#include <gtest/gtest.h>

using namespace model;
using Kind = KRField::Kind;

namespace {

QJsonObject json(const char* text)
{
    return platform::parseJson(QByteArray(text)).toObject();
}

QString commandOf(KRField field, const QString& level)
{
    field.level = level;
    return field.cmd();
}

// The application's lists as a test wants them.
struct SchemaTest : testing::Test {
    QTemporaryDir folder;

    SchemaTest() { platform::setResourcesFolder(folder.path()); }
    ~SchemaTest() override { platform::setResourcesFolder({}); }

    void list(const QString& name, const QByteArray& content)
    {
        platform::writeFile(folder.filePath(name + ".json"), content);
    }
    static std::optional<KRSchema> build(int dpId, const char* fields)
    {
        const auto info =
            QByteArray(R"({"dp_type":"obj","dp_mode":"rw","dp_desc":"d","dp_schema":{"fields":)") + fields +
            R"(,"methods":{"m":"get"}}})";
        return KRSchema::schemaWithDictionary(QString::fromUtf8(info), KRSchema::customInfoFromDp(dpId, "7"));
    }
};

}  // namespace

TEST(FieldTest, WritesCommands)
{
    KRField value(Kind::KRValueField, "light",
                  json(R"({"type":"value","min":0,"max":100,"step":1,"unit":"%"})"));
    EXPECT_EQ(value.max, 100);
    EXPECT_EQ(value.unit, "%");
    const std::pair<double, const char*> numbers[] = {{42, R"({"light":42})"},
                                                      {-3, R"({"light":-3})"},
                                                      {0.5, R"({"light":0.5})"},
                                                      {5000000, R"({"light":5000000})"}};
    for (const auto& [number, cmd] : numbers) {
        value.value = number;
        EXPECT_EQ(value.cmd(), cmd);
    }

    KRField text(Kind::KRStringField, "url", {});
    EXPECT_EQ(text.cmd(), R"({"url":""})");
    text.string = "http://中文/";
    EXPECT_EQ(text.cmd(), R"({"url":"http://中文/"})");
    text.string = R"(x","sw":true,"y":"\)";
    EXPECT_EQ(platform::parseJson(text.cmd()), QJsonValue(QJsonObject{{"url", text.string}}));

    EXPECT_EQ(KRField(Kind::KRBoolField, "sw", {}).cmd(), "");
    EXPECT_EQ(KRField(Kind::KRFileField, "photo", {}).cmd(), "");
    EXPECT_EQ(KRField(Kind::KRTriggerField, "go", {}).cmd(), R"({"go":""})");
    EXPECT_EQ(KRField(Kind::BoolTrigger, "go", {}, json(R"({"value":false})")).cmd(), R"({"go":false})");
    EXPECT_EQ(KRField(Kind::BoolTrigger, "go", {}, json(R"({"value":true})")).cmd(), R"({"go":true})");
    EXPECT_EQ(KRField(Kind::ValueTrigger, "go", {}, json(R"({"value":3})")).cmd(), R"({"go":3})");
}

TEST(FieldTest, NamesTheLevelsOfAFactor)
{
    const KRField plain(Kind::KRFactorField, "mode", json(R"({"level":["a","b"]})"));
    EXPECT_EQ(plain.levels(), QStringList({"a", "b"}));
    EXPECT_EQ(commandOf(plain, "b"), R"({"mode":"b"})");
    EXPECT_EQ(plain.levelFromReal("b"), "b");

    const KRField named(Kind::KRFactorField, "mode", {}, json(R"({"10":"高","1":"低","2":"中"})"));
    EXPECT_EQ(named.levels(), QStringList({"低", "中", "高"}));
    EXPECT_EQ(commandOf(named, "低"), R"({"mode":"1"})");
    EXPECT_EQ(commandOf(named, "?"), "");
    EXPECT_EQ(named.levelFromReal(10), "高");
    EXPECT_EQ(named.levelFromReal(11), "");

    const KRField flag(Kind::BoolFactor, "sw", {}, json(R"({"true":"打开","false":"关闭"})"));
    EXPECT_EQ(flag.levels(), QStringList({"打开", "关闭"}));
    EXPECT_EQ(commandOf(flag, "打开"), R"({"sw":true})");
    EXPECT_EQ(commandOf(flag, "关闭"), R"({"sw":false})");
    EXPECT_EQ(flag.levelFromReal("true"), "打开");
    EXPECT_EQ(flag.levelFromReal(false), "关闭");
    EXPECT_EQ(flag.realFromLevel("?"), false);
}

TEST(FieldTest, FindsTheLevelOfANumber)
{
    const KRField field(Kind::ValueFactor, "rh", {}, json(R"({
        "high": {"method": ">", "max": 80}, "low": {"method": "<", "min": 30},
        "middle": {"method": "[]", "min": 31, "max": 79}, "odd": {"method": "?", "max": 200}, "none": 5})"));
    const std::pair<int, const char*> values[] = {{-5, "low"},    {30, "low"},  {31, "middle"},
                                                  {79, "middle"}, {80, "high"}, {200, "high"}};
    for (const auto& [value, level] : values)
        EXPECT_EQ(field.levelFromReal(value), level) << value;
    const std::pair<const char*, const char*> commands[] = {{"low", R"({"rh":30})"},
                                                            {"middle", R"({"rh":55})"},
                                                            {"high", R"({"rh":80})"},
                                                            {"odd", R"({"rh":0})"},
                                                            {"?", R"({"rh":0})"}};
    for (const auto& [level, cmd] : commands)
        EXPECT_EQ(commandOf(field, level), cmd);

    const KRField exact(Kind::ValueFactor, "n", {}, json(R"({"a": {"method": "=", "min": 1, "max": 2},
        "b": {"method": "[]", "min": 5, "max": 6}})"));
    EXPECT_EQ(exact.levelFromReal(1), "");
    EXPECT_EQ(exact.levelFromReal(2), "a");
    EXPECT_EQ(exact.realFromLevel("b"), 5);
}

TEST_F(SchemaTest, TakesTheKindsOfTheCloudsTypes)
{
    const auto schema = build(1, R"({"a":{"type":"value"},"b":{"type":"boolean"},"c":{"type":"string"},
        "d":{"type":"factor","level":["x"]},"e":{"type":"trigger"}})");
    ASSERT_TRUE(schema);
    std::vector<Kind> kinds;
    for (const auto& field : schema->fields) {
        kinds.push_back(field.kind());
        EXPECT_EQ(field.desc, field.key());
    }
    EXPECT_EQ(kinds, std::vector({Kind::KRFactorField, Kind::BoolFactor, Kind::KRValueField,
                                  Kind::KRStringField, Kind::KRTriggerField}));
    EXPECT_EQ(schema->fields[1].levels(), QStringList({"打开", "关闭"}));
    EXPECT_EQ(schema->description(),
              R"(eptype:7,dpid:1,dptype:obj,dpmode:rw,fields:(d, b, a, c, e),methods:["get"],dpdesc:d)");
    EXPECT_TRUE(KRSchema::schemaWithJson(R"({"dp_type":"obj","dp_schema":{}})"));

    EXPECT_FALSE(build(1, R"({"a":{"type":"value"},"b":{"type":"colour"}})"));
    EXPECT_TRUE(build(1, "null")->fields.empty());
    EXPECT_FALSE(KRSchema::schemaWithDictionary(json(R"({"dp_type":"file","dp_schema":{}})")));
    EXPECT_FALSE(KRSchema::schemaWithDictionary(json(R"({"dp_type":"obj","dp_schema":"none"})")));
}

TEST_F(SchemaTest, FollowsTheApplicationsLists)
{
    list("CustomDpName", R"({"7":{"1":"风速","2":"模式"}})");
    list("CustomFactor", R"({"7":{"2":{"1":"低"},"3":{"1":"低"}}})");
    list("Value2Trigger", R"({"7":{"3":{"value":3}}})");
    const auto only = [](int dpId) { return build(dpId, R"({"x":{"type":"value"}})")->fields.at(0); };
    EXPECT_EQ(only(1).kind(), Kind::KRValueField);
    EXPECT_EQ(only(1).desc, "风速");
    EXPECT_EQ(commandOf(only(2), "低"), R"({"x":"1"})");
    EXPECT_EQ(only(3).kind(), Kind::ValueTrigger);
    EXPECT_EQ(only(3).desc, "x");
    EXPECT_EQ(only(3).cmd(), R"({"x":3})");
    EXPECT_EQ(dpList("CustomDpName", "8"), QJsonObject());
}

// Whatever the lists name can be shown, and what is chosen there comes back from the device as the same
// level.
TEST(DpListsTest, HoldLevelsThatComeBack)
{
    int levels = 0;
    for (const auto* epType :
         {"-2007", "10000002", "10020000", "10040000", "10060000", "10060001", "10060002", "10100001",
          "10110000", "10110001", "10130001", "10150000", "10180000", "11000000", "100000008"}) {
        const auto names = dpList("CustomDpName", epType).keys();
        EXPECT_FALSE(names.isEmpty()) << epType;
        for (const auto& dp : names) {
            const auto custom = KRSchema::customInfoFromDp(dp.toInt(), epType);
            if (!custom.fieldRef)
                continue;
            const KRField field(*custom.fieldRef, "key", {}, custom.info);
            EXPECT_NE(field.isFactor(), field.isTrigger());
            for (const auto& level : field.levels()) {
                EXPECT_EQ(field.levelFromReal(field.realFromLevel(level)), level)
                    << epType << " " << dp.toStdString();
                ++levels;
            }
        }
    }
    EXPECT_GT(levels, 50);
}
