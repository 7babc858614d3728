#include "support/home.h"

#include "platform/settings.h"
#include "support/loop.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QUdpSocket>

#include <QNetworkDatagram>

#include <gtest/gtest.h>

#include <sys/file.h>

using simulator::onSide;
using simulator::Side;

namespace {

struct Answer {
    QNetworkReply::NetworkError error;
    QByteArray text;
};

std::unique_ptr<QNetworkReply> request(QNetworkAccessManager& network, bool trusting = true)
{
    QNetworkRequest request(QUrl(platform::settingText("cloud.help")));
    auto tls = request.sslConfiguration();
    if (trusting)
        tls.setCaCertificates(QSslCertificate::fromData(platform::trustedCertificates()));
    request.setSslConfiguration(tls);
    return std::unique_ptr<QNetworkReply>(network.get(request));
}

// Connects anew each time, as after a start of the application.
QNetworkReply::NetworkError errorOfRequest(bool trusting = true)
{
    QNetworkAccessManager network;
    const auto reply = request(network, trusting);
    EXPECT_TRUE(until([&] { return reply->isFinished(); }));
    EXPECT_EQ(reply->readAll().contains("帮助"), reply->error() == QNetworkReply::NoError);
    return reply->error();
}

struct Finished {
    int code;
    QByteArray output;
};

Finished runTool(const QString& program, const QStringList& arguments)
{
    QProcess tool;
    tool.start(program, arguments);
    EXPECT_TRUE(until([&] { return tool.state() == QProcess::NotRunning; })) << qPrintable(program);
    return {tool.exitCode(), tool.readAllStandardOutput()};
}

QStringList atBroker(const QStringList& arguments)
{
    return QStringList{"-h", platform::settingText("mqtt.host"),
                       "-p", platform::settingText("mqtt.port"),
                       "-V", "mqttv31"} +
           arguments;
}

bool brokerLives()
{
    QTcpSocket probe;
    onSide(Side::Cloud, [&] {
        probe.connectToHost(QHostAddress::LocalHost, 11884);
        probe.waitForConnected();
    });
    return probe.state() == QAbstractSocket::ConnectedState;
}

}  // namespace

TEST(SimulatedHome, ServesHttpsThatTheSettingsTrust)
{
    SimulatedHome home;
    EXPECT_EQ(errorOfRequest(), QNetworkReply::NoError);
    EXPECT_EQ(errorOfRequest(false), QNetworkReply::SslHandshakeFailedError);

    home.setGate("https", {.refuse = true});
    EXPECT_EQ(errorOfRequest(), QNetworkReply::ConnectionRefusedError);
    home.setGate("https", {.garble = true});
    EXPECT_EQ(errorOfRequest(), QNetworkReply::SslHandshakeFailedError);
    home.setGate("https", {.cutAfter = 0});
    EXPECT_EQ(errorOfRequest(), QNetworkReply::RemoteHostClosedError);

    home.setGate("https", {.hold = true});
    QNetworkAccessManager network;
    const auto late = request(network);
    home.call("gate", {{"gate", "mqtt"}});
    EXPECT_FALSE(late->isFinished());
    home.setGate("https");
    EXPECT_TRUE(until([&] { return late->isFinished(); }));
    EXPECT_EQ(late->error(), QNetworkReply::NoError);
}

TEST(SimulatedHome, HasABrokerThatEndsWithIt)
{
    SimulatedHome home;
    const auto publish = [&](const QString& text) {
        return runTool("mosquitto_pub", atBroker({"-r", "-t", "room", "-m", text})).code;
    };
    const auto read = [&] { return runTool("mosquitto_sub", atBroker({"-t", "room", "-C", "1"})).output; };
    EXPECT_EQ(publish("warm"), 0);
    EXPECT_EQ(read(), "warm\n");

    home.call("killBroker");
    EXPECT_NE(publish("lost"), 0);
    home.call("startBroker");
    EXPECT_EQ(publish("cold"), 0);
    EXPECT_EQ(read(), "cold\n");

    ASSERT_TRUE(brokerLives());
    home.kill();
    EXPECT_TRUE(until([] { return !brokerLives(); }));
}

TEST(HomeNetwork, TakesAllThatRunsInItAlongWhenKilled)
{
    QTemporaryDir folder;
    QFile file(folder.filePath("held"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    const auto isHeld = [&] {
        if (flock(file.handle(), LOCK_EX | LOCK_NB) != 0)
            return true;
        flock(file.handle(), LOCK_UN);
        return false;
    };
    QProcess program;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.remove("HOME_NETWORK");  // so that it makes one of its own
    program.setProcessEnvironment(environment);
    program.start(BUILD_FOLDER "/simulator/simulator",
                  {"--folder", folder.path(), "--", "flock", file.fileName(), "sleep", "1000"});
    ASSERT_TRUE(until(isHeld));
    program.kill();
    EXPECT_TRUE(until([&] { return !isHeld(); }));
    program.waitForFinished();
}

TEST(HomeNetwork, PassesBroadcastAndMulticast)
{
    const QHostAddress group("239.1.2.3");
    QUdpSocket application, hub;
    const auto open = [&](QUdpSocket& socket) {
        return socket.bind(QHostAddress::AnyIPv4, 9000) && socket.joinMulticastGroup(group);
    };
    ASSERT_TRUE(open(application));
    onSide(Side::Cloud, [&] { ASSERT_TRUE(open(hub)); });

    for (const auto& address : {QHostAddress("10.77.0.255"), QHostAddress(QHostAddress::Broadcast), group}) {
        SCOPED_TRACE(qPrintable(address.toString()));
        const auto passes = [&](QUdpSocket& from, QUdpSocket& to, const char* sender) {
            from.writeDatagram("here", address, 9000);
            return until([&] {
                while (to.hasPendingDatagrams())
                    if (to.receiveDatagram().senderAddress().isEqual(QHostAddress(sender)))
                        return true;
                return false;
            });
        };
        EXPECT_TRUE(passes(hub, application, simulator::cloudAddress));
        EXPECT_TRUE(passes(application, hub, simulator::applicationAddress));
    }
}
