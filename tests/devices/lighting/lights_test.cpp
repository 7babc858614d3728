#include "devices/lighting/curtainvc.h"
#include "devices/lighting/zslightvc.h"
#include "support/application.h"

using namespace devices;
using enum CurtainMove;
using enum CurtainView::Column;

namespace {

const QString lamp = "餐厅调光灯";

struct Light : ApplicationTest {
    static ZSLightView& light() { return pageView<ZSLightView>(); }
    static double rays() { return light().lightingImageView().alpha(); }
    static bool isOn() { return light().lightCtrlButton().isSelected(); }
    static QPointF thumbAt(double value) { return {42 + 2.36 * value, 423}; }
};

struct Curtain : ApplicationTest {
    static CurtainColumn& column(CurtainView::Column which) { return pageView<CurtainView>().column(which); }
    // The buttons that are lit from the top, and the picture: "-x- open".
    static QString state(CurtainView::Column which)
    {
        QString lit;
        for (const auto move : curtainMoves)
            lit += column(which).button(move).isSelected() ? 'x' : '-';
        return lit + (column(which).picture().image() == ui::Image::named("窗帘打开") ? " open" : " closed");
    }
    bool comesTo(CurtainView::Column which, const QString& wanted)
    {
        return sees([&] { return state(which) == wanted; });
    }
};

}  // namespace

TEST_F(Light, IsDimmedWhenTheFingerLeavesTheSlider)
{
    openDevice(lamp);
    EXPECT_TRUE(isOn());
    EXPECT_DOUBLE_EQ(rays(), 0.6);
    tap(light().lightCtrlButton());
    EXPECT_TRUE(becomes(lamp, 1, {{"sw", false}}));
    EXPECT_TRUE(sees([] { return !isOn(); }));
    EXPECT_EQ(rays(), 0);
    picture("light off");

    screen.press(thumbAt(60));
    screen.moveTo(thumbAt(42.9));
    EXPECT_NEAR(rays(), 0.429, 0.001);
    EXPECT_EQ(valueOf(lamp, 2)["light"], 60);
    screen.release();
    EXPECT_TRUE(becomes(lamp, 2, {{"light", 42}}));
    EXPECT_TRUE(becomes(lamp, 1, {{"sw", true}}));
    EXPECT_TRUE(sees(isOn));
    picture("light dimmed");

    change(lamp, 2, {{"light", 100}});
    EXPECT_TRUE(sees([] { return rays() == 1; }));
    picture("light bright");
    home.call("commands", {{"hub", hub}});
    screen.drag(thumbAt(100), thumbAt(0) - QPointF(0, 250));  // lifted far from it
    change(lamp, 1, {{"sw", false}});
    EXPECT_TRUE(sees([] { return !isOn(); }));
    EXPECT_TRUE(home.call("commands", {{"hub", hub}}).toArray().isEmpty());

    screen.drag(thumbAt(100), thumbAt(20) - QPointF(0, 250));
    EXPECT_EQ(light().lightChangeSlider().value(), 100);
    EXPECT_EQ(rays(), 0);
    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    screen.drag(thumbAt(100), thumbAt(50));
    EXPECT_TRUE(toasted("请求失败"));
    EXPECT_FALSE(isOn());
    EXPECT_EQ(rays(), 0);
    EXPECT_TRUE(sees([] { return light().lightChangeSlider().value() == 100; }));

    setOnline(lamp, false);
    wait(60s);
    EXPECT_TRUE(reads("离线"));
    screen.drag(thumbAt(100), thumbAt(50));
    EXPECT_TRUE(sees([this] { return !toasts().isEmpty(); }));
    EXPECT_EQ(light().lightChangeSlider().value(), 100) << "off line, no value can be read";
}

// The hub takes both in their order, and the first answer comes last.
TEST_F(Light, DimmedAndSwitchedOffItIsShownOff)
{
    startAway();
    openDevice(lamp);
    home.call("fault", {{"path", "/datapoint/publish"}, {"device", lamp}, {"point", 2}, {"hold", true}});
    screen.drag(thumbAt(60), thumbAt(40.5));
    EXPECT_TRUE(becomes(lamp, 2, {{"light", 40}}));
    tap(light().lightCtrlButton());
    EXPECT_TRUE(becomes(lamp, 1, {{"sw", false}}));
    EXPECT_TRUE(sees([] { return !isOn(); }));
    home.call("fault", {{"path", "/datapoint/publish"}});
    settle();
    EXPECT_FALSE(isOn());

    home.call("setDeaf", {{"device", lamp}});  // no report moves the slider
    home.call("fault", {{"path", "/datapoint/publish"}, {"status", 500}, {"body", "{}"}, {"times", 1}});
    screen.drag(thumbAt(40), thumbAt(60));
    screen.drag(thumbAt(60), thumbAt(80));
    settle();
    EXPECT_NEAR(light().lightChangeSlider().value(), 80, 1) << "only the first was refused";
}

// The first command is overtaken, and its report comes before its answer.
TEST_F(Light, ShowsWhatWasDoneLast)
{
    startAway();
    openDevice(lamp);
    home.call("fault", {{"path", "/datapoint/publish"}, {"late", true}, {"times", 1}});
    screen.drag(thumbAt(60), thumbAt(40.5));
    EXPECT_TRUE(until([this] { return timesAsked("/datapoint/publish") == 1; }));
    wait(3s);
    screen.drag(thumbAt(40), thumbAt(20.2));
    EXPECT_TRUE(becomes(lamp, 2, {{"light", 20}}));
    home.setGate("https", {.delay = 200ms});
    home.call("fault", {{"path", "/datapoint/publish"}});
    EXPECT_TRUE(becomes(lamp, 2, {{"light", 40}}));
    settle();
    EXPECT_EQ(light().lightChangeSlider().value(), 40);
}

TEST_F(Curtain, OneWayFollowsTapsAndReports)
{
    auto& page = openDevice<CurtainVC>("客厅窗帘");
    EXPECT_EQ(all<CurtainColumn>().size(), 1);
    EXPECT_EQ(state(OneWay), "--x closed");
    picture("curtain one way");

    // A tap lights its button whatever comes of it.
    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    tap(column(OneWay).button(Open));
    EXPECT_TRUE(toasted("请求失败"));
    tap(column(OneWay).button(Pause));
    EXPECT_TRUE(toasted("请求失败"));
    EXPECT_EQ(state(OneWay), "xx- closed");

    home.call("spoilCommands", {{"hub", hub}});
    tap(column(OneWay).button(Open));
    EXPECT_TRUE(becomes("客厅窗帘", 1, {{"control", 1}}));
    EXPECT_TRUE(comesTo(OneWay, "x-- open"));
    for (const auto& [point, report, shown] : {std::tuple{"2", R"({"control":2})", "x-- open"},
                                               {"1", R"({"control":3})", "x-- open"},
                                               {"1", "{}", "-x- open"}}) {
        page.didReceiveNotifyMessageAtPointPath("hub/" + page.device()->epId() + '/' + point, 0, report, {});
        wait(0ms);
        EXPECT_EQ(state(OneWay), shown) << report;
    }
}

TEST_F(Curtain, EachHalfHasItsOwnDataPoint)
{
    openDevice("主卧窗帘");
    EXPECT_EQ(all<CurtainColumn>().size(), 2);
    tap(column(Right).button(Open));
    EXPECT_TRUE(becomes("主卧窗帘", 2, {{"control", 1}}));
    EXPECT_TRUE(comesTo(Right, "x-- open"));
    EXPECT_EQ(state(Left), "--x closed");
    picture("curtain two way");
    tap(column(Left).button(Pause));
    EXPECT_TRUE(becomes("主卧窗帘", 1, {{"control", 0}}));
    change("主卧窗帘", 2, {{"control", 2}});
    EXPECT_TRUE(comesTo(Left, "-x- open"));
    EXPECT_TRUE(comesTo(Right, "--x closed"));
}

// The hub misses the first command, which is sent again after half a second.
TEST_F(Curtain, QuickTapsEndWithTheLast)
{
    openDevice("客厅窗帘");
    home.call("commands", {{"hub", hub}});
    home.call("spoilCommands", {{"hub", hub}, {"lose", 1}});
    screen.tap(column(OneWay).button(Open));
    screen.tap(column(OneWay).button(Close));
    wait(500ms);
    QList<int> heard;
    EXPECT_TRUE(until([&] {
        for (const QJsonValue sent : home.call("commands", {{"hub", hub}}).toArray())
            heard += platform::parseJson(sent["command"].toString())["control"].toInt();
        return heard.size() == 2;
    }));
    EXPECT_EQ(heard, (QList{int(Open), int(Close)}));
    EXPECT_TRUE(comesTo(OneWay, "--x closed"));
}

TEST_F(Curtain, WithMoreDataPointsItHasTwoHalves)
{
    startAtHome();
    home.call("fault",
              {{"path", "/endpoint/list_dp"}, {"status", 200}, {"body", R"({"dp_list": [1, 2, 3]})"}});
    openDevice("主卧窗帘");
    EXPECT_EQ(all<CurtainColumn>().size(), 2);
    change("主卧窗帘", 2, {{"control", 1}});
    EXPECT_TRUE(comesTo(Right, "x-- open"));
    EXPECT_EQ(state(Left), "--x closed");
}
