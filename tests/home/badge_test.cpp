#include "home/badge.h"

#include "support/signedinhome.h"

using namespace home;

TEST_F(SignedInHome, CountsUpgradesOfTheUsersHubsAtEveryFourthHearing)
{
    auto& handle = KRCommonHandle::sharedClient();
    EXPECT_EQ(Badge::getUpgradeNum(), 0);
    QList<int> told;
    Badge::getUpgradeNum([&](int number) { told += number; });
    home.call("offerFirmware", {{"hub", hub}, {"version", "2.0.0"}, {"description", ""}});
    loadAll();
    hear(hub);
    for (int hearing = 0; hearing < 5; ++hearing)
        handle.updateGateWay();
    EXPECT_EQ(told, QList<int>({1}));
    EXPECT_EQ(Badge::getUpgradeNum(), 1);
    cache.clear();  // the hub isn't the user's any more
    for (int hearing = 0; hearing < 5; ++hearing)
        handle.updateGateWay();
    EXPECT_EQ(told, QList<int>({1, 0}));
    Badge::getUpgradeNum({});
}
