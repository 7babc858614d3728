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
