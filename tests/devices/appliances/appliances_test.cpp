#include "devices/appliances/krmusicvc.h"
#include "devices/appliances/sweeprobottimevc.h"
#include "devices/appliances/sweeprobotvc.h"
#include "devices/sensors/sensortest.h"
#include "support/timeofday.h"
#include "ui/widgets/cells.h"

using namespace devices;

namespace {

const QString robot = "扫地机器人", player = "音乐播放器";

class Appliance : public SensorTest {
protected:
    // Drags the thumb to a value, and lifts the finger so far below it.
    void slide(ui::Slider& slider, double value, double below = 0)
    {
        const auto thumb = slider.thumbRect();
        const double part = (value - slider.minimumValue()) / (slider.maximumValue() - slider.minimumValue());
        const QPointF to(thumb.width() / 2 + part * (slider.width() - thumb.width()), thumb.center().y());
        screen.press(placeOf(slider, thumb.center()));
        screen.moveTo(placeOf(slider, to));
        screen.moveTo(placeOf(slider, to + QPointF(0, below)));
        screen.release();
        wait(500ms);
    }
    SweepRobotView& robotView() { return pageView<SweepRobotView>(); }
    bool stateBecomes(const QString& text)
    {
        return sees([&] { return robotView().wsContentLb->text() == text; });
    }
    QList<ui::AirCleanerTimeTableViewCell*> rows()
    {
        settle();
        wait(500ms);
        return all<ui::AirCleanerTimeTableViewCell>();
    }
};

}  // namespace

TEST_F(Appliance, RobotTakesEachButton)
{
    openDevice(robot);
    auto& view = robotView();
    EXPECT_EQ(view.wmContentLb->text(), "待机");
    EXPECT_TRUE(stateBecomes("充电完成模式"));

    struct Group {
        const RadioGroup& buttons;
        int dpId;
        const char* key;
        QJsonArray values;
        bool lights = true;
    };
    const Group groups[] = {{view.modes, 2, "work_mode", {3, 2, 4, 5, 6, 7}},
                            {view.directions, 1, "set_state", {3, 4, 5, 6}, false},
                            {view.functions, 4, "power_mode", {true, false}},
                            {view.collisions, 6, "boundary_detect", {false, true}}};
    for (const auto& group : groups) {
        for (int i = 0; i < group.values.size(); ++i) {
            const auto tapped = group.buttons.choices[size_t(i)].button;
            tap(*tapped);
            EXPECT_TRUE(becomes(robot, group.dpId, {{group.key, group.values[i]}}));
            const auto isRight = [&](const auto& choice) {
                return !choice.button ||
                       choice.button->isSelected() == (group.lights && choice.button == tapped);
            };
            EXPECT_TRUE(sees([&] { return std::ranges::all_of(group.buttons.choices, isRight); }));
        }
        picture(QString("robot ") + group.key);
    }
    for (const auto& [name, isStandard] : {std::pair("标 准", true), {"静 音", false}}) {
        tap(name);
        EXPECT_TRUE(becomes(robot, 4, {{"power_mode", isStandard}}));
    }
    EXPECT_TRUE(stateBecomes("回充模式"));
    EXPECT_EQ(view.wmContentLb->text(), "充电");
    tap(*view.uvBtn);
    EXPECT_TRUE(becomes(robot, 3, {{"on_off_UV", true}}));

    change(robot, 2, {{"work_mode", 8}});
    tap(*view.centerBtn);
    EXPECT_TRUE(stateBecomes("工作模式"));
    EXPECT_EQ(view.wmContentLb->text(), "充电");
    EXPECT_TRUE(view.centerBtn->isSelected() && view.modes.choices[5].button->isSelected());
    change(robot, 2, {{"work_mode", 1}});
    change(robot, 9, {{"play_pause", false}});  // at the robot
    EXPECT_TRUE(sees([&] { return !view.centerBtn->isSelected(); }));
    EXPECT_FALSE(view.modes.choices[5].button->isSelected());
}

TEST_F(Appliance, RobotKnowsThreeAreas)
{
    openDevice(robot);
    auto& slider = *robotView().areaSl;
    EXPECT_EQ(slider.value(), 75);
    for (int i = 0; i < 3; ++i)
        screen.drag({20, 460}, {20, 200}, 50ms);
    wait(3s);
    const double cases[][3] = {{49.9, 3, 30}, {50.1, 2, 75}, {95.1, 1, 120}, {94.9, 2, 75}};
    for (const auto& [released, code, rests] : cases) {
        slide(slider, released);
        EXPECT_TRUE(becomes(robot, 5, {{"cleaning_area", code}}));
        EXPECT_TRUE(sees([&] { return slider.value() == rests; }));
    }
    change(robot, 8, {{"work_state", 5}});  // comes after the robot's reports of all these
    EXPECT_TRUE(stateBecomes("充电中模式"));
    picture("robot area");
    slide(slider, 120, -200);
    EXPECT_EQ(slider.value(), 75);
    screen.press(placeOf(slider, slider.thumbRect().center()));
    screen.moveTo(placeOf(slider, {300, 16}));
    screen.window().cancelTouches();
    screen.release();
    EXPECT_EQ(slider.value(), 75);
    refuseCommands(otherHub, 403);
    slide(slider, 120);
    EXPECT_TRUE(sees([&] { return !toasts().isEmpty() && slider.value() == 75; }));
}

TEST_F(Appliance, RobotSaysItsStateAgainWhenItIsBack)
{
    openDevice(robot);
    setOnline(robot, false);
    wait(60s);
    EXPECT_TRUE(stateBecomes("离线"));
    picture("robot off line");
    setOnline(robot, true);
    wait(60s);
    settle();
    EXPECT_EQ(robotView().wsContentLb->text(), "充电完成模式");
}

TEST_F(Appliance, RobotRunsAtBookedTimes)
{
    setTime(home, "2016-05-03T07:05");
    openDevice(robot);
    auto& view = robotView();
    refuse("/rule_list");
    tapAndSettle(*view.clockRow);
    auto& empty = page<SweepRobotTimeVC>().clockTb().emptyPicture();
    EXPECT_TRUE(toasted("不行"));
    EXPECT_TRUE(empty.isHidden());
    tap("预约加载失败，点击重试");
    EXPECT_TRUE(sees([&] { return !empty.isHidden(); }));
    picture("robot no bookings");

    tapRight();
    EXPECT_TRUE(pageView<KPLTimeView>().isOnlyTiming());
    picture("robot booking editor");
    tap("完成");
    EXPECT_TRUE(reads("打开(单次)") && shows("2016年5月4日"));
    ASSERT_EQ(rows().size(), 1);
    passTime(home, 10min);
    tapRight();
    tap("开关");
    tap("关闭");
    tap("完成");
    EXPECT_TRUE(reads("关闭(单次)"));
    ASSERT_EQ(rows().size(), 2);
    picture("robot bookings");
    tap("关闭(单次)");  // saved again, it is the same booking
    settle();
    wait(500ms);
    tap("完成");
    ASSERT_EQ(rows().size(), 2);

    passTime(home, 24h - 5min);
    EXPECT_TRUE(sees([&] { return view.wsContentLb->text() == "工作模式" && view.centerBtn->isSelected(); }));
    passTime(home, 10min);
    EXPECT_TRUE(
        sees([&] { return view.wsContentLb->text() == "待机模式" && !view.centerBtn->isSelected(); }));

    tap(rows()[1]->switchBtn());
    EXPECT_FALSE(rows()[1]->switchBtn().isSelected());
    refuse("/del_rule_list");
    for (const int left : {2, 1}) {
        screen.drag({220, 114}, {60, 114});
        wait(500ms);
        tap("删除");
        EXPECT_EQ(rows().size(), left);
    }
    EXPECT_TRUE(toasted("不行"));
}

TEST_F(Appliance, PlaysMusic)
{
    openDevice(player);
    auto& view = pageView<KRMusicView>();
    EXPECT_TRUE(view.playBtn->isSelected());
    EXPECT_EQ(view.volumeSlider->value(), 12);
    picture("music paused");
    for (const QString word : {"start", "pause", "start"}) {
        tap(*view.playBtn);
        EXPECT_TRUE(becomes(player, 1, {{"cmd", word}}));
        EXPECT_TRUE(sees([&] { return view.playBtn->isSelected() == (word == "pause"); }));
    }
    tap(*view.preViousBtn);
    EXPECT_TRUE(becomes(player, 1, {{"cmd", "prev"}}));
    tap(*view.nextBtn);
    EXPECT_TRUE(becomes(player, 1, {{"cmd", "next"}}));

    for (const auto& [released, icon] : {std::pair(-1.0, "0"), {14.5, "半以下"}, {20.5, "半以上"}}) {
        slide(*view.volumeSlider, released);
        EXPECT_TRUE(becomes(player, 2, {{"seek", std::max(0, int(released))}}));
        const auto expected = ui::Image::named(QString("音乐播放界面新版-声音") + icon + ".png");
        EXPECT_TRUE(sees([&] { return view.volumeIcon->image() == expected; }));
    }
    change(player, 2, {{"seek", 25}});
    EXPECT_TRUE(sees([&] { return view.volumeSlider->value() == 25; }));
    picture("music playing");
    slide(*view.volumeSlider, 3, -200);
    EXPECT_EQ(view.volumeSlider->value(), 25);
    refuseCommands(otherHub, 403);
    tap(*view.playBtn);
    EXPECT_TRUE(sees([&] { return !toasts().isEmpty(); }));
    EXPECT_FALSE(view.playBtn->isSelected());
    slide(*view.volumeSlider, 3);
    EXPECT_TRUE(sees([&] { return view.volumeSlider->value() == 25; }));
    EXPECT_EQ(valueOf(player, 2)["seek"], 25);
}

TEST_F(Appliance, HeaterIsABarePage)
{
    openPage("HeaterVC", device("电视插座"));
    EXPECT_TRUE(shows("电视插座"));
    picture("heater");
    tapRight();
    EXPECT_TRUE(shows("电视插座设置"));
}
