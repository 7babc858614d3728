#include "cloud/data/coap.h"

#include "cloud/data/coapmsg.h"

#include <coap3/coap.h>
#include <gtest/gtest.h>

#include <random>

using cloud::KRCoapMsg;

namespace {

const cloud::WBUdpMsgHead head{"T", "A", "E", "1", R"({"sw":true})"};

cloud::coap_buffer view(const QByteArray& bytes)
{
    return {bytes.constData(), std::size_t(bytes.size())};
}

}  // namespace

TEST(CoapMessage, AreReadBackAsWritten)
{
    const QByteArray path(21, 'p'), query(100, 'q'), longValue(300, 'l');
    cloud::coap_packet packet;
    packet.header = {1, 1, 2, 0x45, 0x1234};
    packet.token = "ab";
    packet.option_count = 4;
    packet.options[0] = {11, view(path)};
    packet.options[1] = {12, "\1\2"};
    packet.options[2] = {15, view(query)};
    packet.options[3] = {200, view(longValue)};
    packet.payload = "payload";
    char buffer[600];
    std::size_t length = sizeof buffer;
    ASSERT_EQ(coap_serialize(buffer, length, packet), cloud::coap_ok);
    EXPECT_EQ(QByteArray(buffer, qsizetype(length)),
              QByteArray::fromHex("5245123461 62 bd08") + path + QByteArray::fromHex("120102 3d57") + query +
                  QByteArray::fromHex("deac001f") + longValue + "\xffpayload");

    cloud::coap_packet read;
    ASSERT_EQ(coap_parse(read, {buffer, length}), cloud::coap_ok);
    EXPECT_EQ(read.header.type, 1);
    EXPECT_EQ(read.header.code, 0x45);
    EXPECT_EQ(read.header.message_id, 0x1234);
    EXPECT_EQ(read.token, "ab");
    ASSERT_EQ(read.option_count, 4);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(read.options[i].number, packet.options[i].number);
        EXPECT_EQ(read.options[i].value, packet.options[i].value);
    }
    EXPECT_EQ(read.payload, "payload");

    // No buffer is too small by any number of bytes without being told so.
    for (std::size_t room = 0; room < length; ++room) {
        std::vector<char> small(room);
        std::size_t size = room;
        EXPECT_EQ(coap_serialize(small.data(), size, packet), cloud::coap_no_room) << room;
    }
    packet.token = "abc";
    EXPECT_EQ(coap_serialize(buffer, length, packet), cloud::coap_token_differs);
}

TEST(CoapMessage, AreRefusedWhenCutOrBroken)
{
    struct Case {
        const char* bytes;
        int error, options, payload;
    };
    for (const auto& [bytes, error, options, payload] :
         {Case{"400200", 1, 0, 0},
          {"80020007", 2, 0, 0},
          {"490200070102030405060708 09", 3, 0, 0},
          {"440200070102", 3, 0, 0},
          {"40020007d1", 4, 0, 0},
          {"40020007e100", 4, 0, 0},
          {"40020007dd00", 4, 0, 0},
          {"40020007f1", 11, 0, 0},
          {"400200071f", 8, 0, 0},
          {"400200071501020304", 7, 0, 0},
          {"40020007 1401020304", 0, 1, 0},
          {"40020007ff", 0, 0, 0},
          {"40020007ff01", 0, 0, 1},
          {"40020007 00000000000000000000000000000000 00 ff01", 0, 16, 0},
          {"40020007 e0fff5 10", 0, 2, 0}}) {
        cloud::coap_packet packet;
        EXPECT_EQ(coap_parse(packet, view(QByteArray::fromHex(bytes))), error) << bytes;
        if (error != 0)
            continue;
        EXPECT_EQ(packet.option_count, options) << bytes;
        EXPECT_EQ(int(packet.payload.size()), payload) << bytes;
    }
    const auto far = QByteArray::fromHex("40020007 d0f5 10");  // 258 is kept as 2, but counted on from
    cloud::coap_packet packet;
    ASSERT_EQ(coap_parse(packet, view(far)), cloud::coap_ok);
    EXPECT_EQ(packet.options[0].number, 2);
    EXPECT_EQ(packet.options[1].number, 3);
}

TEST(CoapMessage, OfRandomBytesStayInsideThem)
{
    std::mt19937 random(3);
    int good = 0;
    for (int round = 0; round < 100000; ++round) {
        std::vector<char> bytes(random() % 40);
        for (char& byte : bytes)
            byte = char(random() % 4 == 0 ? random() : random() % 32);
        if (!bytes.empty())
            bytes[0] = char(0x40 | (bytes[0] & 0x33));
        const cloud::coap_buffer all(bytes.data(), bytes.size());
        cloud::coap_packet packet;
        if (coap_parse(packet, all) != cloud::coap_ok)
            continue;
        ++good;
        for (int i = 0; i < packet.option_count; ++i)
            ASSERT_LE(packet.options[i].value.data() + packet.options[i].value.size(),
                      all.data() + all.size());
    }
    EXPECT_GT(good, 1000);
}

TEST(DataPointPublish, IsOneCoapPost)
{
    const auto first = KRCoapMsg::packCoapDataWithUdpMsg(head);
    const auto second = KRCoapMsg::packCoapDataWithUdpMsg(head, KRCoapMsg::Octets);
    EXPECT_EQ(second.msgId, first.msgId + 1);
    EXPECT_EQ(first.coapData, QByteArray::fromHex("4002") + char(first.msgId >> 8) + char(first.msgId) +
                                  QByteArray::fromHex("bd08") + "/v1/datapoint/publish" +
                                  QByteArray::fromHex("120032 3d1b") +
                                  "?app_token=T&access_id=A&ep_id=E&dp_id=1" + "\xff{\"sw\":true}");
    EXPECT_TRUE(second.coapData.contains(QByteArray::fromHex("12002a")));

    auto* pdu = coap_pdu_init(COAP_MESSAGE_CON, COAP_EMPTY_CODE, 0, 2048);
    ASSERT_TRUE(coap_pdu_parse(COAP_PROTO_UDP, reinterpret_cast<const std::uint8_t*>(first.coapData.data()),
                               std::size_t(first.coapData.size()), pdu));
    std::size_t size = 0;
    const std::uint8_t* data = nullptr;
    ASSERT_TRUE(coap_get_data(pdu, &size, &data));
    EXPECT_EQ(QByteArray(reinterpret_cast<const char*>(data), qsizetype(size)), head.cmd.toUtf8());
    EXPECT_EQ(coap_pdu_get_mid(pdu), first.msgId);
    EXPECT_EQ(coap_pdu_get_code(pdu), COAP_REQUEST_CODE_POST);
    coap_delete_pdu(pdu);
}

TEST(DataPointPublish, IsRefusedWithoutUsingUpAnId)
{
    const int before = KRCoapMsg::packCoapDataWithUdpMsg(head).msgId;
    const auto changed = [](auto member, const QString& value) {
        auto copy = head;
        copy.*member = value;
        return KRCoapMsg::packCoapDataWithUdpMsg(copy).exeCode;
    };
    using Head = cloud::WBUdpMsgHead;
    for (const auto member : {&Head::token, &Head::appID, &Head::epID, &Head::cmd})
        EXPECT_EQ(changed(member, {}), KRCoapMsg::BadArgument);
    EXPECT_EQ(changed(&Head::dpID, "256"), KRCoapMsg::BadArgument);
    EXPECT_EQ(changed(&Head::dpID, "-1"), KRCoapMsg::BadArgument);
    EXPECT_EQ(changed(&Head::cmd, QString(2048, 'x')), KRCoapMsg::NotPacked);
    EXPECT_EQ(KRCoapMsg::packCoapDataWithUdpMsg(head, 3).exeCode, KRCoapMsg::BadArgument);
    EXPECT_EQ(KRCoapMsg::packCoapDataWithUdpMsg(head).msgId, before + 1);
}

TEST(DataPointPublish, IsAnsweredByAShortReply)
{
    struct Case {
        const char* bytes;
        int id, code, result;
    };
    for (const auto& [bytes, id, code, result] : {Case{"60440007", 7, 0x44, 0},
                                                  {"60840007", 7, 0x84, -4},
                                                  {"70000007", 7, 0, -4},
                                                  {"6044", 65535, 0, -3}}) {
        const auto reply = KRCoapMsg::unPackCoapDataWith(QByteArray::fromHex(bytes));
        EXPECT_EQ(reply.msgId, id) << bytes;
        EXPECT_EQ(reply.businessCode, code) << bytes;
        EXPECT_EQ(reply.exeCode, result) << bytes;
    }
}
