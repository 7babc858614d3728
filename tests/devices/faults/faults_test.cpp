#include "cloud/data/sdkcache.h"
#include "devices/air/aircleanerview.h"
#include "devices/appliances/krmusicvc.h"
#include "devices/appliances/sweeprobotview.h"
#include "devices/lighting/curtainview.h"
#include "devices/lighting/zslightview.h"
#include "devices/lighting/zsswitchview.h"
#include "devices/sensors/gasalarmvc.h"
#include "devices/sensors/gatemagnetismview.h"
#include "devices/sensors/thinfraredvc.h"
#include "devices/sockets/smartplugview.h"
#include "devices/sockets/socketview.h"
#include "platform/http.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "screens/openpage.h"
#include "support/application.h"
#include "ui/kit/activity.h"
#include "ui/kit/switch.h"
#include "ui/pages/jjnavigationcontroller.h"

// Every kind of device page against everything that can go wrong between it and its device. Whatever happens,
// a page shows the present value or says that it doesn't know it; afterwards it is right again by itself.
using namespace devices;

namespace {

class DevicePages;
using Shows = std::optional<bool>;

struct Row {
    const char* name;
    const char* device;
    int dpId;
    QJsonObject before, now;  // the page's default isn't the latter
    // Whether the page shows the present value; nothing while it shows none.
    std::function<Shows(DevicePages&)> shows;
    // Safety is never claimed without a current value, not even beside the bar's mark.
    bool isSafety = false;
    // What sends the present value when it is tapped.
    std::function<ui::View&(DevicePages&)> control = {};
    bool needsCloud = false;  // for its commands
    bool isReady = false;     // for taps before the state is known: none asks for the opposite

    friend void PrintTo(const Row& row, std::ostream* stream) { *stream << row.device; }
};

struct Fault {
    const char* name;
    std::function<void(DevicePages&)> begin;  // and the page is open
    std::function<void(DevicePages&)> end;
    bool isOrdinary = false;  // the page may draw its default then, as long as it claims no safety
};

class DevicePages : public ApplicationTest, public testing::WithParamInterface<Row> {
public:
    static std::vector<Row> rows();
    static const std::vector<Fault>& faults();

protected:
    const Row& row() const { return GetParam(); }
    QString name() const { return row().device; }

    void report(const QJsonObject& value)
    {
        if (value.contains("setloc"))  // a motor would take its time
            home.call("curtain", {{"device", name()}, {"opening", value["setloc"]}});
        else
            change(name(), row().dpId, value);
    }
    // The page that opens afterwards doesn't hear of it.
    void reportBeforehand(const QJsonObject& value)
    {
        report(value);
        becomes(name(), row().dpId, value);
    }
    void begin()
    {
        device(name());
        reportBeforehand(row().before);
        cloud::ZuvoSdkCache::clearReplies();
    }
    void open() { openDevice(name()); }

    void spoil(const QString& path, int status, const QString& body)
    {
        home.call("fault", {{"path", path}, {"status", status}, {"body", body}});
    }
    void mend(const QString& path) { home.call("fault", {{"path", path}}); }
    void setBroker(bool reached) { home.setGate("mqtt", simulator::Faults{.refuse = !reached}); }
    void setCloud(bool reached)
    {
        home.setGate("https", simulator::Faults{.refuse = !reached});
        setBroker(reached);
    }
    void setNetwork(bool there)
    {
        setCloud(there);
        setReachability(there ? platform::Reachability::WiFi : platform::Reachability::None);
    }

    // Whether a tap's command has come to the hub or the cloud since the last question. Sockets are also
    // asked to measure.
    bool isCommanded()
    {
        const auto taken = home.call("commands", {{"hub", device(name())->gwId}}).toArray();
        const auto isFromTap = [&](const QJsonValue& one) {
            return one["command"].toString().contains(row().now.keys().first());
        };
        return timesAsked("/publish") > 0 || std::ranges::any_of(taken, isFromTap);
    }

    bool saysUnknown() { return shows("状态未知") || shows("离线"); }
    bool isHonest(bool mayDrawDefault = false)
    {
        if (shows("状态未知") && shows("离线"))  // which is it?
            return false;
        return row().shows(*this).value_or(true) || (!row().isSafety && (mayDrawDefault || saysUnknown()));
    }
    bool isRight() { return row().shows(*this) == true && !saysUnknown(); }
    // Time passes only between requests: one that it overtook would time out.
    template <class Condition>
    bool comesTo(Condition condition)
    {
        return until([&] {
            if (platform::requestsUnderWay() == 0)
                wait(250ms);
            return condition();
        });
    }
    template <class Condition>
    bool stays(Condition condition)
    {
        for (int second = 0; second < 15; ++second) {
            wait(1s);
            settle();
            if (!condition())
                return false;
        }
        return true;
    }
    std::string seen() { return texts().join('|').toStdString(); }
};

// Those from which the device is worked.
class CommandedPages : public DevicePages {
public:
    static std::vector<Row> rows()
    {
        auto rows = DevicePages::rows();
        std::erase_if(rows, [](const Row& row) { return !row.control; });
        return rows;
    }
};

std::vector<Row> DevicePages::rows()
{
    using Page = DevicePages&;
    const auto sign = [](Page page) -> Shows {
        const auto word = page.all<AlarmSign>().at(0)->caption().text();
        return word == "报警" ? Shows(true) : word == "安全" ? Shows(false) : Shows();
    };
    const auto valve = [](Page) -> Shows {
        const auto& view = pageView<GasAlarmView>();
        const bool open = view.openButton->isSelected(), shut = view.closeButton->isSelected();
        return open || shut ? Shows(shut && !open) : Shows();
    };
    const auto door = [](Page page) -> Shows {
        const auto texts = page.texts();
        return texts.contains("未知") || texts.contains("离线") ? Shows()
                                                                : Shows(pageView<GateMagnetismView>().open());
    };
    const auto reads = [](const QString& text) {
        return [text](Page page) -> Shows { return page.shows(text); };
    };
    const auto lit = [](auto control) {
        return [control](Page page) -> Shows {
            auto& button = dynamic_cast<ui::Button&>(control(page));
            return page.all<ui::Button>().contains(&button) ? Shows(button.isSelected()) : Shows();
        };
    };
    const auto plug = [](Page) -> Shows { return pageView<SmartPlugView>().powerOn(); };
    const auto slide = [](Page) -> ui::View& { return pageView<SmartPlugView>().switchBtn(); };
    const auto relay = [](Page) -> ui::View& { return pageView<MeteringSocketView>().switchBtn(); };
    const auto gang = [](Page) -> ui::View& { return *pageView<ZSSwitchView>().gang(2); };
    const auto bulb = [](Page) -> ui::View& { return pageView<ZSLightView>().lightCtrlButton(); };
    const auto opening = [](Page) -> ui::View& {
        return pageView<CurtainView>().column(CurtainView::OneWay).button(CurtainMove::Open);
    };
    const auto power = [](Page) -> ui::View& { return pageView<air::AirCleanerView>().button(air::Power); };
    const auto robot = [](Page) -> ui::View& { return *pageView<SweepRobotView>().centerBtn; };
    const auto player = [](Page) -> ui::View& { return *pageView<KRMusicView>().playBtn; };
    // The uppermost: they are made in the order of the cloud's answers.
    const auto card = [](Page page) -> ui::Switch& {
        const auto switches = page.all<ui::Switch>();
        return **std::ranges::min_element(switches, {},
                                          [](const auto* one) { return one->toWindow().map(QPointF()).y(); });
    };

    const QJsonObject off{{"sw", false}}, on{{"sw", true}};
    return {
        {"smoke", "烟雾报警", 3, {{"Alarm", false}}, {{"Alarm", true}}, sign, true},
        {"motion", "走廊感应器", 5, {{"iralarm", true}}, {{"iralarm", false}}, sign, true},
        {"gas", "厨房燃气", 4, {{"alarm", true}}, {{"alarm", false}}, sign, true},
        {"valve",
         "厨房燃气",
         1,
         {{"valve", true}},
         {{"valve", false}},
         valve,
         true,
         [](Page) -> ui::View& { return *pageView<GasAlarmView>().closeButton; },
         false,
         true},
        {"door", "大门门磁", 1, {{"alarm", false}}, {{"alarm", true}}, door, true},
        {"plug", "电视插座", 6, off, on, plug, false, slide},
        {"mobileplug", "移动插座", 1, {{"bool", false}}, {{"bool", true}}, plug, false, slide},
        {"socket",
         "空调插座",
         1,
         {{"Relay_Switch", false}},
         {{"Relay_Switch", true}},
         lit(relay),
         false,
         relay},
        {"heater", "热水器插座", 3, {{"switch", false}}, {{"switch", true}}, lit(relay), false, relay},
        {"wallswitch", "客厅开关", 2, off, on, lit(gang), false, gang},
        {"light", "餐厅调光灯", 1, off, on, lit(bulb), false, bulb},
        {"curtain",
         "客厅窗帘",
         1,
         {{"control", 2}},
         {{"control", 1}},
         lit(opening),
         false,
         opening,
         false,
         true},
        {"curtainmotor", "书房窗帘", 3, {{"setloc", 40}}, {{"setloc", 90}}, reads("开度 90 %")},
        {"cleaner", "空气净化器", 1, {{"power", false}}, {{"power", true}}, lit(power), false, power},
        {"station", "空气电台", 3, {{"pm25", 58}}, {{"pm25", 231}}, reads("231")},
        {"robot", "扫地机器人", 9, {{"play_pause", false}}, {{"play_pause", true}}, lit(robot), false, robot},
        {"music", "音乐播放器", 1, {{"cmd", "start"}}, {{"cmd", "pause"}}, lit(player), false, player},
        {"infrared", "红外遥控", 2, {{"temp", 26}}, {{"temp", 33}}, reads("33")},
        {"readings", "阳台气象站", 1, {{"temp", 23}}, {{"temp", 33}}, reads("33")},
        {"generic", "场景面板", 1, off, on,
         [=](Page page) -> Shows {
             return page.all<ui::Switch>().isEmpty() ? Shows() : Shows(card(page).isOn());
         },
         false, card, true},
    };
}

const std::vector<Fault>& DevicePages::faults()
{
    using Page = DevicePages&;
    static const QString last = "/datapoint/get_last",
                         refusal = R"({"error_code": 10000, "error": "服务器繁忙"})";
    const auto endSpoiling = [](Page page) { page.mend(last); };
    const auto connect = [](Page page) { page.setNetwork(true); };
    static const std::vector<Fault> faults{
        {"the values are refused",
         [](Page page) {
             page.spoil(last, 200, refusal);
             page.reportBeforehand(page.row().now);
             page.open();
         },
         endSpoiling},
        {"the value has never been reported",
         [](Page page) {
             page.home.call("fault", {{"path", last},
                                      {"device", page.name()},
                                      {"point", page.row().dpId},
                                      {"status", 200},
                                      {"body", ""}});
             page.open();
         },
         [](Page page) {
             page.mend(last);
             page.report(page.row().now);
         },
         true},
        {"the values meet a broken server on a later visit",
         [](Page page) {
             page.open();
             page.tapBack();
             page.spoil(last, 502, "<html>Bad Gateway</html>");
             page.reportBeforehand(page.row().now);
             page.open();
         },
         endSpoiling},
        {"there is no network",
         [](Page page) {
             page.reportBeforehand(page.row().now);
             page.setNetwork(false);
             page.open();
         },
         connect},
        {"there is no network on a later visit",
         [](Page page) {
             page.open();
             page.tapBack();
             page.reportBeforehand(page.row().now);
             page.setNetwork(false);
             page.open();
         },
         connect},
        {"there is no network, and the device was off line on the last visit",
         [](Page page) {
             page.setOnline(page.name(), false);
             page.open();
             page.tapBack();
             page.setOnline(page.name(), true);
             page.reportBeforehand(page.row().now);
             page.setNetwork(false);
             page.open();
         },
         connect},
        {"the broker is gone",
         [](Page page) {
             page.open();
             page.setBroker(false);
             page.report(page.row().now);
         },
         [](Page page) { page.setBroker(true); }},
        {"the phone slept, and the cloud fails",
         [](Page page) {
             page.open();
             platform::notify(platform::phonenotice::didEnterBackground);
             page.setBroker(false);
             page.report(page.row().now);
             page.spoil("/get_status", 502, "");
             page.setBroker(true);
             platform::notify(platform::phonenotice::willEnterForeground);
         },
         [](Page page) { page.mend("/get_status"); }},
        {"the device is off line",
         [](Page page) {
             page.open();
             page.setOnline(page.name(), false);
             page.report(page.row().now);
             page.wait(60s);  // when it is asked again
             page.settle();
         },
         [](Page page) { page.setOnline(page.name(), true); }},
        {"the device was off line before",
         [](Page page) {
             page.reportBeforehand(page.row().now);
             page.setOnline(page.name(), false);
             page.open();
         },
         [](Page page) { page.setOnline(page.name(), true); }},
    };
    return faults;
}

}  // namespace

TEST_P(DevicePages, AreRightOrSayThatTheyDoNotKnow)
{
    for (const auto& fault : faults()) {
        SCOPED_TRACE(fault.name);
        begin();
        fault.begin(*this);
        const auto isHonest = [&] { return this->isHonest(fault.isOrdinary); };
        EXPECT_TRUE(comesTo(isHonest) && stays(isHonest)) << seen();
        picture(QString("fault %1, %2").arg(row().name, fault.name));
        fault.end(*this);
        EXPECT_TRUE(comesTo([&] { return isRight(); })) << seen();
        tapBack();
        settle();
    }
}

// A page shows its default until it knows the state. A tap then would ask for what the device does already.
TEST_P(CommandedPages, TakeNoTouchBeforeTheyKnowTheState)
{
    begin();
    open();
    const auto& control = row().control(*this);
    const auto place = control.toWindow().map(control.bounds().center());
    tapBack();
    reportBeforehand(row().now);  // only once: a second report of the same isn't waited for
    for (const char* late : {"", "/datapoint/get_last"}) {
        SCOPED_TRACE(late);
        isCommanded();  // by what came before
        home.call("fault", {{"path", late}, {"hold", true}});
        stack().push(screens::pageOfDevice(device(name())));
        bool obeys = false;
        for (const auto pause : {100ms, 900ms, 2500ms}) {
            wait(pause);
            // A curtain has no buttons before the cloud has listed them, which may come while the finger is
            // down.
            obeys = row().isReady && all<ui::View>().contains(&row().control(*this));
            screen.tap(place);
        }
        if (!*late && !row().needsCloud) {  // at home the device obeys all the same
            wait(1s);
            EXPECT_TRUE(saysUnknown());
            EXPECT_FALSE(shows("加载中"));
        }
        home.call("fault", {{"path", late}});
        EXPECT_TRUE(comesTo([&] { return isRight(); })) << seen();
        EXPECT_EQ(until([&] { return isCommanded(); }, obeys ? 5s : 0s), obeys);
        tapBack();
    }
}

TEST_P(CommandedPages, ShowWhatBecomesOfACommand)
{
    begin();
    open();
    home.call("setDeaf", {{"device", name()}});
    isCommanded();
    tap(row().control(*this));
    EXPECT_TRUE(until([&] { return isCommanded(); }));  // or it would count as lost when time passes
    EXPECT_TRUE(sees([&] { return row().shows(*this) == true; })) << seen();
    EXPECT_TRUE(comesTo([&] { return row().shows(*this) == false; })) << seen();
    home.call("setDeaf", {{"device", name()}, {"deaf", false}});

    if (row().needsCloud)
        return;
    // The hub obeys without the cloud, which can't tell of it.
    setCloud(false);
    tap(row().control(*this));
    EXPECT_TRUE(becomes(name(), row().dpId, row().now));
    EXPECT_TRUE(comesTo([&] { return isHonest(); }) && stays([&] { return isHonest(); })) << seen();
    picture(QString("fault %1, switched without the cloud").arg(row().name));
    setCloud(true);
    EXPECT_TRUE(comesTo([&] { return isRight(); })) << seen();
}

// Away from home an answer takes its time. Who sees nothing happen taps again, and means the same.
TEST_P(CommandedPages, TellThatACommandIsUnderWayAndRepeatItAtASecondTap)
{
    begin();
    goAway();
    open();
    const auto& control = dynamic_cast<ui::Control&>(row().control(*this));
    const auto isRead = [&] { return control.isEnabled() && !saysUnknown() && !shows("加载中"); };
    ASSERT_TRUE(comesTo([&] { return isRead() && row().shows(*this) == false; }));
    settle();
    home.setGate("mqtt", {.hold = true});
    home.call("fault", {{"path", ""}, {"hold", true}});  // no reading tells what was done, either
    const auto signs = [&] {
        return std::ranges::count_if(all<ui::ActivitySign>(),
                                     [&](const auto* sign) { return sign->isInside(control); });
    };
    tap(control);
    wait(100ms);
    EXPECT_EQ(signs(), 0);
    wait(150ms);
    const bool showsItself = dynamic_cast<const ui::Switch*>(&control);
    EXPECT_EQ(signs(), showsItself ? 0 : 1);
    if (showsItself)  // and a second tap is meant to undo it
        return;
    picture(QString("busy %1").arg(row().name));

    screen.press(control.toWindow().map(control.bounds().center()));
    home.call("fault", {{"path", ""}});
    EXPECT_TRUE(until([&] { return row().shows(*this) == true; }));
    screen.release();
    settle();
    EXPECT_EQ(signs(), 0);
    EXPECT_EQ(row().shows(*this), true) << seen();
    const auto value = valueOf(name(), row().dpId).toObject();
    EXPECT_EQ(platform::joined(value, row().now), value);
    home.setGate("mqtt");
}

// Away from home nothing is gained by a tap before the state is known. But the hub may only be heard late.
TEST_F(ApplicationTest, APageWaitsForTheStatusUntilItsHubIsHeard)
{
    const auto page = screens::pageOfDevice(device("电视插座"));
    goAway();
    home.call("fault", {{"path", ""}, {"hold", true}});
    stack().push(page);
    wait(8s);
    EXPECT_TRUE(shows("加载中") && shows("状态未知"));
    goAway(false);
    wait(1s);
    EXPECT_FALSE(shows("加载中"));
    tap(pageView<SmartPlugView>().switchBtn());
    EXPECT_TRUE(until([&] { return !home.call("commands", {{"hub", hub}}).toArray().isEmpty(); }));
    home.call("fault", {{"path", ""}});
}

TEST_F(ApplicationTest, APageAtHomeWaitsFourSecondsForEachAnswer)
{
    const QString values = "/datapoint/get_last";
    const auto page = screens::pageOfDevice(device("电视插座"));
    timesAsked(values);
    home.call("fault", {{"path", values}, {"hold", true}});
    stack().push(page);
    EXPECT_TRUE(until([&] { return timesAsked(values) > 0; }));
    wait(3s);
    EXPECT_TRUE(shows("加载中"));
    wait(1500ms);
    EXPECT_TRUE(shows("状态未知") && !shows("加载中"));
    home.call("fault", {{"path", values}});
}

TEST_F(ApplicationTest, ADeviceThatIsBackTakesNoTouchBeforeItsStateIsKnown)
{
    const auto *name = "电视插座", *values = "/datapoint/get_last";
    setOnline(name, false);
    openDevice(name);
    change(name, 6, {{"sw", true}});
    home.call("commands", {{"hub", hub}});
    home.call("fault", {{"path", values}, {"hold", true}});
    setOnline(name, true);
    page<KRDeviceVC>().checkDeviceOnLineOrOff();
    EXPECT_TRUE(until([&] { return !shows("离线"); }));
    tap(pageView<SmartPlugView>().switchBtn());
    EXPECT_TRUE(home.call("commands", {{"hub", hub}}).toArray().isEmpty());
    home.call("fault", {{"path", values}});
    EXPECT_TRUE(sees([] { return pageView<SmartPlugView>().powerOn(); }));
    settle();  // it takes touches when all values have come
    tap(pageView<SmartPlugView>().switchBtn());
    EXPECT_TRUE(becomes(name, 6, {{"sw", false}}));
}

// What was asked for before a device went off line isn't shown among the words that say so.
TEST_F(ApplicationTest, ALateValueOfADeviceThatIsOffLineIsNotDrawn)
{
    const struct {
        const char* name;
        int dpId;
        const char *value, *offLine;
    } devices[] = {
        {"空气电台", 3, "58", "离线"}, {"电视插座", 4, "35w", "--w"}, {"热水器插座", 1, "219.8V", "--V"}};
    for (const auto& [name, dpId, value, offLine] : devices) {
        SCOPED_TRACE(name);
        openDevice(name);
        EXPECT_TRUE(reads(value));
        settle();
        home.call("requests");
        // Only this one: the status would wait for a connection if all of them were held.
        home.call("fault", {{"path", "/datapoint/get_last"}, {"point", dpId}, {"hold", true}});
        platform::notify(platform::phonenotice::willEnterForeground);
        const auto isAsked = [dpId = QString::number(dpId)](const QJsonValue& request) {
            return request["path"].toString().endsWith("get_last") && request["fields"]["dp_id"] == dpId;
        };
        EXPECT_TRUE(sees([&] { return std::ranges::any_of(home.call("requests").toArray(), isAsked); }));
        setOnline(name, false);
        page<KRDeviceVC>().checkDeviceOnLineOrOff();
        EXPECT_TRUE(until([&] { return shows(offLine) && !shows(value); }));
        home.call("fault", {{"path", "/datapoint/get_last"}});
        settle();
        EXPECT_FALSE(shows(value));
        setOnline(name, true);
        page<KRDeviceVC>().checkDeviceOnLineOrOff();
        EXPECT_TRUE(reads(value));
        tapBack();
    }
}

const auto nameOf = [](const auto& row) { return row.param.name; };
INSTANTIATE_TEST_SUITE_P(, DevicePages, testing::ValuesIn(DevicePages::rows()), nameOf);
INSTANTIATE_TEST_SUITE_P(, CommandedPages, testing::ValuesIn(CommandedPages::rows()), nameOf);
