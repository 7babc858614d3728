// The whole application on the simulated home: how soon it answers the finger and the home.
#include "benches/athome.h"
#include "benches/report.h"
#include "benches/setup.h"
#include "devices/lighting/zsswitchvc.h"
#include "gateway/protocol/messages.h"
#include "home/commonhandle.h"
#include "home/datacache.h"
#include "simulator/control.h"
#include "ui/kit/touches.h"
#include "ui/pages/jjnavigationcontroller.h"
#include "ui/pages/krwindow.h"
#include "ui/widgets/loadingview.h"

#include <QNetworkDatagram>
#include <QUdpSocket>
#include <QWidget>

namespace {

// Without a pause, since microseconds count here.
template <class Condition>
void spinUntil(Condition condition)
{
    while (!condition())
        QCoreApplication::processEvents();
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
    // It takes no touches before the cloud has answered.
    spinUntil([&] { return !ui::ZuvoLoadingView::standingIn(*page->view()); });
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
    spinUntil([&] {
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
    for (int i = 0; i < 31; ++i) {
        spinUntil([&] { return !ui::isSoonAfterTouch(); });  // a sooner tap would mean the same again
        if (hub.hasPendingDatagrams())
            qFatal("A datagram has come without a tap");
        gang.setEnabled(true);
        window.touch(ui::Touch::Phase::Began, middle);
        const auto time = bench::medianTime(1, [&] {
            window.touch(ui::Touch::Phase::Ended, middle);
            spinUntil([&] { return hub.hasPendingDatagrams(); });
        });
        times.push_back(time.number);
        const auto command = hub.receiveDatagram();
        const QByteArray taken = QByteArray("\x60\x44") + command.data().mid(2, 2);
        const bool before = gang.isSelected();
        hub.writeDatagram(command.makeReply(taken));
        spinUntil([&] { return gang.isSelected() != before; });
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
        spinUntil([&] { return gang.isSelected() == on; });
        paint();
    });
}

}  // namespace

int main(int argc, char** argv)
{
    bench::SetUp setUp(argc, argv);
    bench::logIn();
    setUp.simulated().call("addHubs", {{"hubs", 1}, {"endPointsEach", 169}});
    registerAllPages();
    app::launch();
    spinUntil(bench::isHomeShown);
    const auto few = scrolling();
    bench::reportAtMost("from a tap to its datagram", tapping(), 5);
    bench::reportAtMost("from a change to the button's picture", hearing(), 20);

    ui::JJNavigationController::sharedInstance().popToMain(false);
    setUp.simulated().call("addHubs", {{"hubs", 8}, {"endPointsEach", 100}});
    bool loaded = false;
    app::KRMainVC::sharedInstance().home().reload([&](bool) { loaded = true; });
    spinUntil([&] { return loaded; });
    bench::report("a picture of a scrolled home of 1,000 devices", scrolling(), "of 200 devices", few);
}
