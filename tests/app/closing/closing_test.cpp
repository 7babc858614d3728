// The end of the process, which no test inside one can see.
#include "model/userdefault.h"
#include "platform/files.h"
#include "support/application.h"

#include <QFontDatabase>

#include <csignal>

namespace {

class ClosingTheWindow : public ApplicationTest {
protected:
    // Starts the application on this phone's documents, with a user who closes the window there.
    void launch(QProcess& application, const QString& page)
    {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("CLOSED_AT", page);
        environment.insert("SMARTHOME_DOCUMENTS", platform::documentsFolder());
        // The user's own key store is left alone.
        environment.insert("DBUS_SESSION_BUS_ADDRESS", "disabled:");
        application.setProcessEnvironment(environment);
        application.setProcessChannelMode(QProcess::MergedChannels);
        application.start(PROGRAM, {"--settings", home.settingsFile()});
    }
    void expectCleanEndAt(const QString& page)
    {
        logIn();
        model::ZDUserDefault::sharedDefault().synchronize();
        // Renews the cache of the system's fonts if need be, as in a new container. If the application did,
        // and were stopped meanwhile, the second one would wait for its lock.
        QFontDatabase::hasFamily({});

        QProcess application, second;
        launch(application, page);
        QByteArray said;
        while (!said.contains("[Line ") && application.waitForReadyRead(120'000))
            said += application.readAll();  // by then it has the documents
        ASSERT_EQ(application.state(), QProcess::Running) << said.constData();
        kill(pid_t(application.processId()), SIGSTOP);  // lest it ends before the second one looks
        launch(second, page);
        EXPECT_TRUE(second.waitForFinished(120'000) && second.exitCode() == 1) << "it would overwrite them";
        kill(pid_t(application.processId()), SIGCONT);
        const bool hasEnded = application.waitForFinished(120'000);
        said += application.readAll();
        SCOPED_TRACE(said.constData());
        ASSERT_TRUE(hasEnded && said.contains("closes the window"));
        EXPECT_EQ(application.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(application.exitCode(), 0);
    }
};

TEST_F(ClosingTheWindow, OnALiveCameraEndsCleanlyAndFinishesTheRecording)
{
    ASSERT_NO_FATAL_FAILURE(expectCleanEndAt("camera"));
    const QDir folder(platform::insideDocuments("HOMECAM-000101-DOORS"));
    const auto recordings = folder.entryList({"*.rec"});
    ASSERT_EQ(recordings.size(), 1);
    EXPECT_TRUE(platform::readFile(folder.filePath(recordings[0])).value().endsWith("ENDINDEX"));
}

TEST_F(ClosingTheWindow, OnTheShopEndsCleanly)
{
    expectCleanEndAt("shop");
    expectCleanEndAt("loading shop");
}

TEST_F(ClosingTheWindow, RightAfterASaveAndTwoCommandsFinishesThemBeforeTheNextStart)
{
    logIn();
    model::ZDUserDefault::sharedDefault().synchronize();
    home.call("fault", {{"path", "/build_mode"}, {"delay", 500}});
    home.call("spoilCommands", {{"hub", "客厅主机"}, {"delay", 1400}});
    QProcess application, next;
    launch(application, "booking");
    QByteArray said;
    while (!said.contains("closes the window") && application.waitForReadyRead(120'000))
        said += application.readAll();
    launch(next, "booking");
    for (auto* one : {&application, &next})
        EXPECT_TRUE(one->waitForFinished(120'000) && one->exitCode() == 0) << one->readAll().constData();
    EXPECT_EQ(timesAsked("/build_rule"), 2);
    EXPECT_TRUE(becomes("客厅开关", 2, {{"sw", false}})) << "the second command waits for the first";
}

}  // namespace
