/*
 * Sets up the simulated home in a fixed order. The web server takes a free loopback port and gets
 * its gate, then the control calls and the peers are added, and the broker is started last. Its
 * callback opens the broker's gate and the control line and reports that all is ready.
 */
#include "simulator/simulator.h"

#include "simulator/certificate.h"
#include "simulator/network.h"

namespace simulator {

namespace {

constexpr quint16 httpsPort = 8443;
constexpr quint16 brokerPort = 11883;
constexpr quint16 brokerBehindGate = 11884;

}  // namespace

std::vector<PeerMaker>& peerMakers()
{
    // A local static exists from its first use on. The AddPeer objects of other files fill the
    // list before main, in an order that C++ doesn't fix between files.
    static std::vector<PeerMaker> makers;
    return makers;
}

Simulator::Simulator(const QString& folder, std::function<void()> ready)
    : folder_(folder), https_(identityIn(folder)), broker_(folder, brokerBehindGate)
{
    const auto port = https_.listen(QHostAddress::LocalHost);
    if (port == 0)
        qFatal("The web server can't listen");
    addGate("https", cloudAddress, httpsPort, port);
    addControls();
    for (const auto& make : peerMakers())
        peers_.push_back(make(*this));
    broker_.start([this, ready = std::move(ready)] {
        addGate("mqtt", cloudAddress, brokerPort, brokerBehindGate);
        // The control line listens only after the "mqtt" gate exists, because the calls about the
        // broker use that gate without looking whether it is there.
        control_.listen(QHostAddress(cloudAddress), controlPort, folder_ + "/control");
        ready();
    });
}

Gate& Simulator::addGate(const QString& name, const QString& address, quint16 port, quint16 target)
{
    auto gate = std::make_unique<Gate>(QHostAddress(address), port, target);
    if (!gate->isListening())
        qFatal("Nobody can listen at %s:%d: is this the cloud's side of a home network?", qPrintable(address),
               port);
    return *(gates_[name] = std::move(gate));
}

void Simulator::addControls()
{
    const auto onGate = [this](const QString& name, std::function<void(Gate&, const QJsonObject&)> change) {
        control_.onLater(name, [this, change](const QJsonObject& call, const Control::Answer& answer) {
            const auto gate = gates_.find(call["gate"].toString());
            if (gate == gates_.end())
                return answer.fault("There is no gate \"" + call["gate"].toString() + '"');
            change(*gate->second, call);
            answer(true);
        });
    };
    onGate("gate", [](Gate& gate, const QJsonObject& call) { gate.set(Faults::of(call)); });
    onGate("dropConnections", [](Gate& gate, const QJsonObject&) { gate.drop(); });
    control_.on("killBroker", [this](const QJsonObject&) {
        broker_.kill();
        gates_["mqtt"]->set({.refuse = true});
        return true;
    });
    control_.onLater("startBroker", [this](const QJsonObject&, const Control::Answer& answer) {
        broker_.start([=, this] {
            // Empty faults lift the refusal that killBroker has set, and also those set on this
            // gate by other calls.
            gates_["mqtt"]->set({});
            answer(true);
        });
    });
}

}  // namespace simulator
