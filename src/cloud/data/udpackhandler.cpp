#include "cloud/data/udpackhandler.h"

#include "platform/log.h"

#include <QNetworkDatagram>
#include <QNetworkProxy>

namespace cloud {
namespace {

constexpr auto resendDelay = platform::Ms(500);
constexpr auto failureDelay = platform::Ms(2000);  // after the second time
constexpr auto resultDelay = platform::Ms(1000);   // after the receipt

Answer failed(KRCoapMsg::Code code)
{
    const auto text = code == KRCoapMsg::BadArgument ? QStringLiteral("无效的参数")
                      : code == KRCoapMsg::NotPacked ? QStringLiteral("组包出错")
                                                     : QStringLiteral("请求失败");
    return {false, QJsonObject{{"errorCode", int(code)}, {"error", text}}};
}

void answer(Done done, Answer answer)
{
    platform::post([done = std::move(done), answer = std::move(answer)] {
        if (done)
            done(answer);
    });
}

}  // namespace

UdpACKHandler& UdpACKHandler::sharedClient()
{
    static auto* client = new UdpACKHandler;  // outlives the main loop, which its socket needs to end
    return *client;
}

UdpACKHandler::UdpACKHandler()
{
    udpSocket_.setProxy(QNetworkProxy::NoProxy);  // hubs are at home
    QObject::connect(&udpSocket_, &QUdpSocket::readyRead, &udpSocket_, [this] { receive(); });
}

void UdpACKHandler::sendMsg(const WBUdpMsg& msg, Done done)
{
    const auto packed = KRCoapMsg::packCoapDataWithUdpMsg(msg.msgHead);
    if (packed.exeCode != KRCoapMsg::Good)
        return answer(std::move(done), failed(packed.exeCode));
    Waiting message{packed.coapData, QHostAddress(msg.ip), quint16(msg.port), std::move(done)};
    if (message.address.isNull() || msg.port <= 0 || msg.port > 65535 || !sendData(message))
        return answer(std::move(message.done), Answer::failure(QStringLiteral("发送失败")));
    if (!msg.ack)
        return answer(std::move(message.done), {true});
    const int id = packed.msgId;
    message.timer = platform::after(nullptr, resendDelay, [this, id] { checkAndResendMsg(id); });
    ackMsgs_[id] = std::move(message);
}

// A socket that is bound anew keeps its port if it can: hubs know a repeated message by it.
bool UdpACKHandler::initSocket()
{
    const auto port = udpSocket_.localPort();
    udpSocket_.close();
    return udpSocket_.bind(QHostAddress::AnyIPv4, port) || udpSocket_.bind(QHostAddress::AnyIPv4);
}

bool UdpACKHandler::sendData(const Waiting& message)
{
    const auto hasLeft = [&] {
        return udpSocket_.writeDatagram(message.data, message.address, message.port) == message.data.size();
    };
    // The system may have taken the socket while the application slept.
    if ((udpSocket_.state() == QAbstractSocket::BoundState && hasLeft()) || (initSocket() && hasLeft()))
        return true;
    LOG(QStringLiteral("send error: %1").arg(udpSocket_.errorString()));
    return false;
}

void UdpACKHandler::checkAndResendMsg(int msgId)
{
    auto& message = ackMsgs_.at(msgId);
    LOG(QStringLiteral("resend msg %1").arg(msgId));
    sendData(message);
    message.timer = platform::after(nullptr, failureDelay, [this, msgId] {
        finish(msgId, Answer::failure(QStringLiteral("设备端没有收到消息")));
    });
}

void UdpACKHandler::receive()
{
    while (udpSocket_.hasPendingDatagrams())
        didReceiveUdpSocketMsg(udpSocket_.receiveDatagram());
}

void UdpACKHandler::didReceiveUdpSocketMsg(const QNetworkDatagram& datagram)
{
    const auto reply = KRCoapMsg::unPackCoapDataWith(datagram.data());
    if (reply.exeCode == KRCoapMsg::BadReply)
        return;
    if (reply.type == KRCoapMsg::Confirmable)  // the hub would repeat it for a minute
        udpSocket_.writeDatagram(datagram.makeReply(QByteArray::fromHex("6000") + datagram.data().mid(2, 2)));
    const auto isFromItsHub = [&](const auto& waiting) {  // from whichever port
        return waiting.second.address.isEqual(datagram.senderAddress());
    };
    auto waiting = ackMsgs_.find(reply.msgId);
    // A result that comes apart from its receipt has an id of its own, so it counts for a command that this
    // hub has received. One without a receipt may be lost, and is still to be repeated.
    if (waiting == ackMsgs_.end() && reply.type < KRCoapMsg::Acknowledgement)
        waiting = std::ranges::find_if(
            ackMsgs_, [&](const auto& one) { return one.second.isReceived && isFromItsHub(one); });
    if (waiting == ackMsgs_.end() || !isFromItsHub(*waiting))
        return;
    if (reply.exeCode == KRCoapMsg::Refused)
        finish(waiting->first, failed(KRCoapMsg::Refused));
    else if (reply.businessCode >> 5 == 2)
        finish(waiting->first, {true});
    else
        takeReceipt(waiting->first);
}

// Some hubs send no result after the receipt, and the user mustn't wait long for one.
void UdpACKHandler::takeReceipt(int msgId)
{
    auto& message = ackMsgs_.at(msgId);
    if (std::exchange(message.isReceived, true))
        return;
    platform::cancel(message.timer);
    message.timer = platform::after(nullptr, resultDelay, [this, msgId] { finish(msgId, {true}); });
}

void UdpACKHandler::finish(int msgId, const Answer& result)
{
    auto message = ackMsgs_.extract(msgId);
    platform::cancel(message.mapped().timer);
    answer(std::move(message.mapped().done), result);
}

}  // namespace cloud
