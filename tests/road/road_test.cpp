#include "account/loginpage.h"
#include "devices/lighting/zsswitchview.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "support/answers.h"
#include "support/application.h"

#include <QProcess>

using namespace std::chrono_literals;

namespace {

// Where the user is, and the devices to switch from there: a wall switch, and how its commands travel.
struct Place {
    const char* name;
    bool away;
    struct Switch {
        QString hub, accessId, endPoint, alias, way;
    };
    std::vector<Switch> switches;
};

void PrintTo(const Place& place, std::ostream* out)
{
    *out << place.name;
}

const Place atHome{"at home",
                   false,
                   {{"A0B1C2D30001", "5d1f0a6c7b2e4f01", "00124b0000000001", "客厅开关", "coap"},
                    // Its hub takes no datagrams.
                    {"A0B1C2D40005", "5d1f0a6c7b2f0005", "00124c0005000004", "设备5", "http"}}};
const Place away{"away", true, {{"A0B1C2D30001", "5d1f0a6c7b2e4f01", "00124b0000000001", "客厅开关", ""}}};

// The whole application in the hands of a user who reads and taps.
class Road : public ApplicationTest, public testing::WithParamInterface<Place> {
protected:
    void SetUp() override
    {
        goAway(GetParam().away);
        start();
    }

    void save(const QString& name)
    {
        screen.wait(400ms);
        screen.save(QString("road %1 %2").arg(GetParam().name, name));
    }

    void logIn()
    {
        ASSERT_TRUE(reads("登录"));
        save("1 login");
        if (screen.find("手机号")) {
            screen.tapText("手机号");
            screen.type("13800000000");
        }
        screen.tapText("密码");
        screen.wait(300ms);
        screen.type("home2014");
        screen.tap(dynamic_cast<account::KRLoginVC&>(page()).submitButton());
        ASSERT_TRUE(reads("客厅开关"));
    }

    ui::Button& gang(int number)
    {
        return *dynamic_cast<devices::ZSSwitchView&>(*page().view()).gang(number);
    }
    bool isOn(const Place::Switch& device, int point)
    {
        const QJsonObject which{
            {"accessId", device.accessId}, {"endPoint", device.endPoint}, {"point", point}};
        return home.call("value", which)["sw"].toBool();
    }
    void switchElsewhere(const Place::Switch& device, int point, bool on)
    {
        home.call("change", {{"accessId", device.accessId},
                             {"endPoint", device.endPoint},
                             {"point", point},
                             {"value", QJsonObject{{"sw", on}}}});
    }
    // The user gets another hub, and pulls the home page down to see its devices. All hubs are heard then.
    void addHub(const Place::Switch& device)
    {
        home.call("addLanHubs", {{"hubs", 1}, {"endPointsEach", 5}});
        const auto token = model::ZDUserDefault::sharedDefault().userToken();
        const cloud::GatewayBinding hub{.app_id = device.accessId, .gw_id = device.hub, .gw_alias = "车库"};
        answerTo([&](auto done) { cloud::ZuvoUserSDK::sharedUserSDK().add_gw(token, {hub}, done); });
        screen.drag({160, 200}, {160, 400});
        const auto& cache = ::home::KRDataCache::sharedInstance();
        EXPECT_TRUE(sees([&] { return cache.getDeviceWithEpId(device.endPoint) != nullptr; }));
        home.call("announceHubs");
        EXPECT_TRUE(sees([&] { return ::home::KRCommonHandle::broadcastInfo().size() == 5; }));
    }
    // The user opens a switch and sees what is on. A list that still moves or is filled anew takes no tap:
    // then the user looks for the device again.
    void open(const Place::Switch& device)
    {
        for (int tries = 0; tries < 10 && page().className() != "ZSSwitchVC"; ++tries) {
            screen.wait(1s);
            // Down to the end, then up again.
            for (int i = 0; i < 20 && !canTap(device.alias); ++i) {
                screen.drag({160, i < 10 ? 480.0 : 200.0}, {160, i < 10 ? 200.0 : 480.0});
                screen.wait(1s);
            }
            if (canTap(device.alias))
                screen.tapText(device.alias);
        }
        ASSERT_EQ(page().className(), "ZSSwitchVC");
        ASSERT_TRUE(sees([&] {
            for (int point = 1; point <= 3; ++point) {
                if (gang(point).isHidden() || gang(point).isSelected() != isOn(device, point))
                    return false;
            }
            return !shows("加载中");  // until then the page takes no tap
        }));
        screen.wait(1s);
    }
    bool canTap(const QString& text)
    {
        const auto* view = screen.find(text);
        const double y = view ? view->toWindow().map(QPointF()).y() : 0;
        return y > 170 && y < 490;  // between the modes and the tabs
    }
    void goBack()
    {
        screen.tap(QPointF(22, 42));
        EXPECT_TRUE(reads("首页"));
        screen.wait(1s);
    }
    // A tap switches the device itself.
    void press(const Place::Switch& device, int point)
    {
        const bool on = !gang(point).isSelected();
        screen.tap(gang(point));
        EXPECT_TRUE(sees([&] { return gang(point).isSelected() == on; }));
        EXPECT_EQ(isOn(device, point), on);
        screen.wait(1s);
    }
    // Whether a change made elsewhere appears.
    bool hears(const Place::Switch& device, int point)
    {
        const bool on = !gang(point).isSelected();
        return sees([&] {
            switchElsewhere(device, point, on);
            return gang(point).isSelected() == on;
        });
    }
    // The phone's own line, as the system sees it.
    static void setLine(const char* state)
    {
        ASSERT_EQ(QProcess::execute("ip", {"link", "set", "home", state}), 0);
    }

    // The first is the phone's own.
    static void setAddresses(const QStringList& addresses)
    {
        QString change = QStringLiteral("ip addr flush dev home");
        for (const auto& address : addresses)
            change += QStringLiteral(" && ip addr add %1/24 brd 10.77.0.255 dev home").arg(address);
        ASSERT_EQ(QProcess::execute("sh", {"-c", change}), 0);
    }
};

}  // namespace

TEST_P(Road, LeadsFromTheLoginToTheSwitchAndBack)
{
    logIn();
    if (!GetParam().away)
        addHub(GetParam().switches.back());
    save("2 home");
    for (const auto& device : GetParam().switches) {
        SCOPED_TRACE(qPrintable(device.alias));
        open(device);
        save("3 switch " + device.way);
        home.call("commands", {{"hub", device.hub}});
        press(device, 2);
        const auto heard = home.call("commands", {{"hub", device.hub}}).toArray();
        EXPECT_EQ(heard.at(0)["way"].toString(), device.way);
        EXPECT_TRUE(hears(device, 1));
        goBack();
    }

    const auto& device = GetParam().switches[0];
    open(device);
    home.call("killBroker");
    press(device, 2);
    home.call("startBroker");
    screen.wait(10s);
    EXPECT_TRUE(hears(device, 1));

    setLine("down");
    EXPECT_TRUE(reads("没有网络连接哦"));
    save("4 no network");
    const bool before = gang(3).isSelected();
    screen.tap(gang(3));
    EXPECT_TRUE(reads("网络请求失败"));
    save("5 not switched");
    EXPECT_EQ(gang(3).isSelected(), before);
    setLine("up");
    EXPECT_TRUE(
        sees([] { return platform::phone().network->reachability() != platform::Reachability::None; }));
    // The first command may still go astray: the user taps again.
    const bool on = !gang(3).isSelected();
    for (int i = 0; i < 3 && gang(3).isSelected() != on; ++i) {
        screen.wait(3s);  // no earlier notice stands any more
        screen.tap(gang(3));
        sees([&] { return gang(3).isSelected() == on || screen.find("网络请求失败"); });
    }
    EXPECT_EQ(gang(3).isSelected(), on);
    EXPECT_EQ(isOn(device, 3), on);
    EXPECT_TRUE(hears(device, 1));

    // With another address, as the router gives them, earlier connections lead nowhere.
    bool isTold = false;
    const auto change = platform::observe(platform::phonenotice::reachabilityChanged,
                                          [&](const platform::Notice&) { isTold = true; });
    setAddresses({"10.77.0.5", "10.77.0.1"});
    EXPECT_TRUE(sees([&] { return isTold; }));
    setAddresses({"10.77.0.1"});
    EXPECT_TRUE(hears(device, 1));
    // Those to the cloud do so too when a VPN or a cable takes over the way out.
    const auto wayOut = platform::observe(platform::phonenotice::wayOutChanged,
                                          [&](const platform::Notice&) { isTold = true; });
    for (const char* step : {"add default via 10.77.0.2", "change default via 10.77.0.3", "del default"}) {
        isTold = false;
        ASSERT_EQ(QProcess::execute("ip", QStringList("route") + QString(step).split(' ')), 0);
        EXPECT_TRUE(sees([&] { return isTold; }));
    }
    goBack();

    screen.tapText("我的");
    save("6 mine");
    screen.tapText("设置");
    save("7 settings");
    screen.tapText("退出登录");
    save("8 log out");
    screen.tapText("确定");
    logIn();

    settle();  // or what still loads hears of it first, and the tap's failure takes the place of the reason
    home.call("endLogin");
    screen.tapText("回家");
    EXPECT_TRUE(reads("账号在别处登录"));
    save("9 login ended");
    EXPECT_TRUE(screen.find("忘记密码"));
}

INSTANTIATE_TEST_SUITE_P(, Road, testing::Values(atHome, away));
