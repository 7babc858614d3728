#include "platform/deskline.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "support/home.h"
#include "support/loop.h"

#include <QGuiApplication>
#include <QLocalSocket>

#include <gtest/gtest.h>

using namespace platform;

namespace {

struct Speaker : PhoneSystem {
    void playSound(const QString& name) override { played += name; }
    static inline QStringList played;
};

// Somebody at a terminal beside the running home.
struct Desk : testing::Test {
    // What ./home prints; after a failure with "failed: " before it.
    static QString steer(const QString& words)
    {
        QProcess tool;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("SMARTHOME_SIMULATOR", QFileInfo(settingPath("desk")).path());
        tool.setProcessEnvironment(environment);
        tool.setProcessChannelMode(QProcess::MergedChannels);
        tool.start(SOURCE_FOLDER "/home", words.split(' ', Qt::SkipEmptyParts));
        EXPECT_TRUE(tool.waitForFinished(60'000));
        return (tool.exitCode() == 0 ? "" : "failed: ") + QString::fromUtf8(tool.readAll()).trimmed();
    }
    static void SetUpTestSuite() { phone().launch(); }

    SimulatedHome home;
};

}  // namespace

TEST_F(Desk, ListsEveryCall)
{
    const auto help = steer("");
    const auto calls = home.call("calls").toArray();
    EXPECT_GT(calls.size(), 20);
    for (const QJsonValue call : calls)
        EXPECT_TRUE(help.contains(QRegularExpression("\n(\\w+, )*" + call.toString() + "\\b")))
            << qPrintable(call.toString()) << " has no row in simulator/README.md";

    QProcess reader;
    reader.start("sh", {"-c", "\"$0\" | true", SOURCE_FOLDER "/home"});
    EXPECT_TRUE(reader.waitForFinished());
    EXPECT_EQ(reader.readAllStandardError(), "") << "of who reads no further";
}

TEST_F(Desk, SteersByTheNamesThatTheUserSees)
{
    const std::pair<const char*, const char*> steps[] = {
        {R"(change 客厅开关 point=灯光2 value={"sw":true})", ""},
        {"value accessId=客厅主机 endPoint=00124B0000000001 point=2", R"({"sw": true})"},
        {"openDoor", R"({"alarm": true})"},
        {"value 走廊开关 point=1", R"({"sw": true})"},
        {"closeDoor 大门门磁", R"({"alarm": false})"},
        {"devices 大门门磁",
         "客厅主机  A0B1C2D30001\n  大门门磁  00124b000000000b\n    1  门磁  {\"alarm\":false}"},
        {"tap", R"({"mtap": 21})"},
        {"tap times=3", R"({"mtap": 31})"},
        {"tap 敲敲", R"({"mtap": 22})"},
        {"tap times=5", R"({"mtap": 5})"},
        {"value 敲敲 point=敲击", R"({"mtap": 5})"},
        {"commands hub=二楼主机", ""},
        {"dropConnections gate=二楼主机", ""},
        {"addHubs hubs=2 endPointsEach=1", ""},
        {"setOnline 设备1 online=false",
         "failed: Several devices are called \"设备1\": name the hub too, or give the id"},
        {"setOnline 设备1 hub=主机6 online=false", ""},
        {"setOnline 设备9 hub=主机6 online=false", "failed: There is no such device"},
        {"openDoor 客厅开关", "failed: There is no such sensor"},
        {"openDoor 后门", "failed: There is no such sensor"},
        {"tap times=7", "failed: The sensor counts two to six taps"},
        {"devices 后门", "failed: There is no such device"},
        {"dance", "failed: There is no call \"dance\""},
        {"change 客厅开关 point=灯光2 value=on",
         "failed: A value reads like 'value={\"sw\": true}', with the quotes."},
        {"plugIn 空调插座 watt=1200",
         "failed: \"plugIn\" takes no \"watt\", but accessId, device, endPoint, hub, watts."},
        {"plugIn 空调插座", "failed: \"plugIn\" needs watts, too."},
        {"plugIn 空调插座 watts=many", "failed: \"watts\" must be a number, not \"many\"."},
        {"fault path=/login status=200 body=5",
         "failed: The body must be a text, like 'body=\"5\"', with the quotes."},
        {R"(fault path=/login body={"error_code":1})",
         R"(failed: The body must be a text, like 'body="{\"error_code\":1}"', with the quotes.)"},
        {"setOnline 二楼主机 online=no", "failed: \"online\" must be true or false, not \"no\"."},
    };
    for (const auto& [words, printed] : steps)
        EXPECT_EQ(steer(words).toStdString(), printed) << words;
    home.kill();
    EXPECT_EQ(steer("tap"), "failed: No simulated home is running: start ./run first.");
}

TEST_F(Desk, AlertsArriveAsPushesAtTheirUsersPhone)
{
    phone().system = std::make_unique<Speaker>();
    QStringList heard;
    std::vector<Registration> registrations;
    for (const char* name : {desknotice::push, phonenotice::remoteNotification, phonenotice::willResignActive,
                             phonenotice::didBecomeActive})
        registrations.push_back(observe(name, [&](const Notice& notice) {
            heard += notice.name.section('.', 1);
            if (notice.name == phonenotice::remoteNotification)
                EXPECT_EQ(writeJson(QJsonObject::fromVariantMap(notice.info)),
                          R"({"aps":{"alert":"大门门磁打开","sound":"default"},"epinfos":""})");
        }));
    const auto after = [&](const char* call) {
        heard.clear();
        home.call("closeDoor");
        home.call(call);
        EXPECT_TRUE(until([&] { return heard.contains("push"); }));
        return heard.join(' ').toStdString();
    };
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationInactive);  // the terminal has the keyboard

    phone().push->setAlias("13900000000");
    EXPECT_EQ(after("openDoor"), "push");
    phone().push->setAlias("13800000000");
    EXPECT_EQ(after("openDoor"), "remoteNotification push");
    EXPECT_EQ(after("tapPush"), "willResignActive remoteNotification didBecomeActive push");
    EXPECT_EQ(Speaker::played, QStringList("default"));
    phone().system = std::make_unique<PhoneSystem>();
}

TEST_F(Desk, TellsOnlyTheFirstOfTwoPhonesUntilItLeaves)
{
    QLocalSocket second;
    second.connectToServer(settingPath("desk"));
    ASSERT_TRUE(until([&] { return second.state() == QLocalSocket::ConnectedState; }));
    const auto joins = [&](const char* name) {
        steer(QString("join name=") + name);
        return until([&] { return deskState("wifi")["name"] == name; });
    };
    EXPECT_TRUE(joins("one"));
    EXPECT_EQ(second.bytesAvailable(), 0);
    changeSetting("desk", "");
    openDeskLine();
    EXPECT_TRUE(until([&] { return second.readAll().contains("one"); }));
}

TEST_F(Desk, ThePhoneJoinsOtherNetworks)
{
    QString name;
    const auto changes =
        observe(phonenotice::reachabilityChanged, [&](const Notice&) { name = phone().network->wifiName(); });
    const auto comesTo = [&](const char* wanted) { return until([&] { return name == wanted; }); };
    steer("joinHub");
    EXPECT_TRUE(comesTo(qUtf8Printable("RuruRed_" + home.call("box")["id"].toString())));
    steer("join");
    EXPECT_TRUE(comesTo("小明家"));
    steer("join name=12345");
    EXPECT_TRUE(comesTo("12345"));
    home.kill();
    EXPECT_TRUE(comesTo(qUtf8Printable(settingText("phone.wifiName"))));
}

// What ./run starts.
struct Running : testing::Test {
    void start(const QStringList& arguments)
    {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.remove("HOME_NETWORK");  // so that it makes one of its own
        run.setProcessEnvironment(environment);
        run.setProcessChannelMode(QProcess::MergedChannels);
        run.start(BUILD_FOLDER "/simulator/simulator", QStringList{"--folder", folder.path()} + arguments);
    }

    QTemporaryDir folder;
    QProcess run;
};

TEST_F(Running, TheTerminalStaysFreeOfTracesUnlessTheApplicationFails)
{
    const struct {
        const char* end;
        int code;
        bool isTold;
    } cases[] = {{"exit 0", 0, false},
                 {"exit 3", 3, true},
                 {"kill -INT $$", 130, false},
                 {"kill -SEGV $$", 139, true}};
    for (const auto& [end, code, isTold] : cases) {
        start({"--", "sh", "-c", QString("echo found; echo lost >&2; ") + end});
        ASSERT_TRUE(run.waitForFinished());
        EXPECT_EQ(run.exitCode(), code) << end;
        EXPECT_EQ(run.readAll().contains("found\nlost\n"), isTold) << end;
        EXPECT_EQ(readFile(folder.filePath("application.log")), "found\nlost\n") << end;
    }
}

TEST_F(Running, TheViewPortLeadsFromTheLoopbackAddressAloneToTheWindow)
{
    start({"--vnc", "--", BUILD_FOLDER "/smarthome", "--demo"});
    const auto greeting = [](const char* address) {
        QTcpSocket viewer;
        viewer.connectToHost(address, 5900);
        return viewer.waitForReadyRead() ? viewer.read(3) : QByteArray();
    };
    QByteArray told;  // Qt may first complain of the locale
    EXPECT_TRUE(until([&] { return (told += run.readAll()).contains("vncviewer 127.0.0.1::5900"); }));
    EXPECT_TRUE(until([&] { return greeting("127.0.0.1") == "RFB"; }));
    EXPECT_EQ(greeting(simulator::applicationAddress), "");
    run.kill();
    run.waitForFinished();
}

TEST(SimulatorFolder, BelongsToTheFirst)
{
    SimulatedHome first;
    QProcess second;
    second.setProcessChannelMode(QProcess::MergedChannels);
    second.start(BUILD_FOLDER "/simulator/simulator",
                 {"--folder", QFileInfo(settingPath("desk")).path(), "--", "true"});
    ASSERT_TRUE(second.waitForFinished());
    EXPECT_EQ(second.exitCode(), 1);
    EXPECT_TRUE(second.readAll().contains("is running already"));
    first.call("openDoor");
}
