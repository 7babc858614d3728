#pragma once

#include "platform/mainloop.h"

#include <QProcess>

#include <memory>

struct mosquitto;

namespace simulator {

// A real MQTT broker as a child that doesn't outlive this process.
class Broker : public platform::Owner {
public:
    Broker(const QString& folder, quint16 port);
    ~Broker();

    void start(std::function<void()> listening);
    void kill();
    // Says something to all who have subscribed the topic. While the broker is down, nobody hears it.
    void publish(const QString& topic, const QByteArray& message);
    bool isRunning() const { return process_.state() != QProcess::NotRunning; }

private:
    void awaitPort(std::function<void()> listening);

    QString configuration_;
    QString log_;
    quint16 port_;
    QProcess process_;
    std::unique_ptr<mosquitto, void (*)(mosquitto*)> speaker_;
};

}  // namespace simulator
