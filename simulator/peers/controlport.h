#pragma once

#include "platform/mainloop.h"
#include "simulator/webserver.h"

#include <QJsonArray>
#include <QUdpSocket>

#include <deque>
#include <map>

namespace simulator {

struct Hub;
class Household;
class Simulator;
struct Whereabouts;

// The port at which a hub on the home network takes commands for its devices: as CoAP datagrams, when it has
// that ability, and as HTTP posts.
class ControlPort : public platform::Owner {
public:
    ControlPort(Simulator& home, Hub& hub);

    // "lose": so many commands are never heard; "loseAnswers": so many are carried out in silence; "refuse":
    // they are answered with this code, like 404; "delay": answers come so many milliseconds later; "hold":
    // they wait for the next call.
    void spoil(const QJsonObject& fault);
    // The commands heard since the last question.
    QJsonArray takeCommands() { return std::exchange(commands_, {}); }

private:
    struct Answered {
        QHostAddress address;
        quint16 port;
        QByteArray messageId;
        QByteArray answer;
    };

    void hearDatagrams();
    void hearPost(const WebRequest& request, const WebCaller& caller);
    // Answers a status like those of HTTP.
    int carryOut(const QString& way, const QMap<QString, QString>& fields, const QByteArray& command);
    bool counts(const QString& fault);
    void answer(std::function<void()> send);

    Hub& hub_;
    Household& household_;
    const Whereabouts& phone_;
    QUdpSocket datagrams_;
    WebServer posts_;
    QJsonObject fault_;
    std::vector<std::function<void()>> held_;
    std::deque<Answered> answered_;
    QJsonArray commands_;
};

// The control ports of all hubs on the home network.
class ControlPorts {
public:
    explicit ControlPorts(Simulator& home);
    void open(Hub& hub);

private:
    Simulator& home_;
    std::map<QString, std::unique_ptr<ControlPort>> ports_;  // by the hub's id
};

}  // namespace simulator
