#pragma once

#include "gateway/protocol/messages.h"
#include "simulator/peers/household.h"

#include <QTcpSocket>

#include <memory>
#include <optional>
#include <vector>

namespace simulator {

class LanHub;

// One phone's connection with a hub: reads its requests and answers them.
class HubSession {
public:
    HubSession(LanHub& lan, QTcpSocket* phone);
    ~HubSession();

    void send(message told) const;
    void answerHeld();
    bool isOver() const { return phone_->state() == QAbstractSocket::UnconnectedState; }

private:
    void read();
    void take(const message& request);
    std::optional<message> answerTo(const message& request);
    void hello(const message& request, message& reply);
    void answer(const message& request, message& reply);

    LanHub& lan_;
    Hub& hub_;
    std::shared_ptr<QTcpSocket> phone_;
    std::vector<message> held_;
    std::string key_;  // of the session; empty until the phone has said hello
};

}  // namespace simulator
