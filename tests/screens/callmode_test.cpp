#include "support/application.h"

#include "devices/lighting/curtainview.h"

using namespace devices;

// The hub misses two commands, so the third one is still waiting when the scene is called.
TEST_F(ApplicationTest, ASceneComesAfterWhatWasTappedBefore)
{
    const QString curtain = "主卧窗帘";  // shut by the scene
    startAtHome();
    openDevice(curtain);
    home.call("spoilCommands", {{"hub", hub}, {"lose", 4}});
    for (const auto move : {CurtainMove::Pause, CurtainMove::Close, CurtainMove::Open})
        screen.tap(pageView<CurtainView>().column(CurtainView::Left).button(move));
    tapBack();
    tap("睡眠");
    EXPECT_TRUE(toasted("已切换到睡眠"));
    EXPECT_TRUE(becomes(curtain, 1, {{"control", 2}}));
    wait(2s);
    settle();
    EXPECT_EQ(valueOf(curtain, 1)["control"], 2);
}
