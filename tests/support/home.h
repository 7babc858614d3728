#pragma once

#include "simulator/gate.h"
#include "simulator/network.h"

#include <QJsonObject>
#include <QProcess>
#include <QTcpSocket>
#include <QTemporaryDir>

namespace testing_support {

// The simulated home for a test. Every test program that includes this runs in a home network of its own: the
// program on the application's side, the simulator on the cloud's.
class SimulatedHome {
public:
    SimulatedHome();  // the settings trust its certificate from here on
    ~SimulatedHome();

    // A call on the simulator's control line. A fault fails the test.
    QJsonValue call(const QString& name, QJsonObject arguments = {});
    // How many devices it has: those of one hub, or all.
    int deviceCount(const QString& hub = {});
    // Makes the line to a server bad: "https" or "mqtt". Without faults it is good again.
    void setGate(const QString& name, const simulator::Faults& faults = {});
    // Ends all present connections to a server.
    void dropConnections(const QString& name);
    // Writes the settings with which another process reaches this home, and answers their path.
    QString settingsFile() const;
    // As a crash would end it.
    void kill();

private:
    QTemporaryDir folder_;
    QProcess simulator_;
    QTcpSocket control_;
};

// Called before main in each program of which a file includes this one.
bool needHome();
inline const bool homeNeeded = needHome();

}  // namespace testing_support

using testing_support::SimulatedHome;
