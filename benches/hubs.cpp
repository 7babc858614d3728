#include "benches/report.h"
#include "gateway/kovraconfigsdk.h"

#include <QCoreApplication>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUdpSocket>

#include <fcntl.h>
#include <unistd.h>

namespace {

QByteArray frameOf(const message& message)
{
    bytes frame;
    ParserPacket(message, frame);
    return QByteArray(reinterpret_cast<const char*>(frame.data()), qsizetype(frame.size()));
}

struct Counter : platform::Owner {
    void heard(const Params&, int event)
    {
        last = event;
        found += event == event_hub_found;
    }
    int last = 0;
    int found = 0;
};

template <class Condition>
void runUntil(Condition condition)
{
    while (!condition())
        QCoreApplication::processEvents();
}

}  // namespace

// What hubs say, from their first byte to the event on the main loop, over the loopback network.
int main(int argc, char** argv)
{
    QCoreApplication application(argc, argv);
    const int output = dup(STDOUT_FILENO);
    dup2(open("/dev/null", O_WRONLY), STDOUT_FILENO);  // the library's log
    auto& sdk = KovraConfigSDK::sharedConfigSDK();
    Counter counter;
    sdk.registerMainControlCallback(&counter, &Counter::heard);

    QTcpServer hub;
    hub.listen(QHostAddress::LocalHost);
    std::vector<QByteArray> announcements;
    for (int i = 0; i < 50; ++i) {
        message news(gatewaybroadcast);
        news.gateway_id = "A0B1C2D3" + std::to_string(1000 + i);
        news.alias = "hub";
        news.ip = "127.0.0.1";
        news.config_port = hub.serverPort();
        announcements.push_back(frameOf(news));
    }
    QUdpSocket voice;
    sdk.searchGateway();
    const auto announcing = bench::medianTime(21, [&] {
        sdk.searchClearGateway();
        counter.found = 0;
        for (const auto& each : announcements)
            voice.writeDatagram(each, QHostAddress::LocalHost, 12713);
        runUntil([&] { return counter.found == 50; });
    });

    sdk.connectGatewayWithId("A0B1C2D31000");
    runUntil([&] { return counter.last == event_connected && hub.hasPendingConnections(); });
    auto* line = hub.nextPendingConnection();
    message list(endpointlistresponse);
    for (int i = 0; i < 200; ++i) {
        endpointitem item;
        item.eui = "00124B000000" + std::to_string(1000 + i);
        item.name = "设备";
        item.version = "1.0.0";
        list.endpoints.push_back(item);
    }
    const auto frame = frameOf(list);
    const auto listing = bench::medianTime(101, [&] {
        counter.last = 0;
        line->write(frame);
        line->flush();
        runUntil([&] { return counter.last == event_endpoint_list; });
    });
    if (sdk.getEndPointSizeWithId("A0B1C2D31000") != 200)
        return 1;

    // The same bytes between plain sockets.
    QTcpSocket phone;
    phone.connectToHost(QHostAddress::LocalHost, hub.serverPort());
    runUntil([&] { return hub.hasPendingConnections(); });
    auto* plainLine = hub.nextPendingConnection();
    const auto plain = bench::medianTime(101, [&] {
        plainLine->write(frame);
        plainLine->flush();
        runUntil([&] { return phone.bytesAvailable() == frame.size(); });
        phone.readAll();
    });
    QUdpSocket ear;
    ear.bind(QHostAddress::LocalHost, 0);
    const auto plainDatagrams = bench::medianTime(21, [&] {
        int heard = 0;
        for (const auto& each : announcements)
            voice.writeDatagram(each, QHostAddress::LocalHost, ear.localPort());
        runUntil([&] {
            for (; ear.hasPendingDatagrams(); ++heard)
                ear.readDatagram(nullptr, 0);
            return heard == 50;
        });
    });

    // A stranger announces hubs by the thousand, while every tap reads the list of those heard.
    message own(gatewaybroadcast), forged(gatewaybroadcast);
    own.gateway_id = "OWN";
    own.ip = forged.ip = "127.0.0.1";
    sdk.setOwnGateways({"OWN"});
    const auto calmReading = bench::medianTime(101, [&] { sdk.getBroadcasts(); });
    bench::Value slowestReading{0, "ms"};
    for (int sent = 1; sent <= 50000; ++sent) {
        forged.gateway_id = forged.alias = "F0F1F2" + std::to_string(100000 + sent);
        voice.writeDatagram(frameOf(forged), QHostAddress::LocalHost, 12713);
        if (sent % 100 != 0)
            continue;
        const auto reading = bench::medianTime(1, [&] { sdk.getBroadcasts(); });
        slowestReading.number = std::max(slowestReading.number, reading.number);
        own.alias = std::to_string(sent);  // once it is heard, so are all before it
        runUntil([&] {
            sdk.searchGateway();
            voice.writeDatagram(frameOf(own), QHostAddress::LocalHost, 12713);
            const auto heard = sdk.getBroadcastWithId("OWN");
            return heard && heard->gwAlias.toInt() == sent;
        });
    }
    const auto floodedReading = bench::medianTime(101, [&] { sdk.getBroadcasts(); });

    sdk.terminateGateway();
    runUntil([&] { return counter.last == event_closed; });
    std::fflush(stdout);
    dup2(output, STDOUT_FILENO);
    bench::report("a list of 200 end points, from byte to event", listing, "the same bytes to a plain socket",
                  plain);
    bench::report("50 hubs announcing at once", announcing, "the same datagrams to a plain socket",
                  plainDatagrams);
    bench::report("hubs heard, read after 50,000 forged ones", floodedReading, "read with 50 hubs",
                  calmReading);
    bench::report("the slowest reading during that flood", slowestReading, "read with 50 hubs", calmReading);
}
