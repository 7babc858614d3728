// The whole application on the simulated home: its start, its memory, and how soon it answers the finger and
// the home. For its start the program starts itself.
#include "allpages.h"
#include "app/krhomevc.h"
#include "app/krmainvc.h"
#include "benches/memory.h"
#include "benches/report.h"
#include "cloud/user/usersdk.h"
#include "devices/lighting/zsswitchvc.h"
#include "gateway/protocol/messages.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "model/userdefault.h"
#include "platform/settings.h"
#include "simulator/control.h"
#include "support/home.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"

#include <QApplication>
#include <QNetworkDatagram>
#include <QProcess>
#include <QTimer>
#include <QUdpSocket>
#include <QWidget>

namespace {

constexpr auto phone = "13800000000", password = "home2014";

template <class Condition>
void runUntil(Condition condition)
{
    while (!condition())
        QCoreApplication::processEvents();
}

bool isHomeShown()
{
    return app::KRMainVC::sharedInstance().home().grid().numberOfItems() > 0;
}

void launch(const QString& certificate)
{
    platform::changeSetting("certificates", QJsonArray{certificate});
    registerAllPages();
    app::launch();
}

// Says when the page that is waited for has been painted.
class Painted : public QObject {
public:
    explicit Painted(bool waitsForHome) : waitsForHome_(waitsForHome) {}
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Paint && !said_ && (!waitsForHome_ || isHomeShown())) {
            said_ = true;
            QTimer::singleShot(0, [] {
                std::puts("painted");
                std::fflush(stdout);
            });
        }
        return false;
    }

private:
    bool waitsForHome_;
    bool said_ = false;
};

int show(int argc, char** argv)
{
    QApplication application(argc, argv);
    if (!platform::startWithSettings())
        return 1;
    launch(QString::fromUtf8(argv[1]));
    Painted painted(model::ZDUserDefault::sharedDefault().isLoggedIn());
    ui::KRWindow::sharedWindow()->canvas().installEventFilter(&painted);
    ui::KRWindow::sharedWindow()->canvas().show();
    return QApplication::exec();
}

struct Start {
    double time, memory;
};

// Of a process that finds its preferences in the folder.
Start start(const QString& documents, int runs)
{
    std::vector<double> times, memories;
    for (int i = 0; i < runs; ++i) {
        QProcess process;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("SMARTHOME_DOCUMENTS", documents);
        process.setProcessEnvironment(environment);
        const auto begin = std::chrono::steady_clock::now();
        process.start(QCoreApplication::applicationFilePath(),
                      {platform::setting("certificates")[0].toString()});
        while (!process.readAllStandardOutput().contains("painted")) {
            if (!process.waitForReadyRead(20000))
                qFatal("no picture: %s", process.readAllStandardError().constData());
        }
        times.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count());
        memories.push_back(bench::memoryOf(process.processId(), "Rss"));
        process.kill();
        process.waitForFinished();
    }
    std::ranges::sort(times);
    std::ranges::sort(memories);
    return {times[times.size() / 2], memories[memories.size() / 2]};
}

void logIn()
{
    bool done = false;
    cloud::ZuvoUserSDK::sharedUserSDK().login(phone, password, [&](const cloud::Answer& answer) {
        const auto& store = model::ZDUserDefault::sharedDefault();
        store.setUserInfo(phone, password);
        store.logIn(answer.json["user_token"].toString(), 1000000000);
        store.synchronize();
        done = true;
    });
    runUntil([&] { return done; });
}

QImage picture{640, 1136, QImage::Format_RGB32};

void paint()
{
    QPainter painter(&picture);
    painter.scale(2, 2);
    ui::KRWindow::sharedWindow()->render(painter);
}

bench::Value scrolling()
{
    auto& grid = app::KRMainVC::sharedInstance().home().grid();
    double y = 0;
    return bench::medianTime(101, [&] {
        grid.setContentOffset(QPointF(0, y += 7));
        paint();
    });
}

std::shared_ptr<devices::ZSSwitchVC> openSwitch(const std::shared_ptr<home::KRDeviceInfo>& device)
{
    const auto page = std::make_shared<devices::ZSSwitchVC>(device);
    ui::JJNavigationController::sharedInstance().push(page, false);
    dynamic_cast<devices::ZSSwitchView&>(*page->view()).setDpList({1, 2, 3});
    paint();
    return page;
}

ui::Button& gangOf(ui::Controller& page)
{
    return *dynamic_cast<devices::ZSSwitchView&>(*page.view()).gang(1);
}

// From the finger that leaves a button to the datagram at the hub, which is played here.
bench::Value tapping()
{
    QUdpSocket hub, voice;
    hub.bind(QHostAddress::LocalHost);
    message news(gatewaybroadcast);
    news.gateway_id = "B0";
    news.alias = "hub";
    news.ip = "127.0.0.1";
    news.config_port = news.control_port = hub.localPort();
    news.ability = home::hasEndPoints | home::takesCoap;
    bytes frame;
    ParserPacket(news, frame);
    runUntil([&] {
        voice.writeDatagram(reinterpret_cast<const char*>(frame.data()), qint64(frame.size()),
                            QHostAddress::LocalHost, 12713);
        return home::KRCommonHandle::localBroadcastWithGwId("B0") != nullptr;
    });

    const auto device = std::make_shared<home::KRDeviceInfo>();
    device->gwId = device->appId = "B0";
    device->setEpId("1");
    const auto page = openSwitch(device);
    auto& gang = gangOf(*page);
    const auto middle = gang.toWindow().map(gang.bounds().center());
    auto& window = *ui::KRWindow::sharedWindow();
    std::vector<double> times;
    for (int i = 0; i < 201; ++i) {
        gang.setEnabled(true);
        window.touch(ui::Touch::Phase::Began, middle);
        const auto time = bench::medianTime(1, [&] {
            window.touch(ui::Touch::Phase::Ended, middle);
            runUntil([&] { return hub.hasPendingDatagrams(); });
        });
        times.push_back(time.number);
        const auto command = hub.receiveDatagram();
        const QByteArray taken = QByteArray("\x60\x44") + command.data().mid(2, 2);
        const bool before = gang.isSelected();
        hub.writeDatagram(command.makeReply(taken));
        runUntil([&] { return gang.isSelected() != before; });
    }
    std::ranges::sort(times);
    return {times[times.size() / 2], "ms"};
}

// From a change in the simulated home, through its cloud and broker, to the picture of the changed button.
bench::Value hearing()
{
    const auto device = home::KRDataCache::sharedInstance().getDeviceWithEpId("00124b0000000001");
    const auto page = openSwitch(device);
    auto& gang = gangOf(*page);
    QTcpSocket control;
    control.connectToHost(QString(simulator::cloudAddress), simulator::controlPort);
    control.waitForConnected();
    return bench::medianTime(101, [&] {
        const bool on = !gang.isSelected();
        control.write(platform::writeJson(QJsonObject{{"call", "change"},
                                                      {"accessId", device->appId},
                                                      {"endPoint", device->epId()},
                                                      {"point", 1},
                                                      {"value", QJsonObject{{"sw", on}}}}) +
                      '\n');
        runUntil([&] { return gang.isSelected() == on; });
        paint();
    });
}

}  // namespace

int main(int argc, char** argv)
{
    simulator::enterNetwork();
    if (argc > 1)
        return show(argc, argv);
    const QTemporaryDir nobody, documents;
    qputenv("SMARTHOME_DOCUMENTS", documents.path().toUtf8());
    QApplication application(argc, argv);
    SimulatedHome simulated;
    logIn();
    const auto login = start(nobody.path(), 9), home = start(documents.path(), 9);
    bench::report("start to the home page with 31 devices", {home.time, "ms"}, "start to the login page",
                  {login.time, "ms"});
    simulated.call("addHubs", {{"hubs", 1}, {"endPointsEach", 169}});
    bench::report("memory at the home page with 200 devices", {start(documents.path(), 3).memory, "MiB"},
                  "the most it may take", {80, "MiB"});

    launch(platform::setting("certificates")[0].toString());
    runUntil(isHomeShown);
    const auto few = scrolling();
    bench::report("from a tap to its datagram", tapping(), "the most it may take", {5, "ms"});
    bench::report("from a change to the button's picture", hearing(), "the most it may take", {20, "ms"});

    ui::JJNavigationController::sharedInstance().popToMain(false);
    simulated.call("addHubs", {{"hubs", 8}, {"endPointsEach", 100}});
    bool loaded = false;
    app::KRMainVC::sharedInstance().home().reload([&](bool) { loaded = true; });
    runUntil([&] { return loaded; });
    bench::report("a picture of a scrolled home of 1,000 devices", scrolling(), "of 200 devices", few);
}
