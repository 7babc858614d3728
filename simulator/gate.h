#pragma once

#include "platform/mainloop.h"

#include <QHostAddress>
#include <QJsonObject>
#include <QTcpServer>

#include <memory>
#include <vector>

namespace simulator {

// What a gate does to the connections that pass it. Plain, it lets everything through.
struct Faults {
    platform::Ms delay{0};  // every piece arrives so much later, both ways
    bool hold = false;      // nothing arrives until the gate is set anew
    int cutAfter = -1;      // the connection ends after so many bytes of answers
    bool garble = false;    // the answers' bytes are changed
    int pieces = 0;         // answers arrive in pieces of so many bytes
    bool refuse = false;    // nobody listens, and what was connected is cut

    QJsonObject json() const;
    static Faults of(const QJsonObject& json);
};

// A place on the line to a TCP server at which the line can be made bad.
class Gate : public platform::Owner {
public:
    // Listens on the address and port (0: any free one) and passes everything on to a port of this host.
    Gate(const QHostAddress& address, quint16 port, quint16 target);
    ~Gate();

    quint16 port() const { return port_; }
    bool isListening() const { return server_.isListening(); }
    // What still waits for its time passes at once, unless it is to be held again.
    void set(const Faults& faults);
    int waiting() const;  // pieces whose time hasn't come, both ways
    // Ends all present connections.
    void drop();

private:
    class Connection;
    void listen();

    QTcpServer server_;
    QHostAddress address_;
    quint16 port_;
    quint16 target_;
    Faults faults_;
    std::vector<std::shared_ptr<Connection>> connections_;
};

}  // namespace simulator
