#include "gateway/parser/irpackage.h"
#include "platform/files.h"

#include <gtest/gtest.h>

using namespace parser;

TEST(IrPackages, AreReadByTheKindThatTheirFirstLineNames)
{
    IrPackage package({{"POWER.bin", "\x01\x02"}, {"rcs.txt", "POWER:=7"}, {"ac.txt", "FORMAT:HEX"}});
    struct Case {
        QByteArray config, code;
    };
    const QByteArray keyFile = "0102", table = "07", airConditioner = "110000008100820085008400860087020000";
    for (const auto& [config, code] : {Case{"AC\r\n", airConditioner},
                                       {"AC\r\nRCS", airConditioner},
                                       {"RCS", table},
                                       {"TV", keyFile},
                                       {"ac", keyFile},
                                       {"AC ", keyFile},
                                       {"\r\nAC", keyFile},
                                       {"", "none"}}) {
        package.add("config.txt", config);
        EXPECT_EQ(package.code({{"POWER", ""}}), code) << config.toStdString();
    }
    EXPECT_EQ(IrPackage().code({{"POWER", ""}}), "none");
    EXPECT_EQ(IrPackage({{"config.txt", "AC"}}).code({{"POWER", ""}}), "none");
}

TEST(IrPackages, JoinTheFilesOfKeysAndDigits)
{
    const IrPackage package({{"config.txt", "TV"},
                             {"POWER.bin", QByteArray("\x00\xff\x80", 3)},
                             {"CH1.bin", "\x11"},
                             {"CH0.bin", "\x10"},
                             {"CH5.bin", "\x15"}});
    EXPECT_EQ(package.code({{"POWER", ""}}), "00ff80");
    EXPECT_EQ(package.code({{"CH", "105"}}), "111015");
    // A digit without a file ends the channel; a key without one ends the code.
    EXPECT_EQ(package.code({{"CH", "1205"}, {"POWER", ""}}), "1100ff80");
    EXPECT_EQ(package.code({{"CH", "1"}, {"MUTE", ""}, {"POWER", ""}}), "11");
    EXPECT_EQ(package.code({}), "");
}

TEST(IrPackages, FindAValueInTheTable)
{
    IrPackage package({{"config.txt", "RCS"}});
    struct Case {
        QByteArray table, value, code;
    };
    for (const auto& [table, value, code] : {Case{"KEY:POWER=3;MUTE=5", "MUTE", "05"},
                                             {"KEY:VOLUP=1;CHUP=2;UP=3;UPPER=4", "UP", "03"},
                                             {"KEY:UPPER=4;UP=3\r\n", "UP", "03"},
                                             {"KEY:KEY_OK=6", "OK", "06"},
                                             {"KEY:POWER=3", "MUTE", "none"},
                                             {"KEY:POWER=", "POWER", "none"},
                                             {"KEY:POWER", "POWER", "none"},
                                             {"NAME:POWER=3", "POWER", "none"},
                                             {"POWER=3", "POWER", "none"}}) {
        package.add("rcs.txt", table);
        EXPECT_EQ(package.code({{"KEY", value}}), code) << table.toStdString();
    }
}

TEST(IrPackages, NeverLeadOutOfTheirFolder)
{
    const IrPackage package({{"config.txt", "TV"}, {"SECRET.bin", "\x01"}, {"inner/config.txt", "TV"}});
    command command;
    for (const QByteArray name : {"../SECRET", "/etc/../SECRET"}) {
        command_set(command, name, "");
        EXPECT_EQ(protocol_parse_command(package.path("inner"), command), QByteArray()) << name.toStdString();
        command.pairs.clear();
    }
}

TEST(IrPackages, HoldTrialCodesThatAreSentAsStored)
{
    const IrPackage package;
    platform::writeFile(package.path("Test.bin"), "\x01\x02");
    EXPECT_EQ(protocol_read_file(package.path("Test.bin")), "\x01\x02");
    EXPECT_EQ(protocol_read_file(package.path("Confirm.bin")), std::nullopt);
}

TEST(IrPackages, AreRefusedWithoutAProperOrderOfBits)
{
    const IrPackage package({{"config.txt", "TV"}, {"OK.bin", "\x01"}});
    EXPECT_EQ(package.code({{"OK", ""}}), "01");
    for (const QJsonArray& order :
         {QJsonArray{}, {0, 1, 2}, {0, 1, 2, 3, 4, 5, 6, 6}, {0, 1, 2, 3, 4, 5, 6, 8}}) {
        platform::changeSetting("ir.bitOrder", order);
        EXPECT_EQ(package.code({{"OK", ""}}), "none");
    }
    platform::loadSettings();
}

TEST(IrCommand, KeepsThePlaceOfAReplacedName)
{
    command inner, command;
    command_set(inner, "A", "1");
    command_set(command, "KEY", "ON");
    command_set(command, "TEMP", "25");
    command_set(command, "KEY", "OFF");
    command_set(command, {"INNER", {}, {inner}});
    ASSERT_EQ(command.pairs.size(), 3u);
    EXPECT_EQ(command_find(command, "KEY"), 0);
    EXPECT_EQ(command_get(command, "KEY"), "OFF");
    EXPECT_EQ(command_get(command, "key"), std::nullopt);
    EXPECT_EQ(command_get(command.pairs[2].inner[0], "A"), "1");
}
