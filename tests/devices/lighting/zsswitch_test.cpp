#include "devices/lighting/zsswitchvc.h"
#include "support/application.h"

using namespace devices;

namespace {

struct WallSwitch : ApplicationTest {
    static ui::Button& gang(int number) { return *pageView<ZSSwitchView>().gang(number); }
};

}  // namespace

TEST_F(WallSwitch, SwitchesItsGangs)
{
    auto& page = openDevice<ZSSwitchVC>("客厅开关");
    ASSERT_TRUE(gang(1).isSelected());
    picture("wall switch");
    change("客厅开关", 1, {{"sw", false}});
    EXPECT_TRUE(sees([&] { return !gang(1).isSelected(); }));
    tap("灯光1");
    EXPECT_TRUE(becomes("客厅开关", 1, {{"sw", true}}));
    ASSERT_TRUE(sees([&] { return gang(1).isSelected(); }));

    home.call("commands", {{"hub", hub}});
    home.call("spoilCommands", {{"hub", hub}, {"hold", true}});
    home.setGate("mqtt", {.hold = true});  // or the hub's report could come before its answer
    screen.tap(gang(1));
    EXPECT_FALSE(gang(1).isEnabled());
    screen.tap(gang(1));  // goes nowhere
    EXPECT_TRUE(gang(1).isSelected());
    home.call("spoilCommands", {{"hub", hub}});
    ASSERT_TRUE(until([&] { return !gang(1).isSelected(); }));  // now that the hub has taken it
    home.setGate("mqtt");
    EXPECT_FALSE(gang(1).isEnabled());
    wait(500ms);
    EXPECT_TRUE(gang(1).isEnabled());
    EXPECT_EQ(home.call("commands", {{"hub", hub}}).toArray().size(), 1);

    // Refused, it stays as it is and can be tried again.
    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    screen.tap(gang(3));
    const bool before = gang(3).isSelected();
    ASSERT_TRUE(until([&] { return home.call("commands", {{"hub", hub}}).toArray().size() == 1; }));
    wait(500ms);
    EXPECT_TRUE(gang(3).isEnabled());
    EXPECT_EQ(gang(3).isSelected(), before);

    for (const bool on : {true, false}) {  // some hubs tell numbers
        page.didReceiveNotifyMessageAtPointPath("hub/" + page.device()->epId() + "/2", 0,
                                                on ? R"({"sw":1})" : R"({"sw":0})", {});
        wait(0ms);
        EXPECT_EQ(gang(2).isSelected(), on);
    }
}

// The hub may be slow to answer, or answer from its other address.
TEST_F(WallSwitch, WhatItReportsWasDoneWhateverBecameOfTheAnswer)
{
    startAtHome();
    openDevice("客厅开关");
    home.call("spoilCommands", {{"hub", hub}, {"loseAnswers", 99}});
    const bool wasOn = valueOf("客厅开关", 1)["sw"].toBool();
    tap("灯光1");
    ASSERT_TRUE(becomes("客厅开关", 1, {{"sw", !wasOn}}));
    ASSERT_TRUE(sees([&] { return gang(1).isSelected() != wasOn; }));
    wait(1s);
    tap("灯光1");  // and back at once
    ASSERT_TRUE(becomes("客厅开关", 1, {{"sw", wasOn}}));
    ASSERT_TRUE(sees([&] { return gang(1).isSelected() == wasOn; }));
    wait(3s);
    EXPECT_EQ(toasts(), QStringList());
    home.call("spoilCommands", {{"hub", hub}, {"lose", 99}});
    tap("灯光1");
    EXPECT_TRUE(toasted("设备端没有收到消息"));
}

TEST_F(WallSwitch, ArrangesOneToFourGangs)
{
    ZSSwitchView view(QRectF(0, 0, 320, 568));
    const auto shown = [&](int gangs) {
        QJsonArray points;
        for (int dpId = 1; dpId <= gangs; ++dpId)
            points += dpId;
        view.setDpList(points);
        view.layoutIfNeeded();
        QList<QRect> frames;
        for (int dpId = 1; const auto* gang = view.gang(dpId); ++dpId) {
            if (gang->isHidden())
                continue;
            const QRectF frame = gang->frame();
            frames += frame.toRect();
            for (const double y : {frame.top() + 1, frame.bottom() - 1, frame.bottom() + 13})  // its name
                EXPECT_EQ(view.hitTest({frame.center().x() + 10, y}).get(), gang);
        }
        return frames;
    };
    using Frames = QList<QRect>;
    EXPECT_EQ(shown(2), Frames({{42, 207, 90, 90}, {185, 207, 90, 90}}));
    EXPECT_EQ(shown(1), Frames({QRectF(92.5, 216.5, 135, 135).toRect()}));
    EXPECT_EQ(shown(3), Frames({{110, 107, 90, 90}, {42, 253, 90, 90}, {182, 253, 90, 90}}));
    EXPECT_EQ(shown(4),
              Frames({{42, 107, 90, 90}, {185, 107, 90, 90}, {42, 263, 90, 90}, {185, 263, 90, 90}}));
    EXPECT_EQ(shown(5), Frames());
    EXPECT_EQ(shown(0), Frames());
}
