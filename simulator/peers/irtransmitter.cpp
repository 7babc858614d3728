#include "simulator/peers/household.h"
#include "simulator/peers/ircodes.h"
#include "simulator/simulator.h"

#include <QJsonArray>

namespace simulator {

namespace {

constexpr int transmitterType = 10020000, codePoint = 1;
constexpr int signalsRemembered = 1000;

// The infrared transmitters. A phone gives them a signal as it is, a scene as Base64 text.
class IrTransmitter : public Peer {
public:
    explicit IrTransmitter(Simulator& home)
    {
        home.shared<Household>().watch([this](const Change& change) {
            if (change.endPoint.type == transmitterType && change.point == codePoint)
                receive(change.value);
        });
        home.control().on("irReceived", [this](const QJsonObject&) { return std::exchange(received_, {}); });
    }

private:
    void receive(const QByteArray& command)
    {
        const auto decoded = QByteArray::fromBase64Encoding(command, QByteArray::AbortOnBase64DecodingErrors);
        const auto signal = decoded ? *decoded : command;
        received_ += meaningOf(signal).value_or(QJsonObject{{"hex", QString::fromLatin1(signal.toHex())}});
        if (received_.size() > signalsRemembered)
            received_.removeFirst();
    }

    QJsonArray received_;
};

const AddPeer<IrTransmitter> transmitter;

}  // namespace

}  // namespace simulator
