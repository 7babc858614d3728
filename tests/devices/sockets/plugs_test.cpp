#include "devices/sockets/smartplugvc.h"
#include "support/application.h"

using namespace devices;

namespace {

struct Plug : ApplicationTest {
    static SmartPlugView& plug() { return pageView<SmartPlugView>(); }
    bool showsOn(bool on)
    {
        return sees([=] { return plug().powerOn() == on; }) &&
               plug().switchBtn().center().x() == (on ? 80 : 160);
    }
};

}  // namespace

TEST_F(Plug, EachKindSwitchesItsOwnDataPoint)
{
    const struct {
        const char *name, *page;
        int dpId;
        const char* key;
        bool isOn, measures;
    } plugs[] = {{"电视插座", "SmartPlugVC", 6, "sw", true, true},
                 {"台灯插座", "SmartPlugVC", 6, "sw", true, true},
                 {"风扇插座", "KPLSmartPlugVC", 6, "sw", true, true},
                 {"移动插座", "KPLSocketVC", 1, "bool", false, false}};
    for (const auto& one : plugs) {
        SCOPED_TRACE(one.name);
        openDevice(one.name);
        EXPECT_EQ(pageName(), one.page);
        EXPECT_TRUE(showsOn(one.isOn));
        EXPECT_EQ(shows("35w"), one.measures);
        EXPECT_FALSE(shows("功率"));
        picture(QStringLiteral("plug %1").arg(one.page));
        tap(plug().switchBtn());
        EXPECT_TRUE(becomes(one.name, one.dpId, {{one.key, !one.isOn}}));
        EXPECT_TRUE(showsOn(!one.isOn));
        EXPECT_TRUE(!one.measures || reads("0w"));
        tapBack();
    }
}

TEST_F(Plug, TheBandOfTheSlideSwitchesAndARefusalChangesNothing)
{
    openDevice("电视插座");
    change("电视插座", 4, {{"power", -3}});
    EXPECT_TRUE(sees([] { return plug().power().text() == "0w"; }));
    change("电视插座", 4, {{"power", 35.7f}});
    EXPECT_TRUE(sees([] { return plug().power().text() == "35.7w"; }));

    screen.tap(QPointF(160, 210));  // the holes
    screen.press({50, 360});        // beside the caption
    EXPECT_TRUE(showsOn(false));
    screen.release();
    EXPECT_EQ(home.call("commands", {{"hub", hub}}).toArray().size(), 1);
    picture("plug off");
    wait(1s);
    home.call("spoilCommands", {{"hub", hub}, {"delay", 50}});
    for (const bool on : {true, false}) {  // in a calm rhythm
        screen.tap(QPointF(50, 360));
        wait(50ms);
        EXPECT_TRUE(until([=] { return plug().powerOn() == on; }));
        wait(300ms);
    }

    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    tap(plug().switchBtn());
    EXPECT_TRUE(toasted("请求失败"));
    EXPECT_TRUE(showsOn(false));
}

TEST_F(Plug, OffLineItKeepsNoValuesAndItsNextReportBringsThemBack)
{
    openDevice("电视插座");
    setOnline("电视插座", false);
    wait(60s);
    EXPECT_TRUE(reads("设备离线"));
    EXPECT_TRUE(showsOn(false) && !shows("35w"));
    picture("plug off line");

    setOnline("电视插座", true);
    change("电视插座", 4, {{"power", 40}});
    EXPECT_TRUE(until([&] { return !shows("设备离线"); })) << "long before the next minute";
    EXPECT_TRUE(showsOn(true) && shows("40w"));
}

TEST_F(Plug, TwoQuickTapsShowWhatWasCommanded)
{
    openDevice("电视插座");
    home.call("spoilCommands", {{"hub", hub}, {"hold", true}});
    const auto& knob = plug().switchBtn();
    for (int taps = 0; taps < 2; ++taps) {  // the loop doesn't turn, or the plug's report could come between
        screen.press(knob.convertTo(screen.window(), knob.bounds().center()));
        screen.release();
    }
    home.call("spoilCommands", {{"hub", hub}});
    EXPECT_TRUE(reads("0w"));
    settle();
    EXPECT_TRUE(showsOn(false));
}
