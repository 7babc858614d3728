#include "simulator/control.h"

#include "platform/json.h"

namespace simulator {

void Control::listen(const QHostAddress& address, quint16 port)
{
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
    handlers_[name] = std::move(handler);
}

void Control::readCalls(QTcpSocket* caller)
{
    while (caller->canReadLine()) {
        const auto call = platform::parseJson(caller->readLine()).toObject();
        const auto handler = handlers_.find(call["call"].toString());
        if (handler == handlers_.end())
            Answer(caller).fault("There is no call \"" + call["call"].toString() + '"');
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
