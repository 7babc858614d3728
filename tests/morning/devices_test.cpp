#include "morning.h"

TEST_P(Morning, ListsHubsAsTheyAreNow)
{
    openPage("MyZuvoVC");
    sleep({.change =
               [this] {
                   home.call("setOnline", {{"accessId", otherHubAccessId}, {"online", false}});
               },
           .isSeen = [this] { return shows("离线"); },
           .reading = "/gw/search_gw"});
}
