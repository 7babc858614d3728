#include "cloud/data/coapmsg.h"

#include "cloud/data/coap.h"
#include "platform/json.h"

namespace cloud {
namespace {

constexpr std::uint8_t post = 0x02;
constexpr std::size_t longestRequest = 2048;
constexpr int unreadable = 65535;  // the message id of a reply that can't be read

std::uint16_t nextMessageId = 0;

coap_buffer view(const QByteArray& bytes)
{
    return {bytes.constData(), std::size_t(bytes.size())};
}

// Hubs take path and query each as one option, with the slashes, "?" and "&" in it.
coap_packet coap_build_publish_request(coap_buffer query, int dpType, coap_buffer payload,
                                       std::uint16_t messageId)
{
    coap_packet packet;
    packet.header.code = post;
    packet.header.message_id = messageId;
    packet.option_count = 3;
    packet.options[0] = {11, "/v1/datapoint/publish"};
    packet.options[1] = {12, dpType == KRCoapMsg::Json ? coap_buffer("\0\x32", 2) : coap_buffer("\0\x2a", 2)};
    packet.options[2] = {15, query};
    packet.payload = payload;
    return packet;
}

// Takes the next message id only when the request fits into a datagram.
KRCoapMsg coap_pack_datapoint_publish(const QByteArray& query, int dpType, const QByteArray& payload)
{
    const auto packet = coap_build_publish_request(view(query), dpType, view(payload), nextMessageId);
    std::array<char, longestRequest> buffer;
    std::size_t length = buffer.size();
    if (coap_serialize(buffer.data(), length, packet) != coap_ok)
        return {.exeCode = KRCoapMsg::NotPacked};
    return {.coapData = QByteArray(buffer.data(), qsizetype(length)), .msgId = nextMessageId++};
}

}  // namespace

KRCoapMsg KRCoapMsg::packCoapDataWithUdpMsg(const WBUdpMsgHead& msg, int dpType)
{
    return packCoapDataWithToken(msg.token, msg.appID, msg.epID, platform::integerOf(msg.dpID), dpType,
                                 msg.cmd);
}

KRCoapMsg KRCoapMsg::packCoapDataWithToken(const QString& token, const QString& appId, const QString& epId,
                                           qint64 dpId, int dpType, const QString& packingData)
{
    if (token.isEmpty() || appId.isEmpty() || epId.isEmpty() || packingData.isEmpty() || dpId < 0 ||
        dpId > 255 || (dpType != Json && dpType != Octets))
        return {.exeCode = BadArgument};
    const QByteArray query = "?app_token=" + token.toUtf8() + "&access_id=" + appId.toUtf8() +
                             "&ep_id=" + epId.toUtf8() + "&dp_id=" + QByteArray::number(dpId);
    return coap_pack_datapoint_publish(query, dpType, packingData.toUtf8());
}

KRCoapMsg KRCoapMsg::unPackCoapDataWith(const QByteArray& reply)
{
    KRCoapMsg result;
    coap_packet packet;
    if (coap_parse(packet, view(reply)) != coap_ok) {
        result.msgId = unreadable;
        result.exeCode = BadReply;
        return result;
    }
    result.msgId = packet.header.message_id;
    result.type = packet.header.type;
    result.businessCode = packet.header.code;
    const int codeClass = packet.header.code >> 5;
    if (codeClass > 2 || result.type == Reset)
        result.exeCode = Refused;
    return result;
}

}  // namespace cloud
