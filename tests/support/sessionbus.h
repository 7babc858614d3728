#pragma once

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <sys/prctl.h>
#include <csignal>

namespace testing_support {

// Makes this program's session bus, which starts no services, before the first use of one. The program needs
// it until its very end.
inline void openSessionBus()
{
    static const QTemporaryDir folder;
    const QString address = "unix:path=" + folder.filePath("bus");
    QFile rules(folder.filePath("rules"));
    ASSERT_TRUE(rules.open(QFile::WriteOnly));
    rules.write("<busconfig><listen>" + address.toUtf8() +
                "</listen><policy context='default'><allow own='*'/><allow send_destination='*'/>"
                "<allow receive_sender='*'/></policy></busconfig>");
    rules.close();
    static auto* daemon = new QProcess;
    daemon->setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    daemon->start("dbus-daemon", {"--nofork", "--print-address", "--config-file", rules.fileName()});
    ASSERT_TRUE(daemon->waitForReadyRead()) << qPrintable(daemon->errorString());
    qputenv("DBUS_SESSION_BUS_ADDRESS", address.toUtf8());
}

}  // namespace testing_support

using testing_support::openSessionBus;
