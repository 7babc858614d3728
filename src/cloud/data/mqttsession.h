#pragma once

#include "platform/mainloop.h"

#include <QByteArray>
#include <QHostAddress>
#include <QObject>
#include <QSocketNotifier>
#include <QTcpSocket>

#include <functional>
#include <memory>

struct mosquitto;

namespace cloud {

// One connection to an MQTT 3.1 broker, on the main loop. It ends once; for the next one make a new session.
class KR_NotifySession : public platform::Owner {
public:
    enum class State { Connecting, Connected, Ended };
    // What happens to it; the numbers are those that callers are told.
    enum Event { Connected = 1, Refused = 2, Closed = 3, Error = 4, ProtocolError = 5 };

    KR_NotifySession(const QString& host, int port, std::function<void(Event event)> connectBlock,
                     std::function<void(const QString& topic, const QByteArray& payload)> received,
                     std::function<void()> subscribed = {});  // the broker has taken all topics
    ~KR_NotifySession();

    State state() const { return state_; }
    void subscribe(const QString& topic);
    void unsubscribe(const QString& topic);

private:
    void tryNext(QList<QHostAddress> addresses, int port);
    void connectTo(const QHostAddress& address, int port);
    void handle(int result);  // the result of a call of the MQTT library
    void tell(Event event);
    void watch();

    std::function<void(Event event)> connectBlock_;
    std::function<void(const QString& topic, const QByteArray& payload)> received_;
    std::function<void()> subscribed_;
    int unconfirmed_ = 0;  // topics
    State state_ = State::Connecting;
    QObject lookUp_;
    std::unique_ptr<mosquitto, void (*)(mosquitto*)> client_;
    struct DeleteLater {  // the deleted object may be the one that is calling us
        void operator()(QSocketNotifier* notifier) const;
        void operator()(QTcpSocket* trial) const;
    };
    std::vector<std::unique_ptr<QTcpSocket, DeleteLater>> trials_;
    platform::TimerId nextTrial_ = 0;
    std::unique_ptr<QSocketNotifier, DeleteLater> readable_, writable_;
};

}  // namespace cloud
