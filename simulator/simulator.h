#pragma once

#include "simulator/broker.h"
#include "simulator/control.h"
#include "simulator/gate.h"
#include "simulator/webserver.h"

#include <functional>
#include <map>
#include <memory>
#include <typeindex>
#include <vector>

namespace simulator {

// Something that lives in the simulated home or its cloud: a web service, a hub, a camera. Its class takes
// the Simulator in its constructor and is announced by one line in its own file below peers/:
//     const AddPeer<Hub> hub;
class Peer {
public:
    virtual ~Peer() = default;
};

// The simulated home: an HTTPS server and a broker, each behind a gate, the control line, and all peers.
class Simulator {
public:
    // The folder keeps the certificate and the last login of each user, so that a home started again knows
    // both. Calls ready when everything listens.
    Simulator(const QString& folder, std::function<void()> ready);
    const QString& folder() const { return folder_; }

    WebServer& https() { return https_; }
    Control& control() { return control_; }
    Broker& broker() { return broker_; }
    // Puts a server of this host's loopback onto the home's network. Tests make its line bad by the gate's
    // name.
    Gate& addGate(const QString& name, const QString& address, quint16 port, quint16 target);

    // What several peers know of, like the hubs: one object of each type, made when it is first asked for.
    template <typename Shared>
    Shared& shared()
    {
        auto& shared = shared_[typeid(Shared)];
        if (!shared)
            shared = std::make_shared<Shared>(*this);
        return *std::static_pointer_cast<Shared>(shared);
    }

private:
    void addControls();

    QString folder_;
    Control control_;
    WebServer https_;
    Broker broker_;
    std::map<QString, std::unique_ptr<Gate>> gates_;
    std::map<std::type_index, std::shared_ptr<void>> shared_;
    std::vector<std::unique_ptr<Peer>> peers_;
};

using PeerMaker = std::function<std::unique_ptr<Peer>(Simulator&)>;
std::vector<PeerMaker>& peerMakers();

template <typename P>
struct AddPeer {
    AddPeer()
    {
        peerMakers().push_back([](Simulator& home) { return std::make_unique<P>(home); });
    }
};

}  // namespace simulator
