// What stands at the head of main in a bench that needs the simulated home.
#pragma once

#include "support/home.h"

#include <QApplication>
#include <QTemporaryDir>

namespace bench {

// A home network and a documents folder of its own, the application object, and the simulator.
class SetUp {
public:
    SetUp(int& argc, char** argv) : application_(argc, argv) {}

    SimulatedHome& simulated() { return simulated_; }

private:
    struct Network {
        Network() { simulator::enterNetwork(); }
    };
    struct Documents : QTemporaryDir {
        Documents() { qputenv("SMARTHOME_DOCUMENTS", path().toUtf8()); }
    };

    Network network_;  // first: a process with threads gets no namespaces
    Documents documents_;
    QApplication application_;
    SimulatedHome simulated_;
};

}  // namespace bench
