#include "cloud/user/usersdk.h"
#include "ir/remotes/irairconditionervc.h"
#include "ir/remotes/irtelevisionvc.h"
#include "model/userdefault.h"
#include "platform/files.h"
#include "screens/openpage.h"
#include "support/answers.h"
#include "transmitter.h"
#include "ui/pages/jjnavigationcontroller.h"

namespace {

using namespace ir;
using Sensor = TransmitterTest;

TEST_F(Sensor, ShowsReadingsOnceTheyHaveCome)
{
    hold("/datapoint/get_last");
    stack().push(screens::pageOfDevice(device(name)));
    picture("ir sensor waiting");
    EXPECT_EQ(texts().count("--"), 3);
    release("/datapoint/get_last");
    EXPECT_TRUE(reads("26") && reads("优") && reads("正常"));

    auto& view = sensor();
    const std::tuple<IRSensorView::Reading&, int, const char*, int, const char*, const char*> readings[] = {
        {view.temp, 2, "temp", 22, "22", "橙色"},
        {view.temp, 2, "temp", 23, "23", "绿色"},
        {view.temp, 2, "temp", 28, "28", "绿色"},
        {view.temp, 2, "temp", 29, "29", "橙色"},
        {view.wet, 3, "humidty", 31, "正常", "绿色"},
        {view.wet, 3, "humidty", 30, "干燥", "绿色"},
        {view.wet, 3, "humidty", 70, "正常", "绿色"},
        {view.wet, 3, "humidty", 71, "潮湿", "绿色"},
        {view.airQuality, 4, "air_quality", 3, "良", "绿色"},
        {view.airQuality, 4, "air_quality", 1, "差", "橙色"},
        {view.airQuality, 4, "air_quality", 2, "中", "橙色"}};
    for (const auto& [reading, point, field, value, text, color] : readings) {
        change(name, point, {{field, value}});
        EXPECT_TRUE(sees([&] { return reading.label->text() == text; })) << field << value;
        EXPECT_EQ(reading.imageView->image(),
                  ui::Image::named("S【设备控制】$红外摇控器" + reading.name + color));
    }
    change(name, 4, {{"air_quality", 5}});
    change(name, 3, {{"other", 1}});
    change(name, 2, {{"temp", -12}});
    EXPECT_TRUE(reads("-12") && shows("中") && shows("潮湿"));
    picture("ir sensor poor");
    change(name, 2, {{"temp", 24.6f}});  // which isn't 24.6
    EXPECT_TRUE(sees([&] { return view.temp.label->text() == "24.6"; }));
}

TEST_F(Sensor, RemotesArePagedAndDeleted)
{
    for (const auto* brand : {"青岚", "星澜"}) {
        for (const auto* type : {"电视", "机顶盒", "空调"})
            store(type, "2010001", brand);
    }
    store("冰箱", "2010001");
    openDevice(name);
    picture("ir sensor");
    EXPECT_EQ(sensor().pageControl->numberOfPages(), 2);
    const double top = sensor().gridView->frame().top();
    screen.drag({280, top + 72}, {40, top + 72});
    wait(1s);
    EXPECT_EQ(sensor().pageControl->currentPage(), 1);
    open("青岚冰箱");  // of a kind without a page
    EXPECT_EQ(pageName(), "IRSensorVC");

    const QPointF first(53, top + 32), badge(86, top + 10);
    screen.press(first);
    wait(1s);
    screen.release();
    const auto deleteFirst = [&] {
        screen.tap(badge);
        wait(150ms);
        screen.tap(badge);  // a double tap doesn't answer the question
        wait(1s);
        tap("确定");
        wait(1s);
    };
    deleteFirst();
    EXPECT_EQ(ElecDeivce::select()->size(), 6);
    EXPECT_EQ(sensor().pageControl->numberOfPages(), 1);
    EXPECT_EQ(sensor().gridView->contentOffset().x(), 0);
    picture("ir sensor deleting");
    deleteFirst();
    EXPECT_FALSE(shows("青岚电视"));

    refuseToStore("delete");
    deleteFirst();
    EXPECT_TRUE(toasted("删除失败"));
    EXPECT_TRUE(shows("青岚机顶盒"));
    EXPECT_EQ(ElecDeivce::select()->size(), 5);
    screen.tap(QPointF(160, top - 68));
    EXPECT_FALSE(sensor().gridView->isEditing());
}

TEST_F(Sensor, SaysThatTheRemotesCannotBeRead)
{
    platform::removePath(IRDeviceConfig::dataFilePath());
    QDir().mkpath(IRDeviceConfig::dataFilePath());
    openDevice(name);
    EXPECT_TRUE(shows("获取信息失败"));
    picture("ir sensor unread");
}

TEST_F(Sensor, OpensARemoteOnlyWithItsCodes)
{
    store("电视", "2010001");
    openDevice(name);
    refuse("get_ircode");
    open("青岚电视");
    EXPECT_TRUE(toasted("服务繁忙"));

    const auto folder = CodePackage::control("2010001").folder();
    QFile::link("/nowhere", folder);  // nothing is unpacked through a link
    open("青岚电视");
    EXPECT_TRUE(toasted("解压失败"));
    EXPECT_EQ(pageName(), "IRSensorVC");
    QFile::remove(folder);

    hold("get_ircode");
    tap("青岚电视");
    tapRight();
    EXPECT_TRUE(sees([&] { return timesAsked("get_ircode") > 0; }));
    release("get_ircode");
    EXPECT_EQ(pageName(), "KRDevSettingVC");
    tapBack();
    timesAsked({});
    open("青岚电视");
    EXPECT_EQ(pageName(), "IRTelevisionVC");
    EXPECT_EQ(timesAsked("get_ircode"), 0);
}

// The page as the editors of scenes and linkages open it.
class Actions : public TransmitterTest, public platform::Owner, public devices::KRDeviceDelegate {
protected:
    void edit()
    {
        const auto page =
            std::dynamic_pointer_cast<devices::KRDeviceVC>(screens::pageOfDevice(device(name), 1));
        page->delegate = this;
        page->setCmdActions(actions);
        openPage(page);
        wait(1s);  // its readings are fetched, under an overlay that takes all touches
        arrive();
    }
    void deviceDidSetCmdlist(devices::KRDeviceVC&, const devices::CmdActions& chosen) override
    {
        actions = chosen;
    }
    ui::Button& check(int index)
    {
        return dynamic_cast<ui::Button&>(
            *sensor().gridView->cellForItem(index)->contentView().subviews().back());
    }
    void pressPower(const QString& remote)
    {
        open(remote);
        tap(*pageView<IRTelevisionView>().power_tv);
        tapBack();
    }

    devices::CmdActions actions;
};

TEST_F(Actions, AreRecordedAndRunInAScene)
{
    const auto television = store("电视", "2010001");
    store("空调", "3010103");
    edit();
    EXPECT_FALSE(shows("添加遥控器"));
    open("青岚电视");
    tap(*pageView<IRTelevisionView>().power_tv);
    tap(*pageView<IRTelevisionView>().centerr);
    picture("ir television action");
    tapBack();
    open("青岚空调");
    tapBack();
    EXPECT_TRUE(toasted("没有按键，未添加动作") && !check(1).isSelected());
    open("青岚空调");
    tap(*pageView<IRAirConditionerView>().power);  // it was lit; the next key lights it again
    tap(*pageView<IRAirConditionerView>().modeKeys[0]);
    tapBack();
    EXPECT_TRUE(check(0).isSelected() && check(1).isSelected());
    tapBack();
    EXPECT_EQ(received(), "");
    EXPECT_FALSE(IRAirCondition::selectAll());
    ASSERT_EQ(actions.size(), 2);
    EXPECT_EQ(platform::objectOf(actions[0].desc), (QJsonObject{{"type", "电视"},
                                                                {"brand", "青岚"},
                                                                {"protocol", "2010001"},
                                                                {"elecid", television.uniqueId},
                                                                {"cmd", QJsonObject{{"power", "POWER"}}}}));

    // Looked at again they stay, and the temperature keeps its limit.
    actions[0].delayTime = 0;
    const auto before = actions;
    edit();
    open("青岚电视");
    tapBack();
    open("青岚空调");
    tap(*pageView<IRAirConditionerView>().temperature_up);
    tapBack();
    open("青岚空调");
    platform::removePath(CodePackage::control("3010103").folder());
    tap(*pageView<IRAirConditionerView>().modeKeys[1]);  // without a code it changes nothing
    tapBack();
    EXPECT_TRUE(toasted("动作未更改")) << "though that key is lit";
    tapBack();
    ASSERT_EQ(actions.size(), 2);
    EXPECT_EQ(platform::toJson(actions[0]), platform::toJson(before[0]));

    const auto& sdk = cloud::ZuvoUserSDK::sharedUserSDK();
    const auto token = model::ZDUserDefault::sharedDefault().userToken();
    const auto made =
        answerTo([&](auto done) { sdk.build_mode(token, {.desc = "回家", .actions = actions}, done); });
    answerTo([&](auto done) { sdk.mode_call(token, made.json["mode_id"].toInt(), done); });
    EXPECT_EQ(received(), "02010001 POWER, 03010103 TEMPUP ON HEAT 30 AUTO");
}

TEST_F(Actions, GoWithTheirMarkOrKeyButNotThoseOfAnotherPhone)
{
    store("电视", "2010001");
    const auto gone = store("机顶盒", "1010001");
    store("电视", "02020001", "星澜");
    store("空调", "03030007");  // its package has no code for the state of a new action
    edit();
    for (const auto* remote : {"青岚电视", "青岚机顶盒", "星澜电视"})
        pressPower(remote);
    open("青岚空调");
    tap(*pageView<IRAirConditionerView>().modeKeys[1]);
    EXPECT_TRUE(toasted("没有对应的红外码"));
    tapBack();
    EXPECT_TRUE(toasted("没有对应的红外码"));
    tapBack();
    ASSERT_EQ(actions.size(), 3);
    const auto foreign = actions[1];
    actions += {.desc = "no JSON"};
    gone.remove();
    store("电视", "2010001");  // like the first in all but its id

    edit();
    picture("ir sensor actions");
    for (int i = 0; const bool marked : {true, true, false, false, true})
        EXPECT_EQ(check(i++).isSelected(), marked) << i;
    tap("青岚机顶盒");
    EXPECT_TRUE(toasted("不是本地的遥控器，不能编辑哦"));
    tap(check(0));
    EXPECT_FALSE(check(0).isSelected());
    tap(check(0));
    arrive();
    ASSERT_EQ(pageName(), "IRTelevisionVC") << "only there an action is made";
    tapBack();
    pressPower("星澜电视");
    EXPECT_FALSE(check(0).isSelected() || check(1).isSelected());
    tapBack();
    ASSERT_EQ(actions.size(), 2);
    EXPECT_EQ(actions[0].cmd, foreign.cmd);

    // The remote may have been deleted. Or it is on another phone, and a second tap brings its key back.
    for (const auto taps : {2, 1}) {
        edit();
        for (int i = 0; i < taps; ++i)
            tap(check(4));
        tapBack();
        EXPECT_EQ(std::ranges::count(actions, foreign.cmd, &Action::cmd), taps - 1);
    }

    // Or it was added anew, and the user has it press the same key.
    actions += foreign;
    store("机顶盒", "1010001");
    edit();
    pressPower("青岚机顶盒");
    tapBack();
    ASSERT_EQ(std::ranges::count(actions, foreign.cmd, &Action::cmd), 1);
    EXPECT_NE(actions.last().desc, foreign.desc);
}

}  // namespace
