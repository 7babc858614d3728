#include "simulator/peers/phoneline.h"

#include "platform/json.h"
#include "simulator/simulator.h"

namespace simulator {

PhoneLine::PhoneLine(Simulator& home)
{
    QObject::connect(&server_, &QLocalServer::newConnection, &server_, [this] {
        while (auto* phone = server_.nextPendingConnection()) {
            QObject::connect(phone, &QLocalSocket::disconnected, phone, &QObject::deleteLater);
            phone_ = phone;
            for (const auto& [name, content] : states_.asKeyValueRange())
                send(name, content, true);
        }
    });
    listenAtFile(server_, home.folder() + "/phone");
}

void PhoneLine::set(const QString& name, const QJsonObject& content)
{
    states_[name] = content;
    send(name, content, true);
}

void PhoneLine::send(const QString& name, const QJsonObject& content, bool isState)
{
    if (!phone_)
        return;
    const QJsonObject message{{"name", name}, {"content", content}, {"state", isState}};
    phone_->write(platform::writeJson(message) + '\n');
    phone_->flush();  // before the call that caused it is answered
}

}  // namespace simulator
