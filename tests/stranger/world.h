#pragma once

#include "stranger/finger.h"

#include <QJsonObject>
#include <QTcpSocket>

namespace stranger {

// What happens around the stranger: devices report, lines fail for a while, the phone is put away.
class World {
public:
    explicit World(Dice& dice);

    // Called between two touches; now and then something begins or ends.
    void turn();
    // Ends all that has begun.
    void mend();
    bool isInOrder() const { return troubles_.empty(); }
    // Somebody unpacks new devices and helps to add them. Answers the codes on their labels.
    QStringList unpack();
    void helpWith(const QString& page);

    std::function<void(const QString& event)> tell;
    QString favourite;  // the device to which most happens

private:
    using Ending = std::function<void()>;

    // Unlike the home's own line it takes a refusal: the stranger may have deleted the device.
    QJsonValue call(const QString& name, QJsonObject arguments = {});
    Ending during(const QString& name, QJsonObject both, const QJsonObject& bad,
                  const QJsonObject& good = {});
    Ending beginTrouble();
    Ending changeLine();
    Ending goToBackground();
    Ending answerOddly();
    QJsonValue spoiled(const QJsonValue& value, int percent);
    void happen();
    void reportOddValue();
    QString anyDevice();

    Dice& dice_;
    QTcpSocket line_;
    std::vector<Ending> troubles_;
    bool hasBegun_ = false;
    QStringList codes_;
    QMap<QString, QJsonValue> replies_;  // the last that was heard of, for each path
};

}  // namespace stranger
