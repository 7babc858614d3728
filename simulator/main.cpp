#include "platform/files.h"
#include "simulator/network.h"
#include "simulator/peers/automation.h"
#include "simulator/peers/homenetwork.h"
#include "simulator/simulator.h"
#include "simulator/viewport.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>
#include <algorithm>
#include <csignal>
#include <cstdio>

namespace {

// The folder is this simulator's until it ends.
bool holds(const QString& folder)
{
    const int held = open(QFile::encodeName(folder).constData(), O_RDONLY | O_CLOEXEC);
    return held >= 0 && flock(held, LOCK_EX | LOCK_NB) == 0;
}

QString lastLinesOf(const QString& name)
{
    QFile file(name);
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()).trimmed().section('\n', -10)
                                      : QString();
}

}  // namespace

// simulator --folder FOLDER
//     the simulated home, on the cloud's side of a home network
// simulator --folder FOLDER [--vnc] -- COMMAND…
//     makes the network too and runs the command on the application's side of it
// simulator --network COMMAND…
//     only makes the network, for a program that has threads before its main
int main(int argc, char** argv)
{
    if (argc > 2 && argv[1] == std::string_view("--network")) {
        simulator::enterNetwork();
        execvp(argv[2], argv + 2);
        std::perror(argv[2]);
        return 127;
    }
    char** const command = std::find(argv, argv + argc, std::string_view("--"));
    const bool runsCommand = argc - (command - argv) > 1;
    const bool byVnc = runsCommand && std::find(argv, command, std::string_view("--vnc")) != command;
    const int viewers = byVnc ? simulator::ViewPort::listenOutside() : -1;
    if (runsCommand) {
        // The application says so itself, but among its traces.
        if (const auto fault = platform::documentsFault(); !fault.isEmpty())
            std::fprintf(stderr, "smarthome: %s\n", qUtf8Printable(fault));
    }
    simulator::enterNetwork();
    if (runsCommand)
        simulator::moveTo(simulator::Side::Cloud);
    argc = int(command - argv);

    QCoreApplication application(argc, argv);
    QCommandLineParser options;
    options.addOption({"folder", "Where the certificate is kept.", "folder", "."});
    options.addOption({"vnc", "Show the command's window by VNC, on this machine's loopback address."});
    options.process(application);
    const auto folder = QDir(options.value("folder")).absolutePath();
    if (!QDir().mkpath(folder))
        qFatal("%s can't be made", qPrintable(folder));
    if (!holds(folder)) {
        std::fprintf(stderr, "A simulated home is running already in %s: end that one first.\n",
                     qPrintable(options.value("folder")));
        return 1;
    }

    QProcess running;
    std::optional<simulator::ViewPort> view;
    if (byVnc) {
        view.emplace(viewers);
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", QString("vnc:size=640x640:port=%1").arg(view->inside));
        running.setProcessEnvironment(environment);
    }
    const auto traces = QDir(options.value("folder")).filePath("application.log");
    running.setProcessChannelMode(QProcess::MergedChannels);
    running.setStandardOutputFile(traces);
    running.setInputChannelMode(QProcess::ForwardedInputChannel);
    running.setChildProcessModifier([] {
        std::signal(SIGINT, SIG_DFL);
        if (!simulator::moveTo(simulator::Side::Application) || !simulator::becomeUserAgain())
            _exit(126);
    });
    QObject::connect(&running, &QProcess::finished, &application, [&](int code, QProcess::ExitStatus status) {
        const bool isKilled = status != QProcess::NormalExit;  // the code is the signal's number then
        const bool wasAsked = isKilled && (code == SIGINT || code == SIGTERM);
        if (code != 0 && !wasAsked)
            std::fprintf(stderr, "%s\n", qPrintable(lastLinesOf(traces)));
        QCoreApplication::exit(isKilled ? 128 + code : code);
    });
    QObject::connect(&running, &QProcess::errorOccurred, &application, [&](QProcess::ProcessError error) {
        if (error != QProcess::FailedToStart)
            return;
        std::fprintf(stderr, "%s: %s\n", command[1], qPrintable(running.errorString()));
        QCoreApplication::exit(127);
    });

    simulator::Simulator home(folder, [&] {
        if (!runsCommand) {
            std::puts("ready");
            std::fflush(stdout);
            return;
        }
        const auto user = simulator::dataObject("home.json")["user"].toObject();
        if (view)
            std::printf(
                "There is no display: look at the window with a VNC viewer, `vncviewer 127.0.0.1::%d`.\n"
                "From another machine, first `ssh -L %d:127.0.0.1:%d` to this one.\n",
                view->port(), view->port(), view->port());
        std::printf("Log in with the phone number %s and the password %s. ./home makes things happen.\n",
                    qPrintable(user["phone"].toString()), qPrintable(user["password"].toString()));
        auto& network = home.shared<simulator::HomeNetwork>();
        network.bringPhoneHome();
        home.shared<simulator::Automation>().furnish(
            simulator::dataObject("home.json")["underRun"].toObject());
        std::printf("%s has the same password and no hub yet. The Wi-Fi's pass phrase is %s.\n",
                    qPrintable(simulator::dataObject("home.json").value("newUser")["phone"].toString()),
                    qPrintable(network.wifi.password));
        std::printf("The application's traces are in %s.\n", qPrintable(traces));
        std::fflush(stdout);
        // Requests to end reach the command first; the home stays until it has ended.
        std::signal(SIGINT, SIG_IGN);
        QStringList arguments;
        for (char** argument = command + 2; *argument; ++argument)
            arguments << QString::fromLocal8Bit(*argument);
        running.start(QString::fromLocal8Bit(command[1]), arguments);
        static pid_t runningId = 0;
        runningId = pid_t(running.processId());
        std::signal(SIGTERM, [](int number) { kill(runningId, number); });
    });
    return application.exec();
}
