#include "ui/pages/prepareguid.h"
#include "support/folder.h"
#include "support/screen.h"

#include <gtest/gtest.h>

using namespace ui;
using namespace std::chrono_literals;

TEST(PrepareGuid, StandsOnceUntilATapClosesIt)
{
    OwnDocuments documents;
    Screen screen;
    const auto guides = [&] { return screen.window().subviews().size(); };
    const auto none = guides();
    PrepareGuid::showCurtainGuid();
    PrepareGuid::showModeGuid();
    EXPECT_EQ(guides(), none + 1) << "one at a time";
    screen.wait(1s);
    screen.save("guide");
    EXPECT_FALSE(PrepareGuid::isShowCurtainGuid());
    screen.tap(QPointF(50, 50));
    screen.wait(1s);
    EXPECT_EQ(guides(), none);
    platform::preferences().reload();
    EXPECT_TRUE(PrepareGuid::isShowCurtainGuid());
    PrepareGuid::showCurtainGuid();
    EXPECT_EQ(guides(), none);
    PrepareGuid::absolutelyShowCurtainGuid();
    EXPECT_EQ(guides(), none + 1);
}
