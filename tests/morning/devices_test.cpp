#include "morning.h"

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
