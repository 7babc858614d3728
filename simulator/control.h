#pragma once

#include <QHostAddress>
#include <QJsonObject>
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

#include <functional>
#include <map>

namespace simulator {

// The line by which tests steer the simulator. Each line is one call, {"call": "name", …arguments}, and has
// one line as its answer, {"answer": …} or {"fault": "text"}, in the order of the calls.
class Control {
public:
    // Sends the answer to a call, or says why there is none; once.
    class Answer {
    public:
        explicit Answer(QTcpSocket* caller) : caller_(caller) {}
        void operator()(const QJsonValue& answer) const { send("answer", answer); }
        void fault(const QString& text) const { send("fault", text); }

    private:
        void send(const QString& kind, const QJsonValue& value) const;
        QPointer<QTcpSocket> caller_;
    };

    void listen(const QHostAddress& address, quint16 port);
    void on(const QString& name, std::function<QJsonValue(const QJsonObject&)> handler);
    // For answers that take a while.
    void onLater(const QString& name, std::function<void(const QJsonObject&, const Answer&)> handler);

private:
    void readCalls(QTcpSocket* caller);

    QTcpServer server_;
    std::map<QString, std::function<void(const QJsonObject&, const Answer&)>> handlers_;
};

constexpr quint16 controlPort = 8444;

}  // namespace simulator
