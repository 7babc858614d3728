/*
 * Relays VNC connections between a listening socket made in advance and the fixed port inside the
 * network. Each viewer gets its own connection to the window, and bytes are passed both ways until
 * either end closes.
 */
#include "simulator/viewport.h"

#include "simulator/network.h"

#include <QTcpSocket>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace simulator {

namespace {

void pass(QTcpSocket* from, QTcpSocket* to)
{
    from->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    QObject::connect(from, &QTcpSocket::readyRead, to, [=] { to->write(from->readAll()); });
    // The other side closing counts as an error in Qt, so an ordinary hang-up comes this way as
    // well.
    QObject::connect(from, &QTcpSocket::errorOccurred, to, &QTcpSocket::disconnectFromHost);
}

}  // namespace

int ViewPort::listenOutside()
{
    // Tries 5900 to 5999, and closes each socket that could not be bound or listen.
    for (quint16 port = inside; port < inside + 100; ++port) {
        const int listening = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
        const int yes = 1;
        setsockopt(listening, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(port);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        if (bind(listening, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
            listen(listening, 4) == 0)
            return listening;
        close(listening);
    }
    return -1;
}

ViewPort::ViewPort(int listening)
{
    if (!server_.setSocketDescriptor(listening))
        qFatal("No port of this machine is free for VNC");
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        while (auto* viewer = server_.nextPendingConnection()) {
            // The window's socket is a child of the viewer's, so deleting the viewer ends both.
            auto* window = new QTcpSocket(viewer);
            // The connection must begin on the application's side, where the window's port is;
            // what follows goes on at the cloud's.
            moveTo(Side::Application);
            window->connectToHost(QHostAddress::LocalHost, inside);
            moveTo(Side::Cloud);
            pass(viewer, window);
            pass(window, viewer);
            QObject::connect(viewer, &QTcpSocket::disconnected, viewer, &QObject::deleteLater);
        }
    });
}

}  // namespace simulator
