#include "platform/json.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Json, ReadsAndWritesAnyTopLevelValue)
{
    for (const QByteArray text : {R"({"a":[1,true,null,"x"],"b":{}})", "[]", "12", "1.5", "true", "null",
                                  R"("say \"hi\", 中文")", "9007199254740993"})
        EXPECT_EQ(writeJson(parseJson(text)), text);
    EXPECT_EQ(writeJson(parseJson(QByteArray("\xef\xbb\xbf {\"b\" : 1.0, \"a\":0.10} "))),
              R"({"a":0.1,"b":1})");
    EXPECT_EQ(parseJson(QByteArray("\xef\xbb\xbf"
                                   "12")),
              12);
    for (const QByteArray text : {"", " ", "1,2", "1],[2", "{", "nothing", "{\"a\":1}x", "\"\xff\xfe\""})
        EXPECT_TRUE(parseJson(text).isUndefined()) << text.constData();
}

TEST(Json, NamesTheLineOfAFault)
{
    JsonFault fault;
    parseJson(QByteArray("{\n\"a\": 1,\n\"b\": oops\n}"), &fault);
    EXPECT_EQ(fault.line, 3);
    EXPECT_FALSE(fault.text.isEmpty());
}

TEST(Json, RefusesHostileDepth)
{
    EXPECT_TRUE(parseJson(QByteArray("\xef\xbb\xbf").repeated(1000000) + "{}").isUndefined());
    EXPECT_TRUE(parseJson(QByteArray(5'000'000, '[')).isUndefined());
    EXPECT_TRUE(parseJson(QByteArray("{\"a\":").repeated(1'000'000)).isUndefined());
    EXPECT_TRUE(parseJson('"' + QByteArray(5'000'000, '[') + '"').isString());
}

TEST(Json, ConvertsAsPeersExpect)
{
    struct Case {
        QByteArray json;
        qint64 integer;
        double number;
        bool flag;
        QString text;
    };
    const Case cases[] = {
        {"true", 1, 1, true, "true"},
        {"false", 0, 0, false, "false"},
        {"\"12a\"", 12, 12, true, "12a"},
        {"\" -3.75 kWh\"", -3, -3.75, true, " -3.75 kWh"},
        {"\"YES\"", 0, 0, true, "YES"},
        {"\"no\"", 0, 0, false, "no"},
        {"\"inf\"", 0, 0, false, "inf"},
        {"\"99999999999999999999\"", std::numeric_limits<qint64>::max(), 1e20, true, "99999999999999999999"},
        {"1e300", std::numeric_limits<qint64>::max(), 1e300, true, "1e+300"},
        {"0.1", 0, 0.1, true, "0.1"},
        {"29.700000000000003", 29, 29.700000000000003, true, "29.7"},  // a sum of prices
        {"23.0", 23, 23, true, "23"},
        {"1577836800000", 1577836800000, 1577836800000, true, "1577836800000"},
        {"null", 0, 0, false, ""},
        {"[1]", 0, 0, false, "[1]"},
    };
    for (const auto& c : cases) {
        const auto value = parseJson(c.json);
        EXPECT_EQ(integerOf(value), c.integer) << c.json.constData();
        EXPECT_EQ(numberOf(value), c.number) << c.json.constData();
        EXPECT_EQ(boolOf(value), c.flag) << c.json.constData();
        EXPECT_EQ(textOf(value), c.text) << c.json.constData();
    }
}

TEST(Json, ReachesNestedValues)
{
    auto object = parseJson(QByteArray(R"({"a":{"b":[{"c":5}]},"packed":"{\"x\":1}"})")).toObject();
    EXPECT_EQ(valueAt(object, {"a", "b", "0", "c"}), 5);
    EXPECT_TRUE(valueAt(object, {"a", "b", "c", "d"}).isUndefined());
    EXPECT_EQ(objectOf(object["packed"])["x"], 1);
    setValueAt(object, {"a", "e", "f"}, true);
    setValueAt(object, {"a", "b"}, QJsonValue::Undefined);
    EXPECT_EQ(writeJson(object["a"]), R"({"e":{"f":true}})");
}
