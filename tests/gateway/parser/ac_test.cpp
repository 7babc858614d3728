#include "gateway/parser/irpackage.h"
#include "gateway/protocol/tlv.h"

#include <gtest/gtest.h>

#include <random>

namespace {

const std::vector<std::pair<QByteArray, QByteArray>> state = {
    {"KEY", "TEMPUP"}, {"FAN", "LOW"}, {"MODE", "COOL"}, {"TEMP", "25"}, {"POWER", "ON"}, {"MAXTEMP", "30"}};

// The lines as a file: each ended by a line end.
QByteArray lines(const QByteArray& text)
{
    return QByteArray(text).replace("\n", "\r\n");
}

QByteArray spaceless(const QByteArray& text)
{
    return QByteArray(text).replace(' ', "");
}

// The packed bits and their number, like "a5f0 12"; or "none".
QByteArray dataOf(const QByteArray& code)
{
    if (code == "none")
        return code;
    const auto plain = QByteArray::fromHex(code);
    const byte_view all(reinterpret_cast<const std::uint8_t*>(plain.data()), std::size_t(plain.size()));
    tlv_reader items(all.subspan(4), 1, 1);
    QByteArray bits;
    for (tlv_item each; items.next(each);) {
        if (each.tag == 134)
            bits = QByteArray(reinterpret_cast<const char*>(each.value.data()), qsizetype(each.value.size()));
        else if (each.tag == 135)
            return bits.toHex() + ' ' + QByteArray::number(each.number());
    }
    return "none";
}

}  // namespace

TEST(AirConditionerCode, HoldsTimingsBitsAndSeparators)
{
    const IrPackage package({{"config.txt", "AC"},
                             {"ac.txt", lines("delay:300\nrepeatcount:2\nrepeatdelay:40\n"
                                              "head:1:9000;0:4500\nseparation:0:25000\nseparation:1:1;0:2\n"
                                              "tail:1:600\nlog1:1:560;0:1690\nlog0:1:560;0:560\n"
                                              "FORMAT:HEX\nSEQUENCE:NORMAL\n"
                                              "POWER:ON=1;OFF=0\nTEMP:24=8;25=9\nSEPARATION_FLAG:\n"
                                              "RESERVED:A5F\nSEPARATION_FLAG:\nBINRESERVED:101\n"
                                              "SEPARATION_FLAG:\n")}});
    EXPECT_EQ(package.code(state),
              spaceless("37 2c0228"          // length; the low bytes of delay, repeat count, repeat delay
                        "8104 a3281194"      // head
                        "8202 8258"          // tail
                        "8305 08 2710 3a98"  // after 8 bits, a pause that takes two timings
                        "8305 14 8001 0002"  // after 20
                        "8305 17 8001 0002"  // after 23: the last separation again
                        "8504 8230 069a"     // a 1
                        "8404 8230 0230"     // a 0
                        "8603 19a5fa"        // 0001 1001 1010 0101 1111 101
                        "8702 0017"));
}

TEST(AirConditionerCode, LeavesOutWhatTheFileDoesNotGive)
{
    struct Case {
        QByteArray description, code;
    };
    IrPackage package({{"config.txt", "AC"}});
    const QByteArray tooLong = QByteArray("1:1;").repeated(128);
    for (const auto& [description, code] : {
             Case{"head:\ntail:\nlog1:\nlog0:", "110000008100820085008400860087020000"},
             {"head\ntail\nlog1\nlog0", "09000000860087020000"},
             {"log1", "0f000000810082008400860087020000"},
             {"head:1:1;5;0:2", "15000000810480010002820085008400860087020000"},
             // A separator without any timings is left out, a list that is too long leaves no code.
             {"FORMAT:HEX\nRESERVED:12\nSEPARATION_FLAG:\nRESERVED:34",
              "1300000081008200850084008602123487020010"},
             {"head:" + tooLong, "none"},
             {"FORMAT:HEX\nRESERVED:" + QByteArray(512, '1'), "none"},
         }) {
        package.add("ac.txt", lines(description));
        EXPECT_EQ(package.code(state), code) << description.left(80).toStdString();
    }
}

TEST(AirConditionerCode, FollowsTheRulesOfItsLines)
{
    const IrPackage::Files tables = {
        {"combine.txt", lines("COOL=33\nCOOL_HIGH=11\nCOOL_LOW=22")},
        {"change1.txt", lines("STATUS:00\nVALUE:1F\nRULE:INCREMENT\nMODE:COOL=01")},
        {"change2.txt", lines("STATUS:00\nVALUE:10\nRULE:DECREMENT\nMODE:COOL=02")},
        {"change3.txt", lines("STATUS:0;1\nVALUE:0FFF\nRULE:INCREMENT\nTEMP:25=1\nCHOICE:FAN:LOW=2")},
        {"change4.txt", lines("STATUS:0;0\nVALUE:10\nRULE:INCREMENT\nMODE:COOL=1")},
        {"change5.txt", lines("STATUS:00\nVALUE:aB\nRULE:OTHER\nCHANGE1:")},
        {"change6.txt", lines("STATUS:0\nVALUE:10\nRULE:INCREMENT\nTEMP:24=1;26=3")},
        {"xor1.txt", lines("MODE:COOL=1A\nFAN:LOW=3F")},
        {"xor2.txt",
         lines("COMBINE:MODE_FAN\nTEMP:16=1\nCHOICE:FAN:HIGH=1\nTEMP:25=9\nSWING:ON=1\nMODE:COOL=4")},
        {"xor3.txt", lines("MODE:COOL=5;\nFAN:LOW=-5-")},
    };
    IrPackage package(tables);
    package.add("config.txt", "AC");
    struct Case {
        QByteArray rules, data;
    };
    for (const auto& [rules, data] : {
             // Digits make bits in pairs; the last one alone makes four.
             Case{"RESERVED:1A\nRESERVED:3", "1a30 12"},
             {"SEQUENCE:REVERSE\nRESERVED:1A3", "58c0 12"},
             {"RESERVED:1\nRESERVED:2\nBINRESERVED:1\nRESERVED:FG", "128780 17"},
             {"RESERVED:12\nSEPARATION_FLAG\nRESERVED:34", "1234 16"},
             {"POWER:OFF=0;ON=7", "70 4"},
             {"KEY:TEMPUPPER=1;TEMPUP=2", "20 4"},
             {"TEMP:24=1;25=2;25=3", "20 4"},
             // What the command doesn't tell ends the reading; a value that the package lacks leaves no code.
             {"RESERVED:1\nSWING:ON=1\nRESERVED:2", "10 4"},
             {"RESERVED:1\n\nRESERVED:2", "10 4"},
             {"RESERVED:1\nPOWER:OFF=1\nRESERVED:2", "none"},
             {"RESERVED:1\nTEMP:16=1\nRESERVED:2", "none"},
             {"COMBINE:FAN_MODE", "none"},
             {"CHANGE6:", "none"},
             {"COMBINE:MODE_FAN", "22 8"},
             {"COMBINE:MODE_SWING_FAN", "33 8"},
             {"COMBINE9:MODE_FAN\nRESERVED:1", " 0"},
             {"CHANGE1:", "20 8"},
             {"CHANGE2:", "0e 8"},
             {"CHANGE3:", "1010 16"},
             {"CHANGE4:\nRESERVED:1", " 0"},
             {"CHANGE5:", "ab 8"},
             {"CHOICE:FAN:HIGH=1|TEMP:16=2|CHANGE4:|COMBINE:MODE_FAN|FAN:LOW=3", "22 8"},
             {"CHOICE:FAN:HIGH=1", "none"},
             {"CHOICE:FAN:HIGH=1|SWING:ON=1", " 0"},
             {"XOR1:", "70 4"},
             {"XOR2:", "90 4"},
             {"XOR3:", "00 4"},
             {"XOR9:\nRESERVED:1", " 0"},
             // A special case makes the whole code, unless it doesn't apply.
             {"SPECIAL:KEY_TEMPUP:12;3_4\nRESERVED:F", "1234 16"},
             {"SPECIAL:KEY_TEMP:12\nSPECIAL:SWING_ON:12\nSPECIAL:KEY_TEMPUP\nSPECIAL:KEY:1\nRESERVED:F",
              "f0 4"},
         }) {
        package.add("ac.txt", lines("FORMAT:HEX\n" + rules));
        EXPECT_EQ(dataOf(package.code(state)), data) << rules.toStdString();
    }
    package.add("ac.txt", lines("FORMAT:DECIMAL\nRESERVED:18\nSEPARATION_FLAG:\nRESERVED:257x\nRESERVED:-1"));
    EXPECT_EQ(dataOf(package.code(state)), "120001ff 32");
    package.add("ac.txt", lines("FORMAT:OTHER\nRESERVED:18"));
    EXPECT_EQ(dataOf(package.code(state)), " 0");
    package.add("ac.txt", lines("FORMAT:HEX\nRESERVED:1\nCHOICE:TEMP:25=1|POWER:ON=2\nRESERVED:3"));
    EXPECT_EQ(dataOf(package.code({{"POWER", "ON"}})), "10 4");
}

TEST(AirConditionerCode, EndsWhenTablesReferToThemselves)
{
    const QByteArray many = QByteArray("CHANGE:\r\nCHOICE:CHANGE:|XOR:\r\n").repeated(50);
    IrPackage package({{"config.txt", "AC"}, {"change.txt", many}, {"xor.txt", many}});
    for (const QByteArray rule : {"CHANGE:", "XOR:", "CHOICE:CHANGE:"}) {
        package.add("ac.txt", "FORMAT:HEX\r\nRESERVED:12\r\n" + rule);
        EXPECT_NE(package.code(state), "none") << rule.toStdString();
    }
}

// Files of random pieces of the language, and of random bytes, end in a code or none.
TEST(AirConditionerCode, BearsAnyFile)
{
    const QByteArrayList words = {
        "delay",  "head",   "separation", "tail",  "log1",     "log0", "FORMAT:HEX",
        "FORMAT", "TEMP",   "SEQUENCE",   "25",    "SPECIAL",  "KEY",  "SEQUENCE:REVERSE",
        "MODE",   "COOL",   "RESERVED",   "ON",    "COMBINE",  "XOR",  "SEPARATION_FLAG",
        "CHANGE", "CHOICE", "STATUS",     "VALUE", "RULE",     "0",    "RULE:INCREMENT",
        "FF",     "_",      ";",          ":",     "=",        "|",    "BINRESERVED",
        "\r\n",   "\r\n",   "\r\n",       ":",     "99999999", "\xff"};
    std::mt19937 random(7);
    const auto below = [&random](qsizetype end) { return qsizetype(random() % quint64(end)); };
    IrPackage package({{"config.txt", "AC"}});
    int codes = 0;
    for (int round = 0; round < 200; ++round) {
        for (const QString name : {"ac.txt", "combine.txt", "change.txt", "xor.txt"}) {
            QByteArray text;
            for (auto left = below(80); left > 0; --left)
                text += round % 10 == 0 ? QByteArray(1, char(random())) : words[below(words.size())];
            package.add(name, text);
        }
        codes += package.code(state) != "none";
    }
    EXPECT_GT(codes, 150);
}
