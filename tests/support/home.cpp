#include "support/home.h"

#include "platform/deskline.h"
#include "platform/files.h"
#include "platform/http.h"
#include "platform/json.h"
#include "platform/settings.h"
#include "simulator/control.h"
#include "support/loop.h"

#include <QJsonArray>

#include <gtest/gtest.h>

namespace testing_support {

using namespace std::chrono_literals;

bool homeIsNeeded = false;

bool needHome()
{
    return homeIsNeeded = true;
}

SimulatedHome::SimulatedHome()
{
    simulator_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    simulator::onSide(simulator::Side::Cloud, [this] {
        simulator_.start(BUILD_FOLDER "/simulator/simulator", {"--folder", folder_.path()});
    });
    simulator_.waitForReadyRead();
    if (simulator_.readLine() != "ready\n")
        qFatal("The simulator doesn't start: %s", qPrintable(simulator_.errorString()));
    control_.connectToHost(QString(simulator::cloudAddress), simulator::controlPort);
    platform::changeSetting("certificates", QJsonArray{folder_.filePath("certificate.pem")});
    platform::changeSetting("desk", folder_.filePath("phone"));
    platform::changeSetting("phone.ownCamera", false);
    platform::openDeskLine();
}

SimulatedHome::~SimulatedHome()
{
    kill();
}

QString SimulatedHome::settingsFile() const
{
    const auto usual = platform::parseJson(platform::readFile(platform::resource("settings.json")).value());
    const QJsonObject ofThisHome{{"certificates", QJsonArray{folder_.filePath("certificate.pem")}},
                                 {"desk", ""}};
    const auto file = folder_.filePath("settings.json");
    if (!platform::writeFile(file, platform::writeJson(platform::joined(usual.toObject(), ofThisHome))))
        qFatal("The settings can't be written");
    return file;
}

QJsonValue SimulatedHome::call(const QString& name, QJsonObject arguments)
{
    // The fault is meant for a request that the test is about to cause, not for one that is under way
    // already. Those that an earlier fault holds stay.
    if (name == "fault" && arguments.contains("times"))
        until([] { return platform::requestsUnderWay() == 0; }, 1s);
    arguments["call"] = name;
    control_.write(platform::writeJson(arguments) + '\n');
    if (!until([this] { return control_.canReadLine() || simulator_.state() != QProcess::Running; }, 60s) ||
        !control_.canReadLine()) {
        ADD_FAILURE() << "The simulator doesn't answer " << qPrintable(name)
                      << (simulator_.state() == QProcess::Running
                              ? ""
                              : "; it has ended with " + std::to_string(simulator_.exitCode()));
        return QJsonValue::Undefined;
    }
    const auto reply = platform::parseJson(control_.readLine()).toObject();
    if (reply.contains("fault"))
        ADD_FAILURE() << qPrintable(reply["fault"].toString());
    return reply["answer"];
}

int SimulatedHome::deviceCount(const QString& hub)
{
    const auto lines = call("devices", hub.isEmpty() ? QJsonObject() : QJsonObject{{"hub", hub}}).toArray();
    return int(std::ranges::count_if(
        lines, [](const QJsonValue& line) { return line.toString().startsWith(' '); }));  // else it is a hub
}

void SimulatedHome::setGate(const QString& name, const simulator::Faults& faults)
{
    auto arguments = faults.json();
    arguments["gate"] = name;
    call("gate", arguments);
}

void SimulatedHome::dropConnections(const QString& name)
{
    call("dropConnections", {{"gate", name}});
}

void SimulatedHome::kill()
{
    simulator_.kill();
    simulator_.waitForFinished();
}

}  // namespace testing_support
