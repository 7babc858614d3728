#include "simulator/control.h"

#include "platform/json.h"

#include <QLocalSocket>

namespace simulator {

void listenAtFile(QLocalServer& server, const QString& file)
{
    QLocalServer::removeServer(file);
    server.setSocketOptions(QLocalServer::UserAccessOption);
    if (!server.listen(file))
        qWarning("Nobody can listen at %s: %s", qPrintable(file), qPrintable(server.errorString()));
}

Control::Control()
{
    on("calls", [this](const QJsonObject&) {
        QJsonArray names;
        for (const auto& [name, handler] : handlers_)
            names.append(name);
        return names;
    });
}

void Control::listen(const QHostAddress& address, quint16 port, const QString& file)
{
    QObject::connect(&fileServer_, &QLocalServer::newConnection, &fileServer_, [this] {
        while (auto* caller = fileServer_.nextPendingConnection()) {
            QObject::connect(caller, &QLocalSocket::readyRead, caller, [=, this] { readCalls(caller); });
            QObject::connect(caller, &QLocalSocket::disconnected, caller, &QObject::deleteLater);
        }
    });
    listenAtFile(fileServer_, file);
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        while (auto* caller = server_.nextPendingConnection()) {
            caller->setSocketOption(QAbstractSocket::LowDelayOption, 1);
            QObject::connect(caller, &QTcpSocket::readyRead, caller, [=, this] { readCalls(caller); });
            QObject::connect(caller, &QTcpSocket::disconnected, caller, &QObject::deleteLater);
        }
    });
    if (!server_.listen(address, port))
        qFatal("The control line can't listen: %s", qPrintable(server_.errorString()));
}

void Control::on(const QString& name, std::function<QJsonValue(const QJsonObject&)> handler)
{
    onLater(name, [handler = std::move(handler)](const QJsonObject& call, const Answer& answer) {
        answer(handler(call));
    });
}

void Control::onLater(const QString& name, std::function<void(const QJsonObject&, const Answer&)> handler)
{
    if (!handlers_.emplace(name, std::move(handler)).second)
        qFatal("Two peers have the call \"%s\"", qPrintable(name));
}

void Control::readCalls(QIODevice* caller)
{
    while (caller->canReadLine()) {
        auto call = platform::parseJson(caller->readLine()).toObject();
        const auto handler = handlers_.find(call["call"].toString());
        if (handler == handlers_.end())
            Answer(caller).fault("There is no call \"" + call["call"].toString() + '"');
        else if (const auto fault = prepare_ ? prepare_(call) : QString(); !fault.isEmpty())
            Answer(caller).fault(fault);
        else
            handler->second(call, Answer(caller));
    }
}

void Control::Answer::send(const QString& kind, const QJsonValue& value) const
{
    if (caller_)
        caller_->write(platform::writeJson(QJsonObject{{kind, value}}) + '\n');
}

}  // namespace simulator
