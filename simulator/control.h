#pragma once

#include <QHostAddress>
#include <QJsonObject>
#include <QLocalServer>
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

#include <functional>
#include <map>

namespace simulator {

// The line by which tests and ./home steer the simulator. Each line is one call, {"call": "name",
// …arguments}, and has one line as its answer, {"answer": …} or {"fault": "text"}, in the order of the calls.
class Control {
public:
    // Sends the answer to a call, or says why there is none; once.
    class Answer {
    public:
        explicit Answer(QIODevice* caller) : caller_(caller) {}
        void operator()(const QJsonValue& answer) const { send("answer", answer); }
        void fault(const QString& text) const { send("fault", text); }

    private:
        void send(const QString& kind, const QJsonValue& value) const;
        QPointer<QIODevice> caller_;
    };

    Control();
    // On the home network, and at a file for those outside it.
    void listen(const QHostAddress& address, quint16 port, const QString& file);
    void on(const QString& name, std::function<QJsonValue(const QJsonObject&)> handler);
    // For answers that take a while.
    void onLater(const QString& name, std::function<void(const QJsonObject&, const Answer&)> handler);
    // Sees every call first, and may change its arguments. If it answers a text, the call fails with that.
    void prepare(std::function<QString(QJsonObject&)> step) { prepare_ = std::move(step); }

private:
    void readCalls(QIODevice* caller);

    QTcpServer server_;
    QLocalServer fileServer_;
    std::function<QString(QJsonObject&)> prepare_;
    std::map<QString, std::function<void(const QJsonObject&, const Answer&)>> handlers_;
};

constexpr quint16 controlPort = 8444;

// For this user alone, in place of what an earlier simulator has left there.
void listenAtFile(QLocalServer& server, const QString& file);

}  // namespace simulator
