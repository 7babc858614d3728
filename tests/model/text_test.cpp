#include "model/text.h"

#include "model/codes.h"
#include "model/dates.h"
#include "model/paths.h"
#include "model/reading.h"
#include "model/sparserows.h"

#include <gtest/gtest.h>

using namespace model;

TEST(TextTest, Addresses)
{
    EXPECT_EQ(urlEncode("a b&c/中"), "a%20b%26c%2F%E4%B8%AD");
    EXPECT_EQ(urlEncode("-._~\"%"), "-._~%22%25");
    EXPECT_EQ(urlDecode("a%20b%26c%2F%E4%B8%AD+"), "a b&c/中+");
    EXPECT_EQ(urlDecode("a%E4%B8"), "") << "it ends inside a character";
    EXPECT_EQ(addQueryStringToUrl("http://h/p", {{"a", "x y"}, {"b&", 3}}), "http://h/p?a=x%20y&b%26=3");
    EXPECT_EQ(addQueryStringToUrl("http://h/p?q=1", {{"a", "中"}, {"b", true}}),
              "http://h/p?q=1&a=%E4%B8%AD&b=true");
    EXPECT_EQ(addQueryStringToUrl("http://h/p", {}), "http://h/p");
}

TEST(TextTest, Widths)
{
    EXPECT_EQ(bytes("ab中"), 4);
    EXPECT_EQ(bytes("一"), 2);
    const struct {
        const char* text;
        int limit;
        const char* start;
    } cases[] = {{"ab中c", 3, "ab"}, {"ab中c", 4, "ab中"}, {"ab中c", 5, "ab中c"}, {"ab中c", 50, "ab中c"},
                 {"ab中c", 0, ""},   {"", 3, ""},          {"a😀b", 2, "a"},      {"a😀b", 3, "a😀"}};
    for (const auto& [text, limit, start] : cases)
        EXPECT_EQ(substringNum(text, limit), start) << text << limit;
}

TEST(TextTest, Kinds)
{
    const struct {
        bool (*question)(const QString&);
        QStringList yes, no;
    } cases[] = {
        {containsChinese, {"a中b", "丁"}, {"", "abc", "一", "，"}},
        {isBlank, {"", " _ ", "(null)", "_(null) "}, {"a", "0"}},
        {isNumber, {"", "0123"}, {"1a", "-1", "１"}},
        {isPhoneNumber,
         {"13812345678", "15812345678", "010-12345678", "07551234567"},
         {"170123", "12345", "138123456789a", ""}},
        {isDirectory, {"a/b", ""}, {"a/b.c"}},
        {isImageName, {"a.png", "b.c.jpg"}, {"a.PNG", "png", "a.gif"}},
    };
    for (const auto& [question, yes, no] : cases) {
        for (const auto& text : yes)
            EXPECT_TRUE(question(text)) << text.toStdString();
        for (const auto& text : no)
            EXPECT_FALSE(question(text)) << text.toStdString();
    }
    EXPECT_TRUE(hasSubString("ab", "b"));
    EXPECT_FALSE(hasSubString("ab", ""));
    EXPECT_EQ(dialerDigitalString("12-ab Z"), "12229");
    EXPECT_EQ(dialerDigitalString("dgjmptw中"), "3456789");
}

TEST(PathsTest, NodesAndNames)
{
    for (const auto& [path, sub] : {std::pair("dir/", "/f"), {"dir", "/f"}, {"dir/", "f"}, {"dir", "f"}}) {
        EXPECT_EQ(appendSubPath(path, sub), "dir/f");
        EXPECT_EQ(appendSuperPath(sub, path), "dir/f");
    }
    const QString path = "a/b/c.jpg";
    const std::pair<QString, const char*> cases[] = {
        {nodeAtIndex(path, 0), "c.jpg"},
        {nodeAtIndex(path, 2), "a"},
        {nodeAtIndex(path, 3), ""},
        {replaceNodeAtIndex(path, 1, "x"), "a/x/c.jpg"},
        {replaceNodeAtIndex(path, 3, "x"), ""},
        {removeNodeAtIndex(path, 0), "a/b"},
        {removeNodeAtIndex(path, 3), ""},
        {fileName(path), "c.jpg"},
        {fileName("a/b"), ""},
        {simplePath(path), "a/b"},
        {simplePath("a/b"), "a/b"},
        {stringByTrimmingLastPathSufix("a/b//"), "a/b/"},
        {stringByTrimmingSufixName("a.b.jpg"), "a.b"},
        {stringByTrimmingSufixName("a"), "a"},
        {stringByAddingFileName("snap", "jpg"), "snap.jpg"},
        {stringByAddingFileName("snap.png", "jpg"), "snap.png"},
        {sectionWithIndex("a_b", 1), "b"},
        {sectionWithIndex("a_b", 2), ""},
        {addSection("a", "b"), "a_b"},
        {addSection("a", {}), "a"},
        {stringbyTrimmingSeparator("a_(null)_b"), "ab"},
    };
    for (const auto& [result, expected] : cases)
        EXPECT_EQ(result, expected);
}

TEST(DatesTest, TellsHowLongAgo)
{
    const auto at = [](const char* text) { return QDateTime::fromString(text, "yyyy-MM-dd HH:mm:ss"); };
    const auto now = at("2016-03-01 10:05:30");
    const struct {
        const char* date;
        const char* text;
        const char* relative;
    } cases[] = {
        {"2016-03-01 10:05:30", "1秒前", "刚刚"},
        {"2016-03-01 10:05:10", "20秒前", "20秒前"},
        {"2016-03-01 10:04:50", "40秒前", "40秒前"},
        {"2016-03-01 10:04:20", "1分钟前", "1分钟前"},
        {"2016-03-01 09:50:00", "15分钟前", "15分钟前"},
        {"2016-03-01 09:05:00", "今天 09:05", "1小时前"},
        {"2016-03-01 10:05:31", "今天 10:05", "-1秒前"},
        {"2016-02-29 23:59:00", "昨天 23:59", "10小时前"},
        {"2016-02-29 07:05:30", "昨天 07:05", "昨天"},
        {"2016-02-28 10:05:30", "2月28日 10:05", "前天"},
        {"2016-02-01 10:05:31", "2月1日 10:05", "28天前"},
        {"2016-02-01 10:05:30", "2月1日 10:05", "1月前"},
        {"2015-12-31 23:00:00", "2015年12月31日 23:00", "2月前"},
        {"2014-03-01 10:05:30", "2014年3月1日 10:05", "2年前"},
        {"2016-03-02 09:00:00", "3月2日 09:00", "-22小时前"},
    };
    for (const auto& [date, text, relative] : cases) {
        EXPECT_EQ(dateStringFromNSDate(at(date), now), text);
        EXPECT_EQ(relativeDateStringFromNSDate(at(date), now), relative) << date;
        EXPECT_EQ(dateStringFromNSDate(at(date).toUTC(), now), text);
    }
    EXPECT_EQ(dateStringFromNSDate(at("2016-03-01 09:59:50"), at("2016-03-01 10:00:10")), "1分钟前");
    EXPECT_EQ(dateStringFromLLDate(now.toMSecsSinceEpoch()), "2016年3月1日 10:05");
    EXPECT_EQ(relativeDateStringFromLLDate(platform::timeOfDay().addSecs(-7300).toMSecsSinceEpoch()),
              "2小时前");
    EXPECT_EQ(weekday(QDateTime::fromString("2016-02-28T15:59:59Z", Qt::ISODate)), "星期日");
    EXPECT_EQ(weekday(QDateTime::fromString("2016-02-28T16:00:00Z", Qt::ISODate)), "星期一");
}

TEST(DatesTest, TimeZones)
{
    const struct {
        int offset;
        const char* format;
        int index;
    } cases[] = {{8 * 3600, "+0800", 20}, {10 * 3600, "+1000", 22}, {-5 * 3600, "-0500", 7},
                 {0, "-0000", 12},        {19800, "+0500", 17},     {-12600, "-0300", 9}};
    for (const auto& [offset, format, index] : cases) {
        EXPECT_EQ(KRTimeZone::serverTimeZoneFormat(offset), format);
        EXPECT_EQ(KRTimeZone::currentTimeZone(offset), index);
    }
}

TEST(CodesTest, Base64)
{
    EXPECT_EQ(KRBase64::encodeBase64String("中a"), "5LitYQ==");
    EXPECT_EQ(KRBase64::decodeBase64String("5LitYQ=="), "中a");
    for (const auto* wrong : {"5LitYQ", "5Li*", "YeS4"})  // no padding, no Base64, no UTF-8
        EXPECT_EQ(KRBase64::decodeBase64String(wrong), "") << wrong;
}

TEST(CodesTest, HexadecimalGroups)
{
    using namespace KRBinary2Int;
    EXPECT_EQ(data2Str(QByteArray("\x0a\xff\x00", 3)), "0aff00");
    EXPECT_EQ(hexStr2Int("aF1"), 0xaf1u);
    EXPECT_EQ(hexStr2Int("1g0"), 0x100u);
    EXPECT_EQ(hexStr2Int("12f000000000000001"), 0xf000000000000001u);
    EXPECT_EQ(byteTo2Str('\x0a') + byteTo2Str('\xff'), "0aff");
    const auto groups = hexStr2Data16("12345");
    EXPECT_EQ(groups.toHex(), "34120500");
    EXPECT_EQ(transferData16SwitchBig(groups).toHex(), "12340005");
    EXPECT_EQ(transferData16SwitchBig(groups.left(3)).toHex(), "12340005");
    EXPECT_EQ(transferData16SwitchBigWithoutFill(groups.left(3)).toHex(), "123405");
    EXPECT_EQ(hexStr2Data16(""), QByteArray());
    EXPECT_EQ(addSeperator("12345678 9"), "1234 5678 9");
    EXPECT_EQ(addSeperator("1234"), "1234");
    EXPECT_EQ(trimString("1234 5678"), "12345678");
}

TEST(TextTest, Readings)
{
    const std::pair<QJsonValue, const char*> cases[] = {
        {24.6f, "24.6"}, {24, "24"},        {24.04, "24"},
        {-0.04, "0"},    {-12.35, "-12.4"}, {"24.600000381469727", "24.6"},
        {"24.0", "24"},  {"--", "--"},      {"", ""},
        {{}, ""},        {"nan", "nan"}};
    for (const auto& [value, text] : cases)
        EXPECT_EQ(readingText(value), text);
}

TEST(SparseRowsTest, FillAnyPlace)
{
    JJArray<char> rows;
    const auto text = [&] {
        std::string text;
        for (int i = 0; i < rows.count(); ++i)
            text += rows.objectAtIndex(i).value_or('.');
        return text;
    };
    const struct {
        char row;
        int index;
        const char* after;
    } steps[] = {{'o', 3, "...o"}, {'p', 1, ".p.o"}, {'q', 3, ".p.qo"}, {'r', 6, ".p.qo.r"}};
    for (const auto& [row, index, after] : steps) {
        rows.inserObject(row, index);
        EXPECT_EQ(text(), after);
    }
    rows.removeObject('p');
    rows.addObject('s');
    EXPECT_EQ(text(), "..qo.rs");
}
