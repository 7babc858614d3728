// The application at the user's home: from its start to the home page, the memory it takes there, and
// scrolling a large home. The program runs itself: in the simulated home to measure, and there for each
// start.
#include "account/accountpages.h"
#include "app/appdelegate.h"
#include "app/krhomevc.h"
#include "app/krmainvc.h"
#include "benches/report.h"
#include "cloud/user/usersdk.h"
#include "model/userdefault.h"
#include "platform/settings.h"
#include "simulator/control.h"
#include "simulator/network.h"
#include "ui/pages/krwindow.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QJsonArray>
#include <QPainter>
#include <QProcess>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QTimer>
#include <QWidget>

#include <fcntl.h>
#include <unistd.h>

namespace {

const model::ZDUserDefault& store()
{
    return model::ZDUserDefault::sharedDefault();
}

ui::GridView& grid()
{
    return app::KRMainVC::sharedInstance().home().grid();
}

bool prepare(const QString& folder)
{
    const bool ready = platform::startWithSettings();
    platform::changeSetting("certificates", QJsonArray{folder + "/certificate.pem"});
    account::registerPages();
    app::registerPages();
    return ready;
}

// Says when the first page stands: the home page with its devices, or without a login the login page.
class FirstPage : public QObject {
public:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Paint && (!store().isLoggedIn() || grid().numberOfItems() > 0)) {
            QTimer::singleShot(0, [] {
                std::puts("shown");
                std::fflush(stdout);
            });
        }
        return false;
    }
};

int start(int argc, char** argv)
{
    QApplication application(argc, argv);
    if (!prepare(argv[2]))
        return 1;
    FirstPage page;
    auto& canvas = ui::KRWindow::sharedWindow()->canvas();
    canvas.installEventFilter(&page);
    app::launch();
    canvas.show();
    return QApplication::exec();
}

template <class Condition>
void runUntil(Condition condition)
{
    while (!condition())
        QCoreApplication::processEvents();
}

// What only this process holds, in MiB.
double memoryOf(qint64 process)
{
    QFile file(QStringLiteral("/proc/%1/smaps_rollup").arg(process));
    double sum = 0;
    if (file.open(QFile::ReadOnly)) {
        for (const auto& line : file.readAll().split('\n')) {
            if (line.startsWith("Private_"))
                sum += line.simplified().split(' ').value(1).toDouble();
        }
    }
    return sum / 1024;
}

struct Start {
    bench::Value time{0, "ms"}, memory{0, "MiB"};
};

Start startIn(const QString& folder)
{
    Start result;
    result.time = bench::medianTime(7, [&] {
        QProcess process;
        process.start(QCoreApplication::applicationFilePath(), {"start", folder});
        while (!process.readAllStandardOutput().contains("shown")) {
            if (!process.waitForReadyRead(20000))
                qFatal("no page: %s", process.readAllStandardError().constData());
        }
        result.memory.number = memoryOf(process.processId());
        process.kill();
        process.waitForFinished();
    });
    return result;
}

void addHubs(int hubs, int endPointsEach)
{
    QTcpSocket control;
    control.connectToHost(QString(simulator::cloudAddress), simulator::controlPort);
    const QJsonObject call{{"call", "addHubs"}, {"hubs", hubs}, {"endPointsEach", endPointsEach}};
    control.write(platform::writeJson(call) + '\n');
    while (!control.canReadLine() && control.waitForReadyRead()) {
    }
}

void logIn()
{
    constexpr auto phone = "13800000000", password = "home2014";
    cloud::ZuvoUserSDK::sharedUserSDK().login(phone, password, [&](const cloud::Answer& answer) {
        store().setUserInfo(phone, password);
        store().logIn(answer.json["user_token"].toString(), 1000 * 3600);
    });
    runUntil([] { return store().isLoggedIn(); });
}

bench::Value scrolledPicture()
{
    const auto& window = ui::KRWindow::sharedWindow();
    QImage image(640, 1136, QImage::Format_RGB32);
    double y = 0;
    return bench::medianTime(501, [&] {
        grid().setContentOffset(QPointF(0, y += 7));
        QPainter painter(&image);
        painter.scale(2, 2);
        window->render(painter);
    });
}

int measure(int argc, char** argv)
{
    const int output = dup(STDOUT_FILENO);
    dup2(open("/dev/null", O_WRONLY), STDOUT_FILENO);  // the hub library's log
    const QString folder = argv[2];
    QApplication application(argc, argv);
    if (!prepare(folder))
        return 1;
    const auto login = startIn(folder);
    logIn();
    const auto home = startIn(folder);
    addHubs(10, 17);
    const auto large = startIn(folder);
    addHubs(10, 80);
    app::launch();
    runUntil([] { return grid().numberOfItems() >= 1000; });
    const auto picture = scrolledPicture();

    std::fflush(stdout);
    dup2(output, STDOUT_FILENO);
    bench::report("start to the home page with 31 devices", home.time, "to the login page", login.time);
    bench::report("memory at the home page with 201 devices", large.memory, "what it may take", {80, "MiB"});
    bench::report("a picture of a scrolled home of 1,001 devices", picture, "time for one of 60 a second",
                  {1000 / 60.0, "ms"});
    std::fflush(stdout);
    _exit(0);
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc == 3)
        return argv[1] == std::string_view("start") ? start(argc, argv) : measure(argc, argv);
    QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    qputenv("SMARTHOME_DOCUMENTS", folder.path().toUtf8());
    QProcess simulator;
    simulator.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    simulator.start(
        QCoreApplication::applicationDirPath() + "/../simulator/simulator",
        {"--folder", folder.path(), "--", QCoreApplication::applicationFilePath(), "measure", folder.path()});
    simulator.waitForFinished(-1);
    const auto lines = simulator.readAllStandardOutput();
    std::fputs(lines.mid(lines.indexOf('\n') + 1).constData(), stdout);  // the first is for users
    return simulator.exitCode();
}
