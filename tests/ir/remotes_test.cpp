#include "home/route.h"
#include "ir/remotes/irairconditionervc.h"
#include "ir/remotes/irtelevisionvc.h"
#include "platform/files.h"
#include "transmitter.h"

namespace {

using namespace ir;

class Remotes : public TransmitterTest {
protected:
    IRTelevisionView& television() { return pageView<IRTelevisionView>(); }
    IRAirConditionerView& air() { return pageView<IRAirConditionerView>(); }
};

TEST_F(Remotes, TelevisionKeysFollowTheMenu)
{
    store("电视", "2010001");
    openDevice(name);
    open("青岚电视");
    ASSERT_EQ(pageName(), "IRTelevisionVC");
    picture("ir television");
    auto& tv = television();
    const auto press = [&](std::initializer_list<IRDeviceView::Key> keys) {
        QStringList sent;
        for (const auto& key : keys)
            sent += sentBy(key).remove("02010001 ");
        return sent.join(' ');
    };
    EXPECT_EQ(texts().count("电源"), 2) << "neither key works another appliance";
    EXPECT_EQ(sentBy(tv.power_tv), "02010001 POWER");
    EXPECT_FALSE(tv.power_tv->isSelected());
    tap("静音");
    EXPECT_EQ(received(), "02010001 MUTE");
    EXPECT_EQ(press({tv.power_stb, tv.sound, tv.top, tv.bottom, tv.left, tv.right, tv.right_back}),
              "POWER MUTE VOLUP VOLDOWN CHDOWN CHUP BACK");
    EXPECT_EQ(sentBy(tv.centerr), "");
    picture("ir television menu");
    EXPECT_EQ(press({tv.top, tv.bottom, tv.right_back, tv.left, tv.right, tv.centerr, tv.left_back, tv.top}),
              "UP DOWN BACK LEFT RIGHT OK EXIT VOLUP");
}

TEST_F(Remotes, DigitsMakeOneChannelAlsoAfterLeaving)
{
    store("机顶盒", "01020001");
    openDevice(name);
    open("青岚机顶盒");
    ASSERT_EQ(pageName(), "IRSetTopBoxVC");
    tap("1");
    wait(900ms);
    tap("2");
    wait(900ms);
    EXPECT_EQ(received(), "");
    wait(100ms);
    EXPECT_EQ(received(), "01020001 CH12");
    tap("0");
    tapBack();
    EXPECT_EQ(pageName(), "IRSensorVC");
    wait(500ms);
    EXPECT_EQ(received(), "01020001 CH0");
}

TEST_F(Remotes, AllKeysAreInReachInALowWindow)
{
    store("电视", "2010001");
    store("空调", "3010103");
    screen.window().setFrame(0, 0, 320, 480);
    openDevice(name);
    picture("ir sensor low");
    const auto isInside = [](const ui::View& key) {
        return key.toWindow().map(key.bounds().bottomLeft()).y() < 470;
    };
    open("青岚电视");
    picture("ir television low");
    EXPECT_TRUE(isInside(*television().number_buttons[9]));
    EXPECT_EQ(sentBy(television().sound), "02010001 MUTE");
    tapBack();
    open("青岚空调");
    picture("ir air low");
    EXPECT_TRUE(isInside(*air().fanKeys[0]));
}

TEST_F(Remotes, EachKeyTakesTheWayThatIsOpenThen)
{
    store("电视", "2010001");
    openDevice(name);
    open("青岚电视");
    EXPECT_EQ(sentBy(television().sound), "02010001 MUTE");
    EXPECT_EQ(timesAsked("/datapoint/publish"), 0);
    goAway();
    EXPECT_EQ(sentBy(television().sound), "02010001 MUTE");
    EXPECT_EQ(timesAsked("/datapoint/publish"), 1);
    EXPECT_EQ(toasts(), QStringList());
    refuse("/datapoint/publish");
    tap(*television().sound);
    EXPECT_TRUE(toasted("服务繁忙"));

    platform::removePath(CodePackage::control("2010001").folder());
    EXPECT_EQ(sentBy(television().sound), "");
    EXPECT_TRUE(toasted("没有对应的红外码"));
}

TEST_F(Remotes, AirConditionerSendsItsWholeStateAndKeepsIt)
{
    store("空调", "3010103");
    store("空调", "03020103", "星澜");
    openDevice(name);
    open("青岚空调");
    EXPECT_EQ(received(), "03010103 AUTO ON AUTO 18 AUTO");
    picture("ir air auto");
    auto& keys = air();
    const std::tuple<IRDeviceView::Key, QString, const char*> steps[] = {
        {keys.temperature_up, "", nullptr},
        {keys.modeKeys[0], "HEAT ON HEAT 30 AUTO", "ir air heat"},
        {keys.temperature_up, "TEMPUP ON HEAT 30 AUTO", nullptr},
        {keys.temperature_down, "TEMPDOWN ON HEAT 29 AUTO", nullptr},
        {keys.modeKeys[0], "HEAT ON HEAT 29 AUTO", nullptr},  // as when the signal seems to have been missed
        {keys.modeKeys[2], "DEH ON DEH 29 AUTO", "ir air dry"},
        {keys.temperature_down, "", nullptr},
        {keys.fanKeys[0], "LOW ON DEH 29 LOW", nullptr},
        {keys.modeKeys[3], "AIRNESS ON AIRNESS 29 LOW", "ir air fan"},
        {keys.fanKeys[2], "HIGH ON AIRNESS 29 HIGH", nullptr},
        {keys.power, "OFF OFF AIRNESS 29 HIGH", "ir air off"},
        {keys.modeKeys[1], "COOL OFF COOL 24 HIGH", nullptr},
        {keys.power, "ON ON COOL 24 HIGH", nullptr},
        {keys.fanKeys[1], "MEDIUM ON COOL 24 MEDIUM", "ir air cool"}};
    for (const auto& [key, sent, pictureName] : steps) {
        EXPECT_EQ(sentBy(key).remove("03010103 "), sent);
        if (pictureName)
            picture(pictureName);
    }
    tap("制冷");
    EXPECT_EQ(received(), "03010103 COOL ON COOL 24 MEDIUM");

    restart();
    openDevice(name);
    open("青岚空调");
    EXPECT_EQ(received(), "");
    EXPECT_EQ(air().temperatureView->temperature(), 24);
    EXPECT_TRUE(air().power->isSelected() && air().modeKeys[1]->isSelected() &&
                air().fanKeys[1]->isSelected());
    EXPECT_EQ(air().slider->frame().topLeft(), QPointF(95, 205));
    for (int i = 0; i < 6; ++i)
        sentBy(air().temperature_down);
    EXPECT_EQ(sentBy(air().temperature_down), "03010103 TEMPDOWN ON COOL 18 MEDIUM");
    tapBack();
    open("星澜空调");
    EXPECT_EQ(received(), "03020103 AUTO ON AUTO 18 AUTO");
}

TEST_F(Remotes, AStateWithoutACodeIsKeptButNotSent)
{
    store("空调", "03020103", "星澜");  // ends at 26 degrees
    openDevice(name);
    open("星澜空调");
    received();
    for (const auto& key : {air().modeKeys[0], air().temperature_down, air().temperature_down}) {
        EXPECT_EQ(sentBy(key), "");
        EXPECT_TRUE(toasted("没有对应的红外码"));
    }
    EXPECT_EQ(air().temperatureView->temperature(), 28);
    sentBy(air().temperature_down);
    EXPECT_EQ(sentBy(air().temperature_down), "03020103 TEMPDOWN ON HEAT 26 AUTO");
}

TEST_F(Remotes, TheNearestTemperatureStandsInWhereItDoesNotMatter)
{
    store("空调", "03020103", "星澜");  // ends at 26 degrees
    openDevice(name);
    open("星澜空调");
    received();
    const std::pair<IRDeviceView::Key, QString> steps[] = {{air().modeKeys[0], ""},
                                                           {air().power, "OFF OFF HEAT 26 AUTO"},
                                                           {air().power, ""},
                                                           {air().modeKeys[2], "DEH ON DEH 26 AUTO"},
                                                           {air().modeKeys[3], "AIRNESS ON AIRNESS 26 AUTO"},
                                                           {air().fanKeys[0], "LOW ON AIRNESS 26 LOW"},
                                                           {air().modeKeys[4], "AUTO ON AUTO 26 LOW"},
                                                           {air().power, "OFF OFF AUTO 26 LOW"}};
    for (const auto& [key, sent] : steps) {
        EXPECT_EQ(sentBy(key).remove("03020103 "), sent);
        EXPECT_EQ(toasts().size(), sent.isEmpty() ? 1 : 0);
        EXPECT_EQ(air().temperatureView->temperature(), 30);
    }
    platform::removePath(CodePackage::control("03020103").folder());
    EXPECT_EQ(sentBy(air().power), "");
    EXPECT_EQ(toasts(), QStringList("没有对应的红外码"));
}

TEST_F(Remotes, QuickKeysArriveInOrder)
{
    store("空调", "3010103");
    store("电视", "2010001");
    openDevice(name);
    open("青岚空调");
    tap(*air().modeKeys[1]);
    received();
    goAway();
    home.call("fault", {{"path", "/datapoint/publish"}, {"late", 300}, {"times", 1}});
    screen.tap(*air().temperature_up);
    screen.tap(*air().temperature_up);
    EXPECT_EQ(received(), "03010103 TEMPUP ON COOL 25 AUTO, 03010103 TEMPUP ON COOL 26 AUTO");

    tapBack();
    open("青岚电视");
    home.call("fault", {{"path", "/datapoint/publish"}, {"late", true}, {"times", 1}});
    for (const auto& key : {television().top, television().top, television().sound})
        screen.tap(*key);
    EXPECT_TRUE(until([this] { return home.call("irReceived").toArray().size() == 1; }))
        << "the same key again doesn't wait for the first";
    release("/datapoint/publish");
    EXPECT_EQ(received(), "02010001 VOLUP, 02010001 MUTE");

    qsizetype sent = 0;
    const auto comes = [&](int count) {
        return until([&] { return (sent += home.call("irReceived").toArray().size()) >= count; });
    };
    home.call("fault", {{"path", "/datapoint/publish"}, {"late", true}, {"times", 1}});
    for (int i = 0; i < 10; ++i)
        screen.tap(*television().top);
    for (const int count : {5, 6, 7, 8, 9}) {
        ASSERT_TRUE(comes(count)) << "nor do ten of them for one late answer";
        wait(150ms);
    }
    release("/datapoint/publish");
    EXPECT_EQ(received(), "02010001 VOLUP");

    sent = 0;
    hold("/datapoint/publish");
    for (const auto& key : {television().sound, television().top, television().top, television().bottom})
        screen.tap(*key);
    ASSERT_TRUE(comes(1));
    wait(3200ms);
    EXPECT_TRUE(comes(3)) << "nor does it behind another key";
    release("/datapoint/publish");
    EXPECT_EQ(received(), "02010001 VOLDOWN");
}

TEST_F(Remotes, ASilentTransmitterHoldsUpNoOtherDevice)
{
    store("电视", "2010001");
    openDevice(name);
    open("青岚电视");
    goAway();
    home.call("fault", {{"path", "/datapoint/publish"}, {"device", name}, {"hold", true}});
    for (int i = 0; i < 8; ++i)
        screen.tap(*television().top);
    ASSERT_FALSE(valueOf("走廊开关", 1)["sw"].toBool());
    auto light = *device("走廊开关");
    light.dpid = 1;
    light.dpCommand = R"({"sw":true})";
    ::home::route(light, {});
    EXPECT_TRUE(until([this] { return valueOf("走廊开关", 1)["sw"].toBool(); }));
    home.call("fault", {{"path", "/datapoint/publish"}, {"device", name}});
}

TEST_F(Remotes, TheNextKeyMakesUpForAFailedSending)
{
    store("空调", "3010103");
    openDevice(name);
    open("青岚空调");
    received();
    goAway();
    refuse("/datapoint/publish");
    EXPECT_EQ(sentBy(air().modeKeys[1]), "");
    EXPECT_TRUE(toasted("服务繁忙"));
    EXPECT_EQ(sentBy(air().fanKeys[0]), "03010103 LOW ON COOL 24 LOW");

    refuse("/datapoint/publish");
    EXPECT_EQ(sentBy(air().power), "");
    EXPECT_EQ(sentBy(air().power), "03010103 OFF OFF COOL 24 LOW");
    home.call("fault", {{"path", "/datapoint/publish"}, {"cut", true}, {"times", 1}});
    EXPECT_EQ(sentBy(air().power), "03010103 ON ON COOL 24 LOW");
    EXPECT_EQ(sentBy(air().power), "03010103 OFF OFF COOL 24 LOW") << "it may have been sent";

    home.call(
        "fault",
        {{"path", "/datapoint/publish"}, {"status", 500}, {"body", "{}"}, {"hold", true}, {"times", 1}});
    tap(*air().power);
    tapBack();
    open("青岚空调");
    tap(*air().modeKeys[0]);
    tapBack();
    release("/datapoint/publish");
    settle();
    open("青岚空调");
    EXPECT_TRUE(air().modeKeys[0]->isSelected() && air().power->isSelected()) << "both were sent later";

    tap(*air().power);
    received();
    home.call("fault", {{"path", "/datapoint/publish"}, {"hold", true}, {"times", 1}});
    tap(*air().power);
    EXPECT_TRUE(until([this] { return !home.call("irReceived").toArray().isEmpty(); }));
    wait(3s);
    setOnline(name, false);
    tap(*air().fanKeys[1]);
    EXPECT_TRUE(toasted("设备不在线"));
    release("/datapoint/publish");
    EXPECT_TRUE(air().power->isSelected()) << "only the later key was refused";

    setOnline(name, true);
    home.call("fault", {{"path", "/datapoint/publish"}, {"hold", true}, {"times", 1}});
    timesAsked("");
    tap(*air().power);
    ASSERT_TRUE(until([&] { return timesAsked("/datapoint/publish") > 0; }));
    wait(3s);
    EXPECT_EQ(sentBy(air().power), "03010103 OFF OFF HEAT 30 MEDIUM, 03010103 ON ON HEAT 30 MEDIUM");
    release("/datapoint/publish");
    setOnline(name, false);
    tap(*air().fanKeys[0]);
    EXPECT_TRUE(toasted("设备不在线"));
    EXPECT_TRUE(air().power->isSelected()) << "the answer to the first came last";
}

}  // namespace
