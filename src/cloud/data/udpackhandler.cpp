#include "cloud/data/udpackhandler.h"

#include "platform/log.h"

#include <QNetworkDatagram>
#include <QNetworkProxy>

namespace cloud {
namespace {

constexpr auto resendDelay = platform::Ms(500);
constexpr auto failureDelay = platform::Ms(2000);  // after the second time

Answer failed(const QString& text)
{
    return {false, QJsonObject{{"error", text}}};
}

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
    socket_.setProxy(QNetworkProxy::NoProxy);  // hubs are at home
    QObject::connect(&socket_, &QUdpSocket::readyRead, &socket_, [this] { receive(); });
}

void UdpACKHandler::sendMsg(const WBUdpMsg& msg, Done done)
{
    const auto packed = KRCoapMsg::packCoapDataWithUdpMsg(msg.msgHead);
    if (packed.exeCode != KRCoapMsg::Good)
        return answer(std::move(done), failed(packed.exeCode));
    Waiting message{packed.coapData, QHostAddress(msg.ip), quint16(msg.port), std::move(done)};
    if (message.address.isNull() || msg.port <= 0 || msg.port > 65535 || !sendData(message))
        return answer(std::move(message.done), failed(QStringLiteral("发送失败")));
    if (!msg.ack)
        return answer(std::move(message.done), {true});
    const int id = packed.msgId;
    message.timer = platform::after(nullptr, resendDelay, [this, id] { checkAndResendMsg(id); });
    ackMsgs_[id] = std::move(message);
}

bool UdpACKHandler::sendData(const Waiting& message)
{
    const auto hasLeft = [&] {
        return socket_.writeDatagram(message.data, message.address, message.port) == message.data.size();
    };
    if (socket_.state() == QAbstractSocket::BoundState && hasLeft())
        return true;
    // The system may have taken the socket while the application slept. The new one keeps the port, by which
    // hubs know a repeated message.
    const auto port = socket_.localPort();
    socket_.close();
    if ((socket_.bind(QHostAddress::AnyIPv4, port) || socket_.bind(QHostAddress::AnyIPv4)) && hasLeft())
        return true;
    LOG(QStringLiteral("send error: %1").arg(socket_.errorString()));
    return false;
}

void UdpACKHandler::checkAndResendMsg(int msgId)
{
    auto& message = ackMsgs_.at(msgId);
    LOG(QStringLiteral("resend msg %1").arg(msgId));
    sendData(message);
    message.timer = platform::after(nullptr, failureDelay, [this, msgId] {
        finish(msgId, failed(QStringLiteral("设备端没有收到消息")));
    });
}

void UdpACKHandler::receive()
{
    while (socket_.hasPendingDatagrams()) {
        const auto datagram = socket_.receiveDatagram();
        const auto reply = KRCoapMsg::unPackCoapDataWith(datagram.data());
        const auto waiting = ackMsgs_.find(reply.msgId);
        if (reply.exeCode == KRCoapMsg::BadReply || waiting == ackMsgs_.end() ||
            !waiting->second.address.isEqual(datagram.senderAddress()) ||
            waiting->second.port != datagram.senderPort())
            continue;
        if (reply.exeCode == KRCoapMsg::Refused)
            finish(reply.msgId, failed(KRCoapMsg::Refused));
        else if (reply.businessCode >> 5 == 2)
            finish(reply.msgId, {true});
    }
}

void UdpACKHandler::finish(int msgId, const Answer& result)
{
    auto message = ackMsgs_.extract(msgId);
    platform::cancel(message.mapped().timer);
    answer(std::move(message.mapped().done), result);
}

}  // namespace cloud
