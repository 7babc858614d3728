#pragma once

#include <QJsonObject>
#include <QLocalServer>
#include <QLocalSocket>
#include <QMap>

namespace simulator {

class Simulator;

// What the world tells the phone itself, past the network: pushes, the Wi-Fi it has joined, what its camera
// sees. The other end is platform/deskline.h. Only the first phone on the line is told, until it leaves.
class PhoneLine {
public:
    explicit PhoneLine(Simulator& home);

    // Something happens; a phone that isn't there misses it.
    void tell(const QString& name, const QJsonObject& content) { send(name, content, false); }
    // Something is so from now on, also for a phone that comes later.
    void set(const QString& name, const QJsonObject& content);
    QJsonObject state(const QString& name) const { return states_.value(name); }

private:
    void greet();
    void send(const QString& name, const QJsonObject& content, bool isState);

    QLocalServer server_;
    QList<QLocalSocket*> phones_;
    QMap<QString, QJsonObject> states_;
};

}  // namespace simulator
