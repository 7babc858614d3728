#include "model/devicetypes.h"

#include "support/screen.h"

#include <gtest/gtest.h>

using namespace model;

namespace {

constexpr int codes[] = {-2007,    101,      102,      1006,     10516,     10000000,  10000001,
                         10000002, 10020000, 10030000, 10030001, 10040000,  10050000,  10060000,
                         10060001, 10060002, 10070000, 10070001, 10080000,  10090000,  10090003,
                         10090004, 10100001, 10110000, 10110001, 10120000,  10120001,  10130001,
                         10150000, 10180000, 10180002, 11000000, 100000008, 100700003, 100700007};

}  // namespace

TEST(DeviceTypesTest, EveryTypeHasANameAPageAndItsIcons)
{
    const Screen screen;
    for (const int code : codes) {
        const bool hidden = code == 101;
        EXPECT_EQ(deviceNameForEpType(code).isEmpty(), hidden) << code;
        EXPECT_EQ(devicePageClassNameForEpType(code).isEmpty(), hidden) << code;
        for (const bool online : {false, true}) {
            const QString end = QString("%1_%2.png").arg(code).arg(int(online));
            EXPECT_EQ(deviceIconNameForEpType(code, online), "device_type_" + end);
            EXPECT_EQ(deviceListIconNameForEpType(code, online), "device_list_type_" + end);
        }
    }
    EXPECT_EQ(deviceIconNameForEpType(4711, true), "device_type_0.png");
    EXPECT_EQ(deviceListIconNameForEpType(4711, true), "device_list_type_0.png");
    EXPECT_FALSE(ui::Image::named("device_type_0.png").isNull());
    EXPECT_FALSE(ui::Image::named("device_list_type_0.png").isNull());
}

TEST(DeviceTypesTest, EveryTypeHasAPicture)
{
    const Screen screen;
    for (const int code : epTypes()) {
        EXPECT_NE(deviceIconNameForEpType(code, true), "device_type_0.png")
            << code << " needs a glyph among the \"devices\" of resources/pictures/pictures.json";
    }
}

TEST(DeviceTypesTest, NamesAndPages)
{
    const struct {
        int code;
        const char* name;
        const char* page;
    } cases[] = {
        {-2007, "滕海红外感应器", "THInfraredVC"}, {-1, "未知", "KRCommonController"},
        {0, "未知", "KRCommonController"},         {10180000, "移动多联感应器+", "KRCommonController"},
        {10180002, "DrevoPellik版", "PKMainVC"},   {100000008, "中原扫地机器人", "SweepRobotVC"},
    };
    for (const auto& [code, name, page] : cases) {
        EXPECT_EQ(deviceNameForEpType(code), name);
        EXPECT_EQ(devicePageClassNameForEpType(code), page);
        EXPECT_EQ(devicePageClassNameForEpTypeMode(code, 1), page);
    }
    EXPECT_EQ(devicePageClassNameForEpTypeMode(10090000, 0), "KRVideoListVC");
    EXPECT_EQ(devicePageClassNameForEpTypeMode(10090000, 1), "CameraSelectVC");
    EXPECT_EQ(devicePageClassNameForEpTypeMode(10090000, 2), "");
    EXPECT_EQ(irPageClassNameForKind(2), "IRTelevisionVC");
    EXPECT_EQ(irPageClassNameForKind(4), "");
}

TEST(DeviceTypesTest, ListsInWhichATypeAppears)
{
    const struct {
        bool (*question)(int);
        bool usual;
        std::vector<int> others;
    } cases[] = {
        {isSceneCapableEpType,
         true,
         {10000001, 10080000, 10100001, 10110001, 10120000, 10130001, 10150000, 10180000, 10180002}},
        {isSceneActionCapableEpType,
         true,
         {10000001, 10020000, 10080000, 10100001, 10110001, 10120000, 10130001, 10150000, 10180000,
          10180002}},
        {isLinkageConditionEpType, true, {10000002, 10060002, 10090000, 10090003, 10180002, 11000000}},
        {isTapTargetEpType,
         false,
         {10030000, 10030001, 10040000, 10050000, 10060000, 10060001, 10060002, 10070000, 10070001,
          100000008}},
        {isShakerEpType, false, {10180000}},
        {isPushSettingEpType, false, {10080000, 10110000, 10130001, 10180000}},
    };
    for (const auto& [question, usual, others] : cases) {
        std::vector<int> found;
        std::ranges::copy_if(codes, std::back_inserter(found),
                             [&](int code) { return question(code) != usual; });
        EXPECT_EQ(found, others);
        EXPECT_EQ(question(4711), usual);
    }
}
