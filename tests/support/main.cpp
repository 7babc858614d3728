#include "platform/mistake.h"
#include "platform/settings.h"
#include "simulator/network.h"

#include <QApplication>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace testing_support {
extern bool homeIsNeeded;
}  // namespace testing_support

int main(int argc, char** argv)
{
    if (testing_support::homeIsNeeded)
        simulator::enterNetwork();
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QTemporaryDir documents;  // no test touches the user's own
    qputenv("SMARTHOME_DOCUMENTS", documents.path().toUtf8());
    QApplication application(argc, argv);
    platform::changeSetting("desk", {});  // nor the home of a running ./run
    testing::InitGoogleTest(&argc, argv);
    platform::setMistakeHandler([](const QString& what) { ADD_FAILURE() << qPrintable(what); });
    return RUN_ALL_TESTS();
}
