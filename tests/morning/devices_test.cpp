#include "morning.h"
#include "ui/kit/tablecell.h"

TEST_P(Morning, ListsHubsAsTheyAreNow)
{
    openPage("MyZuvoVC");
    tap("二楼主机");
    screen.drag({160, 400}, {160, 350}, 2s);
    sleep({.change =
               [this] {
                   home.call("setOnline", {{"accessId", otherHubAccessId}, {"online", false}});
               },
           .isSeen = [this] { return shows("离线"); },
           .reading = "/gw/search_gw"});
}

TEST_P(Morning, ListsTheFirmwareAsItIsNow)
{
    goAway();
    openPage("KRDeviceUpdateVC");
    sleep({.change =
               [this] {
                   home.call("leaveEndPoint", {{"hub", hub}, {"id", device("厨房开关")->epId()}});
               },
           .isSeen = [this] { return !shows("厨房开关") && !shows("加载失败"); },
           .reading = "/device/list_ep"});
}

TEST_P(Morning, ListsTheAlarmsOfTheNight)
{
    openDevice("烟雾报警");
    sleep({.change =
               [this] {
                   change("烟雾报警", 3, {{"Alarm", true}}), change("烟雾报警", 3, {{"Alarm", false}});
               },
           .isSeen = [this, before = texts().count("报警")] { return texts().count("报警") > before; },
           .reading = "/datapoint/list_data"});
}

TEST_P(Morning, ListsTheMessagesOfTheNight)
{
    openDevice("大门门磁");
    tap("最近消息");
    settle();
    const auto count = [this] { return all<ui::TableViewCell>().size(); };
    sleep({.change =
               [this] {
                   change("大门门磁", 1, {{"alarm", true}});
               },
           .isSeen = [count, before = count()] { return count() > before; },
           .reading = "/datapoint/list_data"});
}
