#include "platform/phone.h"
#include "support/application.h"
#include "support/timeofday.h"
#include "ui/kit/tableview.h"
#include "ui/pages/jjnavigationcontroller.h"

// Messages, alarms and clips that were read stay there without a network, and are said to be from earlier.
TEST_F(ApplicationTest, WhatWasReadOfTheDevicesPastOutlivesTheNetwork)
{
    const auto open = [this](const QString& name) {
        stack().popToMain(false);
        openDevice(name);
        if (name == "大门门磁")
            tap("最近消息");
        settle();
        picture("past of " + name);
        return all<ui::TableView>().last()->numberOfRows(0);
    };
    startAtHome();
    std::map<QString, int> records{{"大门门磁", 0}, {"烟雾报警", 0}, {"车库摄像头", 0}};
    for (auto& [name, count] : records)
        EXPECT_GT(count = open(name), 0) << name.toStdString();

    passTime(home, 5min);
    for (const char* line : {"https", "mqtt"})
        home.setGate(line, {.refuse = true});
    for (const auto network : {platform::Reachability::WiFi, platform::Reachability::None}) {
        setReachability(network);
        for (const auto& [name, count] : records) {
            EXPECT_EQ(open(name), count) << name.toStdString();
            EXPECT_TRUE(shows("加载失败")) << name.toStdString();
        }
    }
}
