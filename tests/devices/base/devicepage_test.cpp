#include "devices/base/krdevicevc.h"
#include "platform/http.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/signedinhome.h"
#include "ui/kit/toast.h"
#include "ui/pages/jjnavigationcontroller.h"

#include <QRegularExpression>

using namespace devices;
using namespace std::chrono_literals;

namespace {

// A page that writes down what it hears of its device.
class Page : public KRDeviceVC {
public:
    using KRDeviceVC::KRDeviceVC;
    using KRDeviceVC::send;
    using KRDeviceVC::setDataPoints;

    QStringList heard;
    bool checks = true;

protected:
    bool deviceShouldChectStatus() override { return checks; }
    void deviceStatusFetched(bool online) override { heard += online ? "on line" : "off line"; }
    void dataPointsFetched(const QJsonArray& points) override { heard += text(points); }
    void lastDataWillFetchedForDataPoint(int dpId) override { heard += QString("ask %1").arg(dpId); }
    void lastDataFetchedForDataPoint(int dpId, const QJsonObject&) override
    {
        heard += QString("got %1").arg(dpId);
    }
    void lastDataFetched(int good, int failed) override { heard += QString("%1 %2").arg(good).arg(failed); }
    void updateDpCmd(const QJsonObject& command, int dpId) override
    {
        heard += QString("%1 %2").arg(dpId).arg(text(command));
    }

private:
    template <class Json>
    static QString text(const Json& json)
    {
        return QString::fromUtf8(platform::writeJson(json));
    }
};

class DevicePage : public SignedInHome {
protected:
    void SetUp() override
    {
        stack().setViewControllers({std::make_shared<ui::Controller>()});
        device = loaded(wallSwitch);
        page = std::make_shared<Page>(device);
    }

    std::shared_ptr<::home::KRDeviceInfo> loaded(const QString& epId)
    {
        loadAll();
        return cache.getDeviceWithEpId(epId);
    }
    // Opens the page and has it read everything.
    void open()
    {
        stack().push(page);
        clock.move(400ms);
        EXPECT_TRUE(until([&] { return page->heard.contains("on line"); }));
        EXPECT_TRUE(until([&] { return page->heard.contains("3 0"); }));
        page->heard.clear();
    }
    void followHub() { follow({device->appId}); }
    void changeElsewhere(int dpId, bool on)
    {
        home.call("change", {{"accessId", device->appId},
                             {"endPoint", wallSwitch},
                             {"point", dpId},
                             {"value", QJsonObject{{"sw", on}}}});
    }
    bool hears(const QString& what)
    {
        return until([&] { return page->heard.contains(what); });
    }

    std::shared_ptr<::home::KRDeviceInfo> device;
    std::shared_ptr<Page> page;
};

}  // namespace

TEST_F(DevicePage, ReadsTheDevice)
{
    stack().push(page);
    clock.move(400ms);
    ASSERT_TRUE(hears("3 0"));
    // All values are asked for before the first one is there.
    EXPECT_EQ(page->heard.mid(0, 5), QStringList({"on line", "ask 1", "ask 2", "ask 3", "[1,2,3]"}));
    EXPECT_EQ(page->heard.filter("got").size(), 3);
    EXPECT_EQ(page->heard.filter(R"({"sw":)").size(), 3);
    screen.save("device page");

    // Once a minute it looks whether the device is still there.
    page->heard.clear();
    home.call("setOnline", {{"accessId", device->appId}, {"endPoint", wallSwitch}, {"online", false}});
    clock.move(60s);
    ASSERT_TRUE(hears("off line"));
    EXPECT_FALSE(device->online);
    home.call("setOnline", {{"accessId", device->appId}, {"endPoint", wallSwitch}, {"online", true}});

    // After a while in the background the values are read again, the list isn't.
    page->heard.clear();
    platform::notify(platform::phonenotice::didEnterBackground);
    platform::notify(platform::phonenotice::willEnterForeground);
    ASSERT_TRUE(hears("on line"));
    ASSERT_TRUE(hears("3 0"));
    EXPECT_FALSE(page->heard.contains("[1,2,3]"));
}

TEST_F(DevicePage, ReadsTheListItselfAfterAnEarlierPage)
{
    stack().push(page);
    device->dataPoints = {1, 2, 3};  // a page that was closed early has got its answer now
    clock.move(400ms);
    ASSERT_TRUE(hears("on line"));
    EXPECT_TRUE(hears("[1,2,3]"));
}

TEST_F(DevicePage, BearsFailures)
{
    home.call("fault", {{"path", "/endpoint/list_dp"}, {"status", 500}, {"times", 1}});
    const auto overlays = [&] { return page->view()->subviews().size(); };
    const auto atRest = overlays();
    stack().push(page);
    EXPECT_TRUE(until([&] { return overlays() > atRest; }));
    ASSERT_TRUE(hears("on line"));
    EXPECT_TRUE(until([&] { return overlays() == atRest || (clock.move(100ms), false); }));
    EXPECT_EQ(page->heard, QStringList({"on line"}));

    home.call("fault", {{"path", "/datapoint/get_last"}, {"status", 500}, {"times", 1}});
    page->checkDeviceStatus();
    ASSERT_TRUE(until([&] { return page->heard.count("on line") == 2; }));
    ASSERT_TRUE(hears("2 1"));
    EXPECT_EQ(page->heard.filter("got").size(), 2);

    // It asks again by itself.
    clock.move(10s);
    ASSERT_TRUE(until([&] { return page->heard.count("on line") == 3; }));
    EXPECT_TRUE(hears("3 0"));
}

TEST_F(DevicePage, ShowsEarlierValuesWhileTheCloudIsAway)
{
    open();
    stack().pop(false);
    home.setGate("https", simulator::Faults{.refuse = true});
    page = std::make_shared<Page>(device);
    stack().push(page);
    ASSERT_TRUE(hears("on line"));
    ASSERT_TRUE(hears("3 0"));
    EXPECT_EQ(page->heard.filter(R"({"sw":)").size(), 3);

    home.setGate("https", {});
    changeElsewhere(3, true);
    clock.move(5s);
    ASSERT_TRUE(until([&] { return page->heard.count("on line") == 2; }));
    EXPECT_TRUE(hears(R"(3 {"sw":true})"));
}

TEST_F(DevicePage, AsksAgainUntilTheCloudAnswers)
{
    home.setGate("https", simulator::Faults{.refuse = true});
    const auto pages = screen.window().subviews().size();
    stack().push(page);
    clock.move(400ms);
    ASSERT_TRUE(until([&] { return screen.window().subviews().size() > pages; }));  // the user hears of it
    EXPECT_TRUE(page->heard.isEmpty());
    home.setGate("https", {});
    clock.move(5s);
    ASSERT_TRUE(hears("on line"));
    EXPECT_TRUE(hears("3 0"));
}

TEST_F(DevicePage, CanBeLeftWhileItLoads)
{
    home.call("fault", {{"path", "/endpoint/list_dp"}, {"hold", true}});
    stack().push(page);
    clock.move(400ms);
    ASSERT_TRUE(hears("on line"));
    clock.move(1300ms);
    EXPECT_TRUE(screen.find("加载中，请稍后..."));
    screen.tap({22, 42});
    clock.move(1s);
    EXPECT_EQ(stack().viewControllers().size(), 1);
    home.call("fault", {{"path", "/endpoint/list_dp"}});
}

TEST_F(DevicePage, ReadsWhatChangedWhileTheNetworkWasAway)
{
    open();
    changeElsewhere(2, true);  // it follows no hub here: nobody tells it
    platform::notify(platform::phonenotice::reachabilityChanged);
    ASSERT_TRUE(hears("on line"));
    EXPECT_TRUE(hears(R"(2 {"sw":true})"));
}

TEST_F(DevicePage, ReadsWhatChangedWhileNobodyToldIt)
{
    followHub();
    open();
    home.call("killBroker");
    changeElsewhere(2, true);
    home.call("startBroker");
    // Time passes only between requests: one that it overtook would be answered from the stored replies.
    const auto hearsInTime = [&](const QString& what) {
        return until([&] {
            if (platform::requestsUnderWay() == 0)
                clock.move(250ms);
            return page->heard.contains(what);
        });
    };
    ASSERT_TRUE(hearsInTime(R"(2 {"sw":true})"));
    ASSERT_TRUE(hears("3 0"));

    // Off line, a device is switched by hand.
    const auto setOnline = [&](bool online) {
        settle();
        home.call("setOnline", {{"accessId", device->appId}, {"online", online}});
        page->heard.clear();
        EXPECT_TRUE(hearsInTime(online ? "on line" : "off line"));
    };
    setOnline(false);
    changeElsewhere(3, true);
    setOnline(true);
    EXPECT_TRUE(hearsInTime(R"(3 {"sw":true})"));
}

TEST_F(DevicePage, ShowsTheLatestValueInWhateverOrderTheAnswersCome)
{
    followHub();
    open();
    hear(hub);
    const auto valuesOf2 = [&] { return page->heard.filter(QRegularExpression(R"(^2 \{)")); };
    const struct {
        const char* what;
        std::function<void()> ask, release;
    } cases[] = {
        {"a value that was read",
         [&] {
             home.call("fault", {{"path", "/datapoint/get_last"}, {"hold", true}});
             home.call("requests");
             page->updateDp(2);
             EXPECT_TRUE(until([&] { return !home.call("requests").toArray().isEmpty(); }));
         },
         [&] { home.call("fault", {{"path", "/datapoint/get_last"}}); }},
        {"a command",
         [&] {
             home.call("spoilCommands", {{"hub", hub}, {"hold", true}});
             page->send(2, {{"sw", false}});
             EXPECT_TRUE(hears(R"(2 {"sw":false})"));  // as the hub tells
         },
         [&] { home.call("spoilCommands", {{"hub", hub}}); }},
    };
    for (const auto& [what, ask, release] : cases) {
        SCOPED_TRACE(what);
        page->heard.clear();
        ask();
        changeElsewhere(2, true);
        ASSERT_TRUE(hears(R"(2 {"sw":true})"));
        const auto before = valuesOf2().size();
        release();
        ASSERT_TRUE(until([&] { return valuesOf2().size() > before; }));
        EXPECT_EQ(valuesOf2().last(), R"(2 {"sw":true})");
    }
}

TEST_F(DevicePage, FollowsItsDeviceUntilItIsClosed)
{
    followHub();
    open();
    changeElsewhere(2, true);
    ASSERT_TRUE(hears(R"(2 {"sw":true})"));

    const auto say = [&](const QString& path, std::optional<int> type, const QString& command) {
        page->heard.clear();
        page->didReceiveNotifyMessageAtPointPath(path, type, command, {});
        clock.move(0ms);
        return page->heard.join(';');
    };
    const QString other = device->appId + "/00124b0000000002/1";
    const QString own = device->appId + '/' + wallSwitch.toUpper() + "/3";
    EXPECT_EQ(say(own, 0, R"({"sw":true})"), R"(3 {"sw":true})");
    EXPECT_EQ(say(own, {}, R"({"sw":false})"), R"(3 {"sw":false})");
    EXPECT_EQ(say(own, 1, R"({"sw":true})"), "");
    EXPECT_EQ(say(other, 0, R"({"sw":true})"), "");
    EXPECT_EQ(say(own + "/4", 0, R"({"sw":true})"), "");
    EXPECT_EQ(say(own, 0, "[1]"), "");
    say(own, 0, "1");
    EXPECT_TRUE(hears(R"(3 {"sw":false})"));  // as the cloud tells when asked

    // Under its settings it goes on.
    page->popToSettingVC();
    clock.move(1s);
    ASSERT_EQ(stack().topViewController(), page->settingVC().get());
    page->goBack();
    clock.move(1s);
    EXPECT_EQ(stack().viewControllers().size(), 3);
    page->heard.clear();
    changeElsewhere(1, true);
    EXPECT_TRUE(hears(R"(1 {"sw":true})"));
    stack().pop(false);
    EXPECT_TRUE(hears("on line")) << "its device may have gone off line meanwhile";

    page->heard.clear();
    screen.tap({22, 42});
    clock.move(1s);
    EXPECT_EQ(stack().viewControllers().size(), 1);
    bool told = false;
    struct Listener : platform::Owner, cloud::KRNotifyCallbackDelegate {
        explicit Listener(bool& told) : told(told) {}
        void didReceiveNotifyMessageAtPointPath(const QString&, std::optional<int>, const QString&,
                                                const QString&) override
        {
            told = true;
        }
        bool& told;
    } listener(told);
    data.setNotifyDelegate(&listener);  // told after the page would have been
    changeElsewhere(1, false);
    EXPECT_TRUE(until([&] { return told; }));
    clock.move(0ms);
    EXPECT_EQ(page->heard, QStringList());
}

// The shortest way that the hub offers: datagrams, its own address, or the cloud.
TEST_F(DevicePage, SendsCommands)
{
    struct Way {
        const char* way;  // as the hub names it
        QString endPoint;
        int dpId;
        QJsonObject command;
        bool hasToken;
    };
    for (const Way& way :
         {Way{"", wallSwitch, 2, {{"sw", true}}, true}, Way{"coap", wallSwitch, 2, {{"sw", false}}, true},
          Way{"http", "00124b000000010b", 6, {{"sw", true}}, false}}) {
        SCOPED_TRACE(way.way);
        page = std::make_shared<Page>(loaded(way.endPoint));
        const auto& hubOfPage = page->device()->gwId;
        const bool atHome = *way.way;
        if (atHome)
            hear(hubOfPage);
        home.call("commands", {{"hub", hubOfPage}});
        page->send(way.dpId, way.command);
        const auto text = QString::fromUtf8(platform::writeJson(way.command));
        ASSERT_TRUE(hears(QString("%1 %2").arg(way.dpId).arg(text)));
        const auto commands = home.call("commands", {{"hub", hubOfPage}}).toArray();
        ASSERT_EQ(commands.size(), atHome ? 1 : 0);
        if (!atHome)
            continue;
        const auto command = commands[0].toObject();
        EXPECT_EQ(command["way"], way.way);
        EXPECT_EQ(command["command"], text);
        EXPECT_EQ(command.contains("app_token") || command.contains("user_token"), way.hasToken)
            << platform::writeJson(command).data();
    }
}

TEST_F(DevicePage, ShowsNothingThatTheHubHasNotTaken)
{
    hear(hub);
    const auto silence = [&] {
        clock.move(500ms);
        clock.move(2s);
    };
    for (const char* fault : {"lose", "refuse"}) {
        SCOPED_TRACE(fault);
        home.call("spoilCommands", {{"hub", hub}, {fault, 403}});
        bool answered = false;
        device->dpid = 1;
        device->dpCommand = R"({"sw":true})";
        page->publishDatapoint([&](const cloud::Answer& answer) {
            EXPECT_FALSE(answer.ok);
            answered = true;
        });
        if (QLatin1String(fault) == "lose")
            silence();
        EXPECT_TRUE(until([&] { return answered; }));
        home.call("spoilCommands", {{"hub", hub}});
    }
    home.call("spoilCommands", {{"hub", hub}, {"refuse", 403}});
    page->send(1, {{"sw", true}}, {}, [this] { page->heard += "failed"; });
    EXPECT_TRUE(hears("failed"));
    EXPECT_EQ(page->heard.size(), 1);
    EXPECT_EQ(toasts().size(), 1);
}

TEST_F(DevicePage, ReadsOnlyTheDataPointsThatAPageNames)
{
    page->view();
    page->setDataPoints({1, 3});
    stack().push(page);
    ASSERT_TRUE(hears("on line"));
    ASSERT_TRUE(hears("2 0"));
    EXPECT_EQ(page->heard.filter("ask"), QStringList({"ask 1", "ask 3"}));
    EXPECT_EQ(timesAsked("list_dp"), 0);
}

TEST_F(DevicePage, ReadsNothingForPagesThatDontWantIt)
{
    struct Bare : KRDeviceVC {
        using KRDeviceVC::KRDeviceVC;
        void loadView() override { setView(std::make_shared<ui::View>()); }
        void viewDidLoad() override {}
    };
    page->checks = false;
    settle();
    home.call("requests");
    for (const auto& one : std::vector<std::shared_ptr<KRDeviceVC>>{std::make_shared<Bare>(device), page}) {
        stack().push(one);
        clock.move(1s);
        platform::notify(platform::phonenotice::reachabilityChanged);
        if (one != page)
            platform::notify(platform::phonenotice::willEnterForeground);
        settle();
        clock.move(2s);
        settle();
        EXPECT_EQ(timesAsked(""), 0);
    }
}

TEST_F(DevicePage, KeepsItsOwnBarAndWayBack)
{
    struct Own : KRDevicePage<KRDeviceView> {
        using KRDevicePage::deviceView;
        using KRDevicePage::KRDevicePage;
        void viewDidLoad() override
        {
            KRDevicePage::viewDidLoad();
            deviceView().setIsLightContent(false);
        }
        void goBack() override { ++asked; }
        int asked = 0;
    };
    const auto own = std::make_shared<Own>(device);
    stack().push(own, false);
    tapRight();
    EXPECT_EQ(pageName(), "KRDevSettingVC");
    tapBack();
    EXPECT_FALSE(own->deviceView().isLightContent());
    EXPECT_EQ(screen.window().statusBar(), ui::Window::StatusBar::Light);
    tapBack();
    EXPECT_EQ(own->asked, 1);
    EXPECT_EQ(stack().topViewController(), own.get());
}
