// Bytes a second from a camera to the phone over one channel, beside what the camera's window allows.

#include "benches/report.h"
#include "camera/p2p/p2p.h"
#include "simulator/cameras/line.h"
#include "simulator/network.h"

#include <QEventLoop>

#include <atomic>
#include <thread>

namespace {

using namespace p2p;
using namespace std::chrono_literals;
using platform::Ms;
using simulator::LinkPort;

constexpr int channel = 1;
constexpr Ms warmUp = 1500ms, measured = 3s;
const st_P2P_DeviceId id{"BENCH", 1, "LINK"};

// A camera that always has something to send.
class Source : public platform::Owner {
public:
    simulator::Line line;

    Source()
    {
        for (const auto* server : simulator::rendezvousAddresses)
            answer({simulator::hostOf(server), serverPort}, MSG_HELLO, MSG_HELLO_ACK);
        answer({0, lanSearchPort}, MSG_LAN_BROADCAST, MSG_P2P_RDY);
        platform::every(this, Transfer::cycleTime, [this] {
            if (!end_)
                return;
            if (end_->streams().unsent(channel) < 512 * 1024)
                end_->streams().write(channel, QByteArray(256 * 1024, 'x'));
            end_->cycle();
        });
    }

    int window() { return end_->streams().window(channel); }

private:
    void answer(Address address, MessageType question, MessageType reply)
    {
        const auto listener = [=, this, index = ports_.size()](const Message& message, Address from) {
            if (message.type != question)
                return end_ ? end_->take(message) : void();
            ports_[index].send({.type = reply, .id = id, .address = from}, from);
            if (reply == MSG_P2P_RDY)
                end_.emplace(ports_[index], from);
        };
        ports_.emplace_back(line, address, listener);
    }

    std::deque<LinkPort> ports_;
    std::optional<simulator::DeviceEnd> end_;
};

void runFor(Ms time)
{
    QEventLoop loop;
    platform::after(nullptr, time, [&] { loop.quit(); });
    loop.exec();
}

void measure(Ms roundTrip, int loss)
{
    std::optional<Source> source;
    simulator::onSide(simulator::Side::Cloud, [&] { source.emplace(); });
    std::atomic<int> handle = -1;
    std::atomic<qint64> received = 0;
    const std::jthread phone([&] {
        handle = P2P_ConnectByDID(id.text(), LanSearch, 0);
        char bytes[4096];
        for (int length = sizeof bytes; P2P_Read(handle, channel, bytes, &length, 10000) == Success;)
            received += length;
    });
    while (handle < 0)
        runFor(1ms);
    source->line.set({.delay = roundTrip / 2, .loss = double(loss)});
    runFor(warmUp);

    // A run fills the window and one more. The next one begins with the first cycle after its
    // acknowledgement has come. A cycle sends one packet in any case.
    const double cyclesPerRun = double(roundTrip / Transfer::cycleTime + 1);
    double allowed = 0;
    int cycles = 0;
    const auto sampling = platform::every(nullptr, Transfer::cycleTime, [&] {
        allowed += std::max((source->window() + 1) / cyclesPerRun, 1.);
        ++cycles;
    });
    const qint64 before = received;
    runFor(measured);
    const double got = double(received - before) / 1024 / (measured / 1s);
    platform::cancel(sampling);
    P2P_ForceClose(handle);
    bench::report("camera link, " + std::to_string(roundTrip.count()) + " ms there and back, " +
                      std::to_string(loss) + " % lost",
                  {got, "KB/s"}, "what its window allows",
                  {allowed / cycles * (1s / Transfer::cycleTime), "KB/s"},
                  loss == 0 ? std::optional(bench::Limit{.least = 0.9}) : std::nullopt);
}

}  // namespace

int main(int argc, char** argv)
{
    simulator::enterNetwork();
    const QCoreApplication application(argc, argv);
    prepare();
    for (const auto roundTrip : {0ms, 20ms, 100ms})
        for (const int loss : {0, 1, 5})
            measure(roundTrip, loss);
}
