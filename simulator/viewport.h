#pragma once

#include <QTcpServer>

namespace simulator {

// The way to a window that is shown by VNC. Qt listens on every address, but only inside the home network;
// this leads there from the machine's own loopback address, and from nowhere else.
class ViewPort {
public:
    static constexpr quint16 inside = 5900;

    // A socket that listens on the first free VNC port, or -1. To be called before the network is entered.
    static int listenOutside();

    explicit ViewPort(int listening);  // on the cloud's side
    quint16 port() const { return server_.serverPort(); }

private:
    QTcpServer server_;
};

}  // namespace simulator
