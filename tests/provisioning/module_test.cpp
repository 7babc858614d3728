#include "platform/notifications.h"
#include "platform/preferences.h"
#include "provisioning/module/devicecommander.h"
#include "provisioning/module/gatewaychecker.h"
#include "support/home.h"
#include "support/loop.h"

#include <QUdpSocket>

#include <gmock/gmock.h>

using namespace provisioning;
using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

namespace {

const QString nobody = "10.77.0.200";

struct Reports : DeviceCommanderDelegate, GatewayCheckDelegate {
    void onSuccessWithCommandType(qint64 type) override { all << QString("%1 done").arg(type); }
    void onFailedWithErrCode(qint64 code, qint64 type) override
    {
        all << QString("%1 failed %2").arg(type).arg(code);
    }
    void onDirectMode(qint64 time) override { all << QString("direct %1").arg(time); }
    void onDirectModeButNotSettable() override { all << "not settable"; }
    void onSmartConfigMode() override { all << "smart config"; }

    QStringList all;
};

platform::BonjourService service(const QString& name, const QString& vid = {}, const QString& pid = {})
{
    return {name, {}, {}, {}, 80, QHostAddress(nobody), {{"sw_vid", vid}, {"sw_pid", pid}}};
}

// Multicast DNS, from a device at home.
void sayToAll(const QByteArray& datagram)
{
    QUdpSocket device;
    simulator::onSide(simulator::Side::Cloud, [&] {
        device.bind(QHostAddress("10.77.0.7"), 5353, QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint);
    });
    EXPECT_EQ(device.writeDatagram(datagram, QHostAddress("224.0.0.251"), 5353), datagram.size());
}

}  // namespace

class WifiModule : public testing::Test {
protected:
    WifiModule()
    {
        for (const auto* name : {bonjourScannedADevice, bonjourRemoveDevice, bonjourGetOmniResult,
                                 pingDeviceFailed, bonjourScannedWifiSettingDevice})
            notices.push_back(platform::observe(name, [this](const platform::Notice& notice) {
                record = std::any_cast<BonjourScanner::Record>(notice.object);
                reports->all << (notice.name + ' ' + record->sVersion).trimmed();
            }));
    }

    // Lets seconds pass until something holds, but none while the network is at work.
    bool tickUntil(const std::function<bool()>& condition)
    {
        return until([&] {
            if (condition())
                return true;
            if (platform::requestsUnderWay() == 0)
                clock.move(50ms);
            home.call("wifi");  // the time of an answer
            return condition();
        });
    }
    std::string next()
    {
        tickUntil([&] { return !reports->all.isEmpty(); });
        return reports->all.isEmpty() ? "nothing" : reports->all.takeFirst().toStdString();
    }
    // Those since the last question; from now on the module answers so.
    QStringList requests(const QJsonObject& fault = {})
    {
        return home.call("module", fault)["requests"].toVariant().toStringList();
    }
    void logIn()
    {
        commander.doAuthWithUser("zazir", "zazir");
        EXPECT_EQ(next(), "0 done");
    }

    platform::HandClock clock;
    SimulatedHome home;
    const QString address = home.call("module")["address"].toString();
    const std::shared_ptr<Reports> reports = std::make_shared<Reports>();
    DeviceCommander commander{address, reports};
    BonjourScanner::Record record;
    std::vector<platform::Registration> notices;
};

TEST_F(WifiModule, IsFoundRenewedAndWatchedByBonjour)
{
    BonjourScanner scanner;
    scanner.startScan();
    ASSERT_EQ(next(), "bonjourScannedADevice 1.0");
    EXPECT_EQ(QStringList({record->macAddress, record->type, record->domain, record->typeName}).join(' '),
              "0A:1b:2C:3d:4E:5f _zedavar._tcp.local. module.local.:80 IP Camera");
    EXPECT_EQ(record->address, address);
    EXPECT_EQ(record->lanIP, address);
    requests({{"version", "1.1"}});
    EXPECT_EQ(next(), "bonjourRemoveDevice 1.0");
    EXPECT_EQ(next(), "bonjourScannedADevice 1.1");
    EXPECT_EQ(scanner.serviceResolvedArray(), QList{record});
    EXPECT_EQ(scanner.serviceScannedArray(), QStringList(record->name));

    for (const auto& [body, isNew] : {std::pair(R"({"omi_restore_apply":0})", true),
                                      {R"({"omi_restore_apply":1})", false},
                                      {"plain", true}}) {
        requests({{"body", body}});
        record->checkIfRestoredPreviousMode();
        EXPECT_EQ(next(), "bonjourScannedWifiSettingDevice 1.1");
        EXPECT_EQ(record->isNewAdd, isNew) << body;
    }

    // The announcement ends a query whose own questions are no longer answered.
    requests();
    logIn();
    commander.doWiFiSettingToSSID("小明家", "wifi-2014");
    EXPECT_EQ(next(), "1 done");
    scanner.scanForQueryOmniResult();
    commander.queryResultForSettingWiFi();
    ASSERT_TRUE(tickUntil([&] { return requests().contains("POST /cli.cgi cmd=$omi_result"); }));
    ASSERT_TRUE(until([&] { return reports->all.size() >= 2; }));
    EXPECT_EQ(reports->all.mid(0, 2), QStringList({"2 done", "bonjourGetOmniResult 1.1"}));
    scanner.resetScanner();
    EXPECT_TRUE(scanner.serviceResolvedArray().isEmpty());
}

// Two names that stand for each other, and one for itself, in every place of a datagram.
TEST_F(WifiModule, IsFoundAmongAliasesThatLeadNowhere)
{
    const QByteArray type("\x08_zedavar\x04_tcp\5local\0", 21), other("\1x\xC0\x0C", 4), self("\xC0\x0C", 2);
    const auto alias = [](const QByteArray& name, const QByteArray& meaning) {
        return name + QByteArray("\0\5\0\1\0\0\0\x78\0", 9) + char(meaning.size()) + meaning;
    };
    const QByteArray address = self + QByteArray("\0\1\0\1\0\0\0\x78\0\4\x0A\x4D\0\7", 14);
    const QByteArray head("\0\0\x84\0", 4), question = QByteArray("\0\x0C\0\1", 4);
    const QByteArray datagrams[] = {
        head + QByteArray("\0\0\0\1\0\0\0\0", 8) + alias(type, self),
        head + QByteArray("\0\0\0\1\0\0\0\0", 8) + alias(type, other),
        head + QByteArray("\0\1\0\1\0\0\0\0", 8) + type + question + alias(other, self),
        head + QByteArray("\0\1\0\1\0\0\0\1", 8) + type + question + address + alias(self, self),
        head + QByteArray("\0\1\0\0\0\1\0\0", 8) + type + question + alias(self, self),
    };
    BonjourScanner scanner;
    scanner.startScan();
    std::ranges::for_each(datagrams, sayToAll);
    EXPECT_EQ(next(), "bonjourScannedADevice 1.0");
    BonjourScanner later;
    later.startScan();
    EXPECT_EQ(next(), "bonjourScannedADevice 1.0");
}

TEST_F(WifiModule, IsFoundAgainWhenItAnnouncesItself)
{
    const auto isThere = [&](bool there) {
        const auto command = QStringLiteral("addr %1 %2/24 dev home").arg(there ? "add" : "del", address);
        simulator::onSide(simulator::Side::Cloud,
                          [&] { ASSERT_EQ(QProcess::execute("ip", command.split(' ')), 0); });
    };
    isThere(false);
    BonjourScanner scanner;
    scanner.startScan();
    EXPECT_EQ(next(), "pingDeviceFailed 1.0");
    isThere(true);
    clock.move(10s);
    EXPECT_EQ(reports->all, QStringList());
    sayToAll(
        QByteArray("\0\0\x84\0\0\0\0\1\0\0\0\0\x08_zedavar\x04_tcp\5local\0"
                   "\0\x0C\0\1\0\0\x11\x94\0\x17\x14ZEDAVAR@0A1b2C3d4E5f\xC0\x0C",
                   66));
    EXPECT_EQ(next(), "bonjourScannedADevice 1.0");
}

TEST_F(WifiModule, TheScannerKeepsOneRecordOfEachThatPassesAndAnswers)
{
    BonjourScanner scanner;
    const auto kinds = [&] {
        QStringList all;
        for (const auto& each : scanner.serviceResolvedArray())
            all << each->macAddress + '=' + each->typeName;
        return all.join(' ');
    };
    scanner.startScan();
    for (const auto& each : {service("M@0101", "0001", "0001"), service("M@0101"), service("nameless"),
                             service("M@0202@x", "0001", "ffff")})
        scanner.netServiceDidResolveAddress(each);
    platform::preferences().set("VendorID", "ffff");
    scanner.netServiceDidResolveAddress(service("M@0303", "0001"));
    platform::preferences().remove("VendorID");
    scanner.stopScan();
    scanner.netServiceDidResolveAddress(service("M@0404"));
    clock.move(5s);
    EXPECT_EQ(kinds(), "01:01=Television 02:02=AudioBox");
    clock.move(1s);
    EXPECT_EQ(kinds(), "");
    EXPECT_EQ(std::exchange(reports->all, {}), QStringList(2, pingDeviceFailed));

    BonjourScanner::createFakeDevices();
    EXPECT_EQ(reports->all, QStringList(5, bonjourScannedADevice));
    EXPECT_EQ("ZEDAVAR@" + record->macAddress.remove(':'), record->name);
}

TEST_F(WifiModule, TakesTheWifiAndTellsTheResult)
{
    testing::internal::CaptureStderr();
    logIn();
    for (const auto& [password, result] : {std::pair("", "2 failed 7"), {"wifi-2014", "2 done"}}) {
        commander.doWiFiSettingToSSID("小明家", password);
        EXPECT_EQ(next(), "1 done");
        commander.queryResultForSettingWiFi();
        EXPECT_EQ(next(), result);
    }
    const auto settings = QByteArray("ssid=小明家\npass=wifi-2014\nphase=(null)").toBase64();
    const QString query = "POST /cli.cgi cmd=$omi_result";
    EXPECT_EQ(requests().mid(4),
              QStringList({"POST /cli.cgi cmd=zedavar_apply%20base64%2009%20" + settings, query, query}));
    const auto log = testing::internal::GetCapturedStderr();
    EXPECT_THAT(log, HasSubstr("cmd=zedavar_apply base64 09 ***"));
    EXPECT_THAT(log, Not(testing::AnyOf(HasSubstr(settings.toStdString()), HasSubstr("zazir"))));

    commander.restartRazedev();
    QStringList asked;
    EXPECT_TRUE(tickUntil([&] { return !(asked = requests({{"status", 404}})).isEmpty(); }));
    EXPECT_EQ(asked, QStringList("POST /cli.cgi cmd=zedavar%20zero_counter"));
    EXPECT_TRUE(until([] { return platform::requestsUnderWay() == 0; }));
    clock.move(1s);
    EXPECT_EQ(reports->all, QStringList());
}

TEST_F(WifiModule, IsPingedAlsoWhereOnlyRootMayDoThat)
{
    const auto allow = [](const char* groups) {
        QFile range("/proc/sys/net/ipv4/ping_group_range");
        return range.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && range.write(groups) > 0;
    };
    int answers = 0;
    if (!allow("1 0"))
        GTEST_SKIP() << "Only root can take the users' pings away";
    platform::Ping ping(QHostAddress(address), [&] { ++answers; });
    platform::Ping another(QHostAddress(address), [] { ADD_FAILURE() << "it hasn't asked"; });
    allow("0 0");
    ASSERT_TRUE(ping.send());
    EXPECT_TRUE(until([&] { return answers == 1; }));
}

TEST_F(WifiModule, RefusalsAreReported)
{
    commander.doAuthWithUser("zazir", "wrong");
    EXPECT_EQ(next(), "0 failed 401");
    commander.doWiFiSettingToSSID("name", "phrase");
    EXPECT_EQ(next(), "1 failed 401");
    commander.doWiFiSettingToSSID("name\npass=other", "phrase");
    EXPECT_EQ(next(), "1 failed -1");
    for (const auto& [fault, result] : {std::pair(QJsonObject{{"status", 404}}, "0 failed 404"),
                                        {{{"body", "an ERROR"}}, "0 failed -1"},
                                        {{{"body", ""}}, "0 done"}}) {
        requests(fault);
        commander.doAuthWithUser("zazir", "zazir");
        EXPECT_EQ(next(), result);
    }
    DeviceCommander astray("10.77.0.73/elsewhere", reports);
    astray.doAuthWithUser("zazir", "zazir");
    EXPECT_EQ(next(), "0 failed 0");
}

TEST_F(WifiModule, AStoppedRequestReachesTheModuleAllTheSame)
{
    auto request = PingFirstHttpRequest::forStatusPage(address);
    request->resultDelegate = {.onSuccess = [](const auto&, qint64) { ADD_FAILURE(); },
                               .onFailed = [](qint64, qint64) { ADD_FAILURE(); }};
    request->startRequest();
    ASSERT_TRUE(until([&] {
        clock.move(50ms);
        return platform::requestsUnderWay() == 1;
    }));
    request.reset();
    EXPECT_TRUE(until([] { return platform::requestsUnderWay() == 0; }));
    EXPECT_EQ(requests(), QStringList("GET /zedavar.cgi"));
}

TEST_F(WifiModule, AQueryGoesOnThroughSilenceAndErrorsUntilItIsStopped)
{
    logIn();
    requests({{"silent", true}});
    commander.queryResultForSettingWiFi();
    for (const auto& fault :
         {QJsonObject{{"silent", true}}, {{"body", "ERR"}}, {{"status", 500}}, {{"body", ""}}}) {
        requests(fault);
        clock.move(5s);  // what is held runs out
        ASSERT_TRUE(tickUntil([&] { return !requests(fault).isEmpty(); }));
    }
    commander.stopAction();
    ASSERT_TRUE(until([] { return platform::requestsUnderWay() == 0; })) << "the last one reaches it yet";
    requests({{"body", "2"}});
    for (int i = 0; i < 5; ++i) {
        clock.move(1s);
        EXPECT_EQ(requests({{"body", "2"}}), QStringList());
    }
    EXPECT_EQ(reports->all, QStringList());
}

TEST_F(WifiModule, IsRecognisedAsThePhonesRouter)
{
    const auto route = [](const QString& command) {
        ASSERT_EQ(QProcess::execute("ip", QProcess::splitCommand("route " + command)), 0);
    };
    GatewayChecker checker;
    checker.setDelegate(reports);
    checker.lookupGatewayIP();
    EXPECT_EQ(checker.getGatewayIP(), "");
    route("add default via 10.77.0.2 metric 1");
    route("add default via " + address + " metric 2");
    route("add default via 10.78.0.1 dev home onlink metric 3");
    checker.lookupGatewayIP();
    route("flush exact 0/0");
    ASSERT_EQ(checker.getGatewayIP(), address);

    checker.checkGatewayMode();
    EXPECT_EQ(next(), "direct 120");
    EXPECT_TRUE(checker.isSupportTimeout() && checker.isPreviousStation());
    const std::pair<QJsonObject, const char*> cases[] = {
        {{{"body", R"({"op_work_mode":1,"SupportTimeout":"enable","RemainTime":0})"}}, "not settable"},
        {{{"body", R"({"op_work_mode":2})"}}, "not settable"},
        {{{"body", R"({"op_work_mode":1})"}}, "direct -1"},
        {{{"body", "<html>"}}, "smart config"},
        {{{"status", 404}}, "smart config"},
    };
    for (const auto& [fault, result] : cases) {
        requests(fault);
        checker.checkGatewayMode();
        EXPECT_EQ(next(), result);
    }
    EXPECT_FALSE(checker.isSupportTimeout() || checker.isPreviousStation());

    requests({{"silent", true}});
    checker.checkGatewayMode();
    ASSERT_TRUE(tickUntil([&] { return !requests({{"silent", true}}).isEmpty(); }));
    clock.move(3s);
    EXPECT_EQ(next(), "smart config");

    checker.checkGatewayMode();
    ASSERT_TRUE(tickUntil([&] { return !requests({{"silent", true}}).isEmpty(); }));
    checker.stopCheck();
    clock.move(3s);
    EXPECT_TRUE(until([] { return platform::requestsUnderWay() == 0; }));
    EXPECT_EQ(reports->all, QStringList()) << "a stopped check tells nothing";
}
