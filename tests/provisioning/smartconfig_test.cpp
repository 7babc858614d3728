#include "platform/notifications.h"
#include "platform/phone.h"
#include "platform/settings.h"
#include "provisioning/smartconfig/multicastsender.h"
#include "provisioning/smartconfig/sisosender.h"
#include "provisioning/smartconfig/transmitter.h"
#include "support/home.h"
#include "support/loop.h"

#include <QNetworkDatagram>
#include <QThread>
#include <QUdpSocket>

#include <gmock/gmock.h>
#include <numeric>

using namespace provisioning;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

const QByteArray key = "0123456789abcdef";

QByteArray decryptedByOpenssl(const QByteArray& cipher)
{
    QProcess openssl;
    openssl.start("openssl", {"enc", "-d", "-aes-128-ecb", "-nopad", "-K", key.toHex()});
    openssl.write(cipher);
    openssl.closeWriteChannel();
    EXPECT_TRUE(openssl.waitForFinished());
    return openssl.readAllStandardOutput();
}

QStringList addresses(const std::vector<Datagram>& pass)
{
    QStringList all;
    for (const auto& datagram : pass)
        all << QHostAddress(datagram.group).toString();
    return all;
}

std::vector<Datagram> passOf(const MulticastSender::Options& options, int versions = MulticastSender::V1)
{
    MulticastSender sender(options, key, {}, versions);
    sender.put(MulticastSender::AuthMode, "\x02");
    sender.put(MulticastSender::Ssid, "ab");
    return sender.pass();
}

qsizetype threads()
{
    return QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot).size();
}

}  // namespace

TEST(GroupFrame, DerivesTheKeysOfIeee80211i)
{
    EXPECT_EQ(preSharedKey("password", "IEEE").toHex(),
              "f42c6fc52df0ebef9ebb4b90b38a5f902e83fe1b135a70e23aed762e9710a12e");
    EXPECT_EQ(preSharedKey("ThisIsAPassword", "ThisIsASSID").toHex(),
              "0dc0d6eb90555ed6419756b9a15ec3e3209b63df707dd508d14581f8982721af");
}

TEST(GroupFrame, IsWhatOpensslDecrypts)
{
    const FrameContent content{key + "too much", targetOf("AA:bb:0C:dd:EE:01"), 2, "IEEE", "password", "xy"};
    const auto psk = preSharedKey("password", "IEEE");
    const auto v1 = frameV1(content), v4 = frameV4(content);
    EXPECT_EQ(v1.left(10).toHex(), "aabb0cddee012e020408");
    EXPECT_EQ(decryptedByOpenssl(v1.mid(10)), ("IEEEpassword\x01\x20" + psk).leftJustified(48, 0));
    EXPECT_EQ(v4.left(10).toHex(), "aabb0cddee0104000c40");
    EXPECT_EQ(quint8(std::accumulate(v4.begin(), v4.end(), 0)), 0);
    EXPECT_EQ(decryptedByOpenssl(v4.mid(12)),
              ("\1\1\2\2\4IEEE\3\10password\5\40" + psk + "\177\2xy").leftJustified(64, 0));

    EXPECT_EQ(frameV1({.key = "short", .ssid = "ab"}), "");
    EXPECT_EQ(frameV4({.key = key, .custom = QByteArray(236, 'x')}), "");
    for (const auto* text :
         {"", "aa:bb:cc:dd:ee", "aa:bb:cc:dd:ee:f", "aa:bb:cc:dd:ee:fg", "aa:bb:cc:dd:ee:ff:00"})
        EXPECT_EQ(targetOf(text), anyDevice) << text;
}

TEST(MulticastSender, SpellsItsFrameInGroups)
{
    const QString preamble = "234.18.18.18 234.19.19.19 234.20.20.20 ";
    const QString head = "234.21.255.255 234.22.255.255 234.23.255.255 234.24.2.2 234.25.2.0 234.26.";
    const auto socket = passOf(MulticastSender::wificast), camera = passOf(MulticastSender::mcastConfig);
    EXPECT_TRUE(addresses(socket).join(' ').startsWith(preamble + head));
    EXPECT_TRUE(addresses(camera).join(' ').startsWith(preamble.repeated(3) + head));
    EXPECT_EQ(socket.size(), 3u + 13);
    EXPECT_EQ(camera.size(), 9u + 13);
    EXPECT_EQ(socket.back().payload.size(), 18);
    EXPECT_EQ(camera.back().payload, QByteArray("MUTICAST TEST DATA", 19));

    // Version 4 has one group more, and goes round by itself.
    const auto both = passOf(MulticastSender::wificast, MulticastSender::V1 | MulticastSender::V4);
    EXPECT_EQ(addresses(both).mid(32, 4).join(' ').remove(QRegularExpression("234.34.\\S+ ")),
              "234.18.18.18 234.19.19.19 234.18.18.18");
    for (size_t i = 0; i < both.size(); ++i)
        ASSERT_EQ(both[i].payload.size(), i % 2 == 1 && i / 2 % 17 != 0 ? 19 : 18) << i;

    MulticastSender sender(MulticastSender::wificast);
    for (const auto [field, size] : {std::pair(1, 2), {2, 33}, {3, 64}, {4, 1}})
        EXPECT_FALSE(sender.put(field, QByteArray(size, 'x'))) << field;
}

class InTheAir : public testing::Test {
protected:
    QString unbox(const char* kind) { return home.call("unbox", {{"kind", kind}})["id"].toString(); }
    QJsonValue box(const QString& id) { return home.call("box", {{"hub", id}}); }
    bool joins(const QString& id)
    {
        // Two passes may be needed, and the longest takes two seconds.
        const auto joined = [&] { return box(id)["joined"].toBool(); };
        return until(joined) || until(joined);
    }
    bool isSilent()
    {
        home.call("air");
        for (int i = 0; i < 20; ++i)
            box(unboxed);
        const auto air = home.call("air");
        return air["lengths"] == 0 && air["groups"] == 0;
    }

    SimulatedHome home;
    const QString unboxed = unbox("hub");
};

TEST_F(InTheAir, EachKindOfDeviceRebuildsTheWifi)
{
    const QString longName(31, 'n'), longest = QString("0123456789-abcdefghij").repeated(3);
    const struct {
        const char* kind;
        Transmitter::Way way;
        QString name, password;
    } cases[] = {
        {"airCleaner", Transmitter::PacketLengths, "家", ""},
        {"moduleHub", Transmitter::PacketLengths, longName + 'n', longest},
        {"socket", Transmitter::Wificast, "小明 的家", "密码+%41"},
        {"robot", Transmitter::Wificast, "open", ""},
        {"robot", Transmitter::Wificast, longName + 'n', longest},
        {"camera", Transmitter::Camera, "我 家", "密码+%41"},
        {"camera", Transmitter::Camera, "open", ""},
        {"camera", Transmitter::Camera, longName, longest},
    };
    for (const auto& [kind, way, name, password] : cases) {
        SCOPED_TRACE(kind + (' ' + name).toStdString());
        home.call("wifi", {{"name", name}, {"password", password}});
        const auto id = unbox(kind);
        Transmitter transmitter(way);
        ASSERT_TRUE(transmitter.start(name, password));
        EXPECT_TRUE(joins(id));
    }
    EXPECT_EQ(box(unboxed)["timesTold"], 0);
}

TEST_F(InTheAir, AStartWithOtherValuesTakesThePlaceOfTheLast)
{
    const auto before = threads();
    const auto camera = unbox("camera");
    testing::internal::CaptureStderr();
    for (const auto [kind, way] : {std::pair("airCleaner", Transmitter::PacketLengths),
                                   {"socket", Transmitter::Wificast},
                                   {"camera", Transmitter::Camera}}) {
        EXPECT_EQ(box(camera)["timesTold"], 0) << "it has another key";
        const auto id = unbox(kind);
        Transmitter transmitter(way);
        transmitter.start("小明家", "mistaken");
        EXPECT_TRUE(until([&] { return box(id)["password"] == "mistaken"; })) << kind;
        EXPECT_EQ(box(id)["joined"], false);
        transmitter.start("小明家", "wifi-2014");
        EXPECT_TRUE(joins(id)) << kind;
        transmitter.stop();
        EXPECT_TRUE(until([&] { return threads() <= before; })) << kind;
        EXPECT_TRUE(isSilent()) << kind;
    }
    const auto log = testing::internal::GetCapturedStderr();
    EXPECT_THAT(log, HasSubstr("OnSend: ssid = 小明家, authmode = 2, password = ***"));
    EXPECT_THAT(log, Not(HasSubstr("wifi-2014")));
}

TEST_F(InTheAir, WhatDoesNotFitIsNotSent)
{
    const struct {
        Transmitter::Way way;
        QString name, password;
    } cases[] = {
        {Transmitter::PacketLengths, QString(200, 'n'), QString(53, 'p')},
        {Transmitter::Wificast, QString(11, u'家'), ""},
        {Transmitter::Wificast, "n", QString(64, 'p')},
        {Transmitter::Camera, QString(32, 'n'), ""},
        {Transmitter::Camera, "小明的家", ""},  // 36 bytes once it is escaped
        {Transmitter::Camera, "n", QString(22, '+')},
    };
    for (const auto& [way, name, password] : cases) {
        EXPECT_FALSE(Transmitter::fits(way, name, password)) << qPrintable(name);
        EXPECT_FALSE(Transmitter(way).start(name, password));
    }
    const auto known = platform::setting("deviceKeys.camera");
    platform::changeSetting("deviceKeys.camera", "");
    EXPECT_FALSE(Transmitter(Transmitter::Camera).start("n", "p"));
    platform::changeSetting("deviceKeys.camera", known);
}

TEST_F(InTheAir, LengthsAreSentInWholePassesAndTheStopIsToldOnce)
{
    QUdpSocket device;
    simulator::onSide(simulator::Side::Cloud, [&] {
        device.bind(QHostAddress::AnyIPv4, 9);
        for (int i = 0; i <= 10; ++i)
            device.joinMulticastGroup(QHostAddress(groupOf(224, 115, 105, quint8(i))));
    });
    SmartConfigApply sender, another;
    int stops = 0;
    const auto own = platform::observe(
        ConfigSenderStopped,
        [&](const auto&) {
            EXPECT_EQ(QThread::currentThread(), qApp->thread());
            ++stops;
        },
        &sender);
    const auto others = platform::observe(ConfigSenderStopped, [](const auto&) { ADD_FAILURE(); }, &another);
    sender.setSSID("ab", "1234", 9);
    sender.apply();
    ASSERT_TRUE(until([&] { return device.hasPendingDatagrams(); }));
    sender.apply();
    sender.stop();
    ASSERT_TRUE(until([&] { return stops == 1; }));
    std::vector<qsizetype> lengths;
    while (device.hasPendingDatagrams()) {
        const auto datagram = device.receiveDatagram();
        EXPECT_EQ(datagram.destinationAddress().toIPv4Address() & 255, lengths.size() % 10);
        lengths.push_back(datagram.data().size());
    }
    EXPECT_EQ(lengths.size() % 10, 0u);
    lengths.resize(10);
    EXPECT_THAT(lengths, ElementsAre(909, 909, 902, 997, 998, 904, 949, 950, 951, 952));

    sender.apply();
    sender.stop();
    sender.setSSID("小明家", "wifi-2014", 9);
    sender.apply();
    EXPECT_TRUE(joins(unbox("airCleaner")));
    EXPECT_EQ(stops, 1) << "a start came between";
}

// With a mobile line, which takes all traffic, and a network of containers.
TEST_F(InTheAir, OnlyTheHomeIsTold)
{
    const auto ip = [](const QString& command) {
        ASSERT_EQ(QProcess::execute("ip", QProcess::splitCommand(command)), 0) << qPrintable(command);
    };
    ip("link add wwan0 type veth peer name docker0");
    for (const QString other : {"wwan0", "docker0"})
        ip("link set up dev " + other);
    ip("addr add 10.99.0.1/24 dev wwan0");
    ip("addr add 172.17.0.1/16 dev docker0");
    ip("route replace 224.0.0.0/4 dev wwan0");
    ip("route add default dev wwan0");
    const auto sent = [] {
        QFile count("/proc/self/net/dev");
        EXPECT_TRUE(count.open(QIODevice::ReadOnly));
        return QRegularExpression("wwan0:(?:\\s+\\d+){8}\\s+(\\d+)")
            .match(count.readAll())
            .captured(1)
            .toInt();
    };
    for (const auto& [kind, way] : {std::pair("airCleaner", Transmitter::PacketLengths),
                                    {"socket", Transmitter::Wificast},
                                    {"camera", Transmitter::Camera}}) {
        const int before = sent();
        Transmitter transmitter(way);
        transmitter.start("小明家", "wifi-2014");
        EXPECT_TRUE(joins(unbox(kind))) << kind;
        EXPECT_LT(sent() - before, 1000) << kind;
    }

    bool failed = false;
    const auto failures = platform::observe(SISOSenderFailed, [&](const auto&) { failed = true; });
    Transmitter transmitter(Transmitter::PacketLengths);
    ip("link set down dev home");
    transmitter.start("小明家", "wifi-2014");
    EXPECT_TRUE(until([&] { return failed; }));
    ip("link set up dev home");
    EXPECT_TRUE(joins(unbox("airCleaner")));
    ip("link del wwan0");
    ip("route add 224.0.0.0/4 dev home");
    ip("route add 255.255.255.255 dev home");
}

TEST_F(InTheAir, LengthsRestWhileTheApplicationIsNotActive)
{
    Transmitter transmitter(Transmitter::PacketLengths);
    const auto before = threads();
    transmitter.start("小明家", "wifi-2014");
    platform::notify(platform::phonenotice::willResignActive);
    EXPECT_TRUE(until([&] { return threads() <= before; }));
    platform::notify(platform::phonenotice::didBecomeActive);
    EXPECT_TRUE(joins(unbox("airCleaner")));

    int stops = 0;
    const auto stopped = platform::observe(ConfigSenderStopped, [&](const auto&) { ++stops; });
    platform::notify(platform::phonenotice::willResignActive);
    transmitter.stop();
    platform::notify(platform::phonenotice::didBecomeActive);
    EXPECT_TRUE(until([&] { return stops == 1; }));
    EXPECT_TRUE(isSilent());
}
