#include "devices/sensors/gatemagnetismvc.h"
#include "devices/sensors/hotshakervc.h"
#include "devices/sensors/hottabshow.h"
#include "devices/sensors/kickquiltvc.h"
#include "devices/sensors/multihotshakervc.h"
#include "home/notices.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/preferences.h"
#include "screens/openpage.h"
#include "sensortest.h"
#include "support/joining.h"
#include "support/timeofday.h"
#include "ui/kit/activity.h"
#include "ui/pages/jjnavigationcontroller.h"

using namespace devices;

namespace {

const QString shaker = "多联感应器";

struct DoorListener : platform::Owner, ShakerListener {
    using ShakerListener::ShakerListener;
    void shakerDidReport(const QJsonObject&) override { isHeard = true; }
    bool isHeard = false;
};

class Shaker : public SensorTest {
protected:
    HotShakerView& shakerView() { return *all<HotShakerView>().at(0); }
    void tapSwitch() { tapAndSettle(shakerView().switcher()); }
    bool isRinging() { return !all<ShakerResetView>().isEmpty(); }
    // The reports of a hub come in their order: once the door's is here, the earlier ones have been heard.
    void hearAll()
    {
        auto& data = cloud::ZuvoDataSDK::sharedDataSDK();
        EXPECT_TRUE(sees([&] { return !data.missesNotifies(); }));
        DoorListener door(device("大门门磁"));
        data.setNotifyDelegate(&door);
        change("大门门磁", 1, {{"alarm", false}});
        EXPECT_TRUE(sees([&] { return door.isHeard; }));
    }
};

struct Weixin : account::ShareClient {
    bool hasWeixin() const override { return true; }
    void send(const QByteArray& png, const QString& title, account::ShareTarget target) override
    {
        account::shareEnded(target, title.isEmpty() && !QImage::fromData(png).isNull());
    }
};

}  // namespace

TEST_F(Shaker, IsArmedAndWarns)
{
    openDevice(shaker);
    EXPECT_TRUE(shows("休眠中"));
    picture("shaker resting");
    home.call("fault", {{"path", "/build_rule"}, {"hold", true}});
    timesAsked("");
    screen.tap(shakerView().switcher());
    tap(shakerView().switcher());  // too early to count
    mend("/build_rule");
    settle();
    EXPECT_EQ(timesAsked("/build_rule"), 2);
    EXPECT_TRUE(shakerView().defenceOpen());
    const auto& switcher = shakerView().switcher();
    screen.tap(switcher.toWindow().map(switcher.bounds().center()));  // was under way when the answer came
    settle();
    EXPECT_TRUE(shakerView().defenceOpen());
    picture("shaker armed");

    expectPush(shaker, 1, {{"move", 1}}, "多联感应器移动通知");
    expectPush(shaker, 1, {{"move", 1}}, "多联感应器移动通知");  // every time
    expectPush(shaker, 3, {{"dtap", true}}, "多联感应器双击通知");
    EXPECT_TRUE(reads("多联感应器发生震动或位移"));
    picture("shaker alarm");
    hearAll();  // a late report would ring again, over the switch
    tap("复位");

    tapBack();
    EXPECT_EQ(pageName(), "KRMainVC");
    openDevice(shaker);
    EXPECT_TRUE(shakerView().defenceOpen());
    home.call("fault", {{"path", "/rule_list"}, {"hold", true}});
    tap(shakerView().switcher());
    wait(300ms);
    ASSERT_EQ(all<ui::ActivitySign>().size(), 1);
    EXPECT_TRUE(all<ui::ActivitySign>()[0]->isInside(shakerView().switcher()));
    picture("busy shaker");
    refuse("/del_rule_list");
    mend("/rule_list");
    settle();
    EXPECT_TRUE(all<ui::ActivitySign>().isEmpty());
    EXPECT_TRUE(toasted("不行"));
    EXPECT_TRUE(shakerView().defenceOpen());
    tapSwitch();
    EXPECT_FALSE(shakerView().defenceOpen());
    expectNoPush(shaker, 1, {{"move", 1}});

    EXPECT_TRUE(sees([&] { return isRinging(); }));
    const auto* reset = screen.find("复位");
    ASSERT_TRUE(reset);
    const auto place = reset->toWindow().map(reset->bounds().center());
    hearAll();
    tap("复位");
    EXPECT_FALSE(isRinging());
    change(shaker, 1, {{"move", 1}});
    EXPECT_TRUE(sees([&] { return isRinging(); }));
    screen.tap(place);
    EXPECT_TRUE(isRinging()) << "a tap that was meant for the page resets no alarm";
}

// Devices that were added all in one go have no name.
TEST_F(Shaker, AndOthersPushNoIdInThePlaceOfAName)
{
    const auto sensor = device(shaker), gas = device("厨房燃气"), door = device("大门门磁");
    for (const auto& one : {sensor, gas, door})
        one->setAlias({});
    openDevice(sensor->epId());
    tapSwitch();
    expectPush(sensor->epId(), 1, {{"move", 1}}, "移动通知");
    stack().popToMain(false);
    openDevice(gas->epId());
    tapRight();
    tapAndSettle(noticeSwitch());
    expectPush(gas->epId(), 4, {{"alarm", false}}, "燃气报警");
    stack().popToMain(false);
    openDevice(door->epId());
    auto& half = pageView<GateMagnetismView>().segment().noticeHalf();
    tapAndSettle(half);  // off: the rule has its name
    tapAndSettle(half);
    expectPush(door->epId(), 1, {{"alarm", true}}, "门磁打开");
}

TEST_F(Shaker, DoesNotSayThatItSleepsWhileThatIsBeingRead)
{
    startAtHome();
    home.call("fault", {{"path", "/rule_list"}, {"hold", true}});
    stack().push(screens::pageOfDevice(device(shaker)));
    wait(3s);
    EXPECT_TRUE(shows("正在读取中") && !shows("休眠中"));
}

TEST_F(Shaker, DoesNotTakeAFailedQueryForSleep)
{
    openDevice(shaker);
    tapSwitch();
    tapBack();
    refuse("/rule_list");
    openDevice(shaker);
    EXPECT_TRUE(toasted("获取消息通知状态失败"));
    EXPECT_FALSE(shows("休眠中"));
    picture("shaker unknown");
    timesAsked("");
    tapSwitch();
    EXPECT_TRUE(shakerView().defenceOpen());
    EXPECT_EQ(timesAsked("/build_rule"), 0);

    // The last list that the phone has seen is the one with the rules that were then deleted.
    tapSwitch();
    tapBack();
    cut("/rule_list");
    openDevice(shaker);
    EXPECT_FALSE(shakerView().defenceOpen());
    EXPECT_TRUE(shows("状态未知"));
    cut("/rule_list", false);
    toasts();
    wait(5s);  // it reads again by itself
    EXPECT_TRUE(reads("休眠中"));
    EXPECT_EQ(toasts(), QStringList());
}

TEST_F(Shaker, RingsAlsoWhileItSleepsAndBehindOtherTabs)
{
    setTime(home, "2016-05-03T07:58");
    openDevice(shaker);
    change(shaker, 2, {{"shake", 0}});
    change("敲敲", 1, {{"move", 1}});
    hearAll();
    EXPECT_FALSE(isRinging());

    const std::pair<int, QJsonObject> reports[] = {{2, {{"shake", 3}}}, {4, {{"open", true}}}};
    for (const auto& [dpId, value] : reports) {
        change(shaker, dpId, value);
        EXPECT_TRUE(sees([&] { return isRinging(); }));
        EXPECT_TRUE(shows("2016年05月03日") && shows("07:58:00"));
        tap("复位");
        EXPECT_FALSE(isRinging());
    }

    tap("消息");
    passTime(home, 5min);
    change(shaker, 3, {{"dtap", true}});
    EXPECT_TRUE(reads("08:03:00"));  // among the messages
    picture("shaker messages");
    tap("我的");
    EXPECT_TRUE(isRinging());
    EXPECT_TRUE(shows("08:03:00"));
    tap("商城");
    EXPECT_EQ(texts().count("商城"), 2);
    wait(16s);  // it has loaded, or given up
    tapBack();
    EXPECT_EQ(pageName(), "KRMainVC");
}

TEST_F(Shaker, SaysThatItIsOffLineAlsoWhenItIsArmed)
{
    openDevice(shaker);
    tapSwitch();
    tapBack();
    setOnline(shaker, false);
    openDevice(shaker);
    EXPECT_TRUE(shows("已布防") && shows("离线"));
    picture("shaker off line");
    for (const bool online : {true, false}) {  // while the page is open
        setOnline(shaker, online);
        wait(60s);
        EXPECT_TRUE(sees([&] { return shows("离线") != online; }));
    }
    setOnline(shaker, true);
    change(shaker, 1, {{"move", 0}});
    EXPECT_TRUE(sees([&] { return !shows("离线"); }));

    // An answer from before the report is late.
    const QString status = "/endpoint/get_status";
    setOnline(shaker, false);
    timesAsked("");
    home.call("fault", {{"path", status}, {"hold", true}});
    wait(60s);
    EXPECT_TRUE(sees([&] { return timesAsked(status) > 0; }));
    setOnline(shaker, true);
    change(shaker, 1, {{"move", 1}});
    EXPECT_TRUE(sees([&] { return isRinging(); }));
    mend(status);
    settle();
    EXPECT_FALSE(shows("离线"));
}

TEST_F(Shaker, IsArmedFromTheTileOfAHubThatItHasLeft)
{
    startAtHome();
    addToHub(home, *device(shaker), otherHub);
    wait(3s);
    settle();
    setOnline(shaker, false);  // at the former hub
    restart();
    openDevice(shaker);
    EXPECT_TRUE(shows("离线"));
    const auto move = [this] {
        home.call("change", {{"accessId", otherHubAccessId},
                             {"endPoint", device(shaker)->epId()},
                             {"point", 1},
                             {"value", QJsonObject{{"move", 1}}}});
    };
    move();
    EXPECT_TRUE(sees([&] { return isRinging(); }));
    tap("复位");
    tapSwitch();
    move();
    EXPECT_EQ(alerts(), QStringList{"多联感应器移动通知"});
}

TEST_F(Shaker, IsRenamedFromItsMenu)
{
    const auto sensor = device(shaker);
    openPage("HotTabShow", home::Devices{sensor});
    platform::notify(home::deviceRenamed, device("敲敲"));
    EXPECT_FALSE(shows("敲敲"));
    tapRight();
    picture("shaker menu");
    screen.tap(QPointF(40, 300));
    EXPECT_FALSE(shows("编辑设备名称"));

    tapRight();
    sensor->online = false;
    tap("编辑设备名称");
    EXPECT_TRUE(toasted("设备离线，无法操作！"));
    sensor->online = true;
    tap("编辑设备名称");
    fill(*all<ui::TextField>().at(0), "保险柜");
    tap("更新");
    EXPECT_TRUE(sees([&] { return !shows("更新") && shows("休眠中") && shows("保险柜"); }));
    EXPECT_FALSE(shows("编辑设备名称"));
}

TEST_F(Shaker, OffersToAddADeviceAsAMainPage)
{
    openPage(HotTabShow::initWithType(HotShakerVC::Main, {device(shaker)}));
    tapBack();
    tapRight();
    tap("添加设备");
    EXPECT_EQ(pageName(), "KROneKeyVC");
}

TEST_F(Shaker, StandsInTheSecurityCentreWithOthers)
{
    const auto sensor = device(shaker);
    const auto away = std::make_shared<home::KRDeviceInfo>();
    away->setAlias("阳台窗户");
    openPage(HotTabShow::initWithType(HotShakerVC::InCentre, {away, sensor}));
    picture("security centre");
    const auto tiles = all<ShakerTile>();
    ASSERT_EQ(tiles.size(), 2);
    for (const auto* tile : tiles)
        EXPECT_EQ(tile->online(), tile->name() == shaker);
    screen.tap(QPointF(260, 410));  // the tile with the plus does nothing
    Device told;
    const auto listening = platform::observe(
        "shakerChange", [&](const platform::Notice& notice) { told = std::any_cast<Device>(notice.object); });
    tap(shaker);
    EXPECT_TRUE(reads("休眠中"));
    EXPECT_EQ(told, sensor);
    tapBack();
    EXPECT_TRUE(shows("安全防御"));
    tapBack();
    EXPECT_EQ(pageName(), "KRMainVC");
    openPage(HotTabShow::initWithType(HotShakerVC::InCentre, {sensor}));
    tap(all<MultiHotShakerView>().at(0)->btn_more());
    EXPECT_EQ(pageName(), "KROneKeyVC");

    for (const auto& [count, height] : {std::pair(0, 562), {3, 562}, {4, 668}}) {
        openPage("MultiHotShakerVC", home::Devices(count, away));
        EXPECT_EQ(pageView<MultiHotShakerView>().scrollView().contentSize().height(), height);
        tapBack();
        EXPECT_EQ(pageName(), "KROneKeyVC");
    }
}

TEST_F(Shaker, CountsKicksAlsoWhileItsPageIsClosed)
{
    const auto count = [&] { return all<KickCountView>().at(0)->label_count().text(); };
    const auto kick = [&] { change(shaker, 1, {{"move", 1}}); };
    setTime(home, "2016-05-03T21:00");
    openDevice(shaker);
    dynamic_cast<HotShakerVC&>(*page<ui::TabController>().selectedViewController()->children().at(0))
        .kickquilt();
    wait(1s);
    picture("kick tip");
    tap("知道了");
    picture("kick start");
    kick();
    EXPECT_TRUE(sees([&] { return page<KickQuiltVC>().shakeCount() == 1; }));
    passTime(home, 1min);
    tap("开始");
    EXPECT_EQ(count(), "0");
    EXPECT_EQ(platform::preferences().text("C00124b000000000f"), "2016-05-03 21:01:00");
    change(shaker, 1, {{"move", 0}});
    kick();
    EXPECT_TRUE(sees([&] { return count() == "1"; }));
    picture("kick count");
    tapBack();
    EXPECT_EQ(platform::preferences().integer("T00124b000000000f"), 1);

    kick();
    kick();
    restart();
    openPage("KickQuiltVC", device(shaker));
    tap("不再提示");
    EXPECT_EQ(count(), "3");
    cloud::ZuvoDataSDK::sharedDataSDK().unsetNotifyDelegate(&page<KickQuiltVC>());  // the phone sleeps
    kick();
    hearAll();
    cloud::ZuvoDataSDK::sharedDataSDK().setNotifyDelegate(&page<KickQuiltVC>());
    platform::notify(platform::phonenotice::willEnterForeground);
    EXPECT_TRUE(sees([&] { return count() == "4"; }));
    tapBack();
    hearAll();  // the broker is back: that would have the next page read again, and say nothing
    refuse("/datapoint/list_data");
    openPage("KickQuiltVC", device(shaker));
    EXPECT_TRUE(toasted("不行"));
    EXPECT_EQ(count(), "4");
    wait(5s);
    tapBack();
    platform::preferences().set("T00124b000000000f", 1200);  // more than the cloud remembers
    openPage("KickQuiltVC", device(shaker));
    EXPECT_FALSE(shows("不再提示"));
    EXPECT_EQ(count(), "999");

    tap("结束");
    EXPECT_TRUE(shows("99%"));
    picture("kick result");
    tap("分享");
    picture("kick share");
    tap(all<account::SharePopView>().at(0)->weixin());
    EXPECT_TRUE(toasted("您未安装微信！"));
    EXPECT_EQ(page<KickQuiltVC>().shakeCount(), 1200);
    account::setShareClient(std::make_unique<Weixin>());
    tap("分享");
    tap(all<account::SharePopView>().at(0)->friends());
    account::setShareClient({});
    EXPECT_TRUE(reads("内容成功发送到朋友圈！"));
    tap("确定");
    tapBack();
    EXPECT_EQ(platform::preferences().integer("T00124b000000000f"), 0);
    openPage("KickQuiltVC", device(shaker));
    EXPECT_TRUE(all<KickCountView>().isEmpty());
}

TEST_F(Shaker, WithoutANetworkNoKicksOfAnotherNightAreCounted)
{
    setTime(home, "2016-05-03T21:00");
    for (const int kicks : {1, 0}) {
        openPage("KickQuiltVC", device(shaker));
        if (kicks)
            tap("不再提示");
        tap("开始");
        if (kicks)
            change(shaker, 1, {{"move", 1}});
        EXPECT_TRUE(sees([&] { return page<KickQuiltVC>().shakeCount() == kicks; }));
        tapBack();
        passTime(home, 10min);
        if (!kicks)
            cut("/datapoint/list_data");
        openPage("KickQuiltVC", device(shaker));
        EXPECT_EQ(page<KickQuiltVC>().shakeCount(), kicks);
        tap("结束");
        tapBack();
        passTime(home, 24h);
    }
}

TEST(KickRating, FollowsTheCount)
{
    const int ratings[][3] = {{0, 1, 1},    {1, 5, 1},    {60, 30, 1},  {61, 35, 2}, {140, 70, 2},
                              {141, 75, 3}, {190, 95, 3}, {200, 98, 3}, {201, 99, 3}};
    for (const auto& [count, percent, stars] : ratings) {
        EXPECT_EQ(ratingOfKicks(count).percent, percent) << count;
        EXPECT_EQ(ratingOfKicks(count).stars, stars) << count;
    }
}

TEST_F(Shaker, CountsShakesOnlyWhileTheyAreSeen)
{
    openPage("ShakeCounterVC", device(shaker));
    change(shaker, 2, {{"shake", 1}});
    change(shaker, 2, {{"shake", 0}});
    change(shaker, 1, {{"move", 1}});
    home.call("change",
              {{"device", shaker}, {"point", 2}, {"value", QJsonObject{{"shake", 4}}}, {"type", 1}});
    hearAll();
    EXPECT_TRUE(texts().contains("2"));
    picture("shake counter");
    openPage("HeaterVC", device("电视插座"));
    change(shaker, 2, {{"shake", 1}});
    hearAll();
    tapBack();
    EXPECT_TRUE(texts().contains("2"));
}
