#pragma once

#include "cloud/data/coapmsg.h"
#include "cloud/data/signedclient.h"
#include "platform/mainloop.h"

#include <QHostAddress>
#include <QUdpSocket>

#include <map>

// Sends commands straight to a hub on the home network.
namespace cloud {

// A command and the hub that it goes to.
struct WBUdpMsg {
    WBUdpMsgHead msgHead{};
    QString ip{};
    int port = 0;
    bool ack = true;  // done when the hub has acknowledged it, else as soon as it has left
};

class UdpACKHandler {
public:
    static UdpACKHandler& sharedClient();

    // Answers once, in a later turn: ok when the hub that the message went to acknowledged it with a good
    // code. A message without an acknowledgement is sent a second time. When the hub confirms only that it
    // has received the message, and no result follows within a second, that counts as ok.
    void sendMsg(const WBUdpMsg& msg, Done done);

private:
    struct Waiting {
        QByteArray data;
        QHostAddress address;
        quint16 port = 0;
        Done done;
        platform::TimerId timer = 0;
        bool isReceived = false;  // the result may follow
    };

    UdpACKHandler();
    bool sendData(const Waiting& message);
    bool initSocket();
    void receive();
    void didReceiveUdpSocketMsg(const QNetworkDatagram& datagram);
    void checkAndResendMsg(int msgId);
    void takeReceipt(int msgId);
    void finish(int msgId, const Answer& answer);

    QUdpSocket udpSocket_;
    std::map<int, Waiting> ackMsgs_;  // by message id
};

using WBUdpSocket = UdpACKHandler;

}  // namespace cloud
