#include "platform/mistake.h"
#include "platform/settings.h"
#include "simulator/network.h"

#include <QApplication>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <dlfcn.h>
#include <unistd.h>

namespace testing_support {
extern bool homeIsNeeded;
}  // namespace testing_support

namespace {

// The thread sanitizer has a thread of its own before main, and a program with threads gets no namespaces. So
// the simulator makes the network, and starts this program anew in it.
void enterNetwork(int argc, char** argv)
{
    if (dlsym(RTLD_DEFAULT, "__tsan_init") && !qEnvironmentVariableIsSet("HOME_NETWORK")) {
        std::vector<const char*> command{BUILD_FOLDER "/simulator/simulator", "--network"};
        command.insert(command.end(), argv, argv + argc + 1);
        execv(command[0], const_cast<char**>(command.data()));
        qFatal("%s can't be started", command[0]);
    }
    simulator::enterNetwork();
}

}  // namespace

int main(int argc, char** argv)
{
    if (testing_support::homeIsNeeded)
        enterNetwork(argc, argv);
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QTemporaryDir documents;  // no test touches the user's own
    qputenv("SMARTHOME_DOCUMENTS", documents.path().toUtf8());
    // Qt and the web engine would leave folders in the user's home, and one in root's name in /tmp.
    const QTemporaryDir desktop;
    for (const char* name : {"XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
        qputenv(name, desktop.path().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");  // the user's desktop shows none of the tests' notices
    QApplication application(argc, argv);
    platform::changeSetting("desk", {});  // nor the home of a running ./run
    testing::InitGoogleTest(&argc, argv);
    platform::setMistakeHandler([](const QString& what) { ADD_FAILURE() << qPrintable(what); });
    return RUN_ALL_TESTS();
}
