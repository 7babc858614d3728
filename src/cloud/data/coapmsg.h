#pragma once

#include <QByteArray>
#include <QString>

// The request that has a hub publish a command for a data point, and the hub's reply.
namespace cloud {

// The content of one command.
struct WBUdpMsgHead {
    QString token;
    QString appID;
    QString epID;
    QString dpID;
    QString cmd;  // JSON
};

class KRCoapMsg {
public:
    enum Payload { Json = 1, Octets = 2 };
    enum Code { Good = 0, BadArgument = -1, NotPacked = -2, BadReply = -3, Refused = -4 };
    enum Type { Confirmable, NonConfirmable, Acknowledgement, Reset };

    // Each packed request takes the next message id; a failed one takes none.
    static KRCoapMsg packCoapDataWithUdpMsg(const WBUdpMsgHead& msg, int dpType = Json);
    static KRCoapMsg packCoapDataWithToken(const QString& token, const QString& appId, const QString& epId,
                                           qint64 dpId, int dpType, const QString& packingData);
    static KRCoapMsg unPackCoapDataWith(const QByteArray& reply);

    QByteArray coapData{};
    int msgId = 0;
    Code exeCode = Good;
    int type = Confirmable;
    int businessCode = 0;  // the reply's CoAP code; 0 for an empty acknowledgement
};

}  // namespace cloud
