// No page of the application uses this: the library has its own sockets in gateway/protocol/socket.h.
#pragma once

#include "gateway/protocol/socket.h"
#include "platform/mainloop.h"

#include <QAbstractSocket>

// The protocol's socket over those of the main loop, for callers that live there: the same kinds, statuses
// and results as a socket_object.
class SocketImplementation : public platform::Owner {
public:
    // Without a name, or with 255.255.255.255, UDP broadcasts.
    SocketImplementation(const QString& name, quint16 port, int kind);
    ~SocketImplementation();

    // Any of these may close the socket, but not destroy it.
    std::function<void(int status)> onStatus;
    std::function<void(int result, const QByteArray& data)> onRead;
    std::function<void(int result)> onWritten;

    // Connects within 20 seconds, or binds the port, then receives. 1 when it can't.
    int start();
    // For good: a closed socket isn't opened again.
    void close();
    // How many bytes TCP hands over at a time; may be changed at any time.
    void setReadLength(int length);
    int send(const QByteArray& data);  // 1 when it didn't go out

    const QString& name() const { return name_; }
    quint16 port() const { return port_; }
    int kind() const { return kind_; }
    int result() const { return result_; }  // of the last connect or bind: 0 or -1

private:
    void connected();
    void failToConnect();
    void receiveStream();
    void receiveDatagrams();

    struct Later {
        void operator()(QAbstractSocket* socket) const;
    };
    std::unique_ptr<QAbstractSocket, Later> socket_;
    QString name_;
    quint16 port_;
    int kind_;
    int result_ = 0;
    int readLength_ = 1;
    bool started_ = false;
    bool connected_ = false;
    QByteArray held_;
};
