#include "simulator/peers/phoneline.h"

#include "platform/json.h"
#include "simulator/simulator.h"

namespace simulator {

PhoneLine::PhoneLine(Simulator& home)
{
    QObject::connect(&server_, &QLocalServer::newConnection, &server_, [this] {
        while (auto* phone = server_.nextPendingConnection()) {
            phones_.append(phone);
            QObject::connect(phone, &QLocalSocket::disconnected, &server_, [this, phone] {
                const bool wasFirst = phones_.first() == phone;
                phones_.removeOne(phone);
                phone->deleteLater();
                if (wasFirst)
                    greet();
            });
            if (phones_.size() == 1)
                greet();
        }
    });
    listenAtFile(server_, home.folder() + "/phone");
}

void PhoneLine::set(const QString& name, const QJsonObject& content)
{
    states_[name] = content;
    send(name, content, true);
}

void PhoneLine::greet()
{
    for (const auto& [name, content] : states_.asKeyValueRange())
        send(name, content, true);
}

void PhoneLine::send(const QString& name, const QJsonObject& content, bool isState)
{
    if (phones_.isEmpty())
        return;
    const QJsonObject message{{"name", name}, {"content", content}, {"state", isState}};
    phones_.first()->write(platform::writeJson(message) + '\n');
    phones_.first()->flush();  // before the call that caused it is answered
}

}  // namespace simulator
