#include "screens/openpage.h"
#include "support/application.h"

#include <gtest/gtest-spi.h>

using PagesByName = ApplicationTest;

TEST_F(PagesByName, MistakesFailTests)
{
    EXPECT_NONFATAL_FAILURE(ui::makePage("NoSuchVC"), "NoSuchVC");
    EXPECT_NONFATAL_FAILURE(ui::makePage("ZSSwitchVC", 5), "ZSSwitchVC takes");
    EXPECT_NONFATAL_FAILURE(ui::makePage("KRLoginVC", true), "KRLoginVC takes");
}

TEST_F(PagesByName, TypesWithoutAPageGetTheGenericOne)
{
    const auto device = std::make_shared<::home::KRDeviceInfo>();
    for (const auto& [type, mode] :
         {std::pair{10000000, 0}, {10000001, 0}, {10090004, 0}, {10090000, 1}, {101, 0}, {4711, 0}}) {
        device->epType = QString::number(type);
        EXPECT_EQ(screens::pageOfDevice(device, mode)->className(), "KRCommonController") << type;
    }
}

TEST_F(PagesByName, ADeviceOpensAgainAfterARestart)
{
    const std::weak_ptr before = openDevice("客厅开关").weak_from_this();
    restart();
    EXPECT_TRUE(before.expired());
    EXPECT_EQ(pageName(), "KRMainVC");
    tap("客厅开关");
    EXPECT_TRUE(reads("灯光3"));
    EXPECT_EQ(toasts(), QStringList());
}
