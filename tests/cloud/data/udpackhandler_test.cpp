#include "cloud/data/udpackhandler.h"

#include "platform/mainloop.h"
#include "support/loop.h"

#include <QNetworkDatagram>

#include <coap3/coap.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

using namespace cloud;
using namespace std::chrono_literals;

namespace {

// A hub that answers with the bytes that it is given, and the commands sent to it.
class UdpCommand : public testing::Test {
protected:
    UdpCommand() { hub.bind(QHostAddress::LocalHost); }

    void send(const QString& ip, int port, bool ack = true, const QString& cmd = R"({"sw":true})")
    {
        UdpACKHandler::sharedClient().sendMsg(
            {{"T", "A", "E", "1", cmd}, ip, port, ack},
            [this](auto& answer) { answers += answer.ok ? "ok" : answer.json["error"].toString(); });
    }
    void send() { send("127.0.0.1", hub.localPort()); }

    QByteArray heard()
    {
        EXPECT_TRUE(until([this] { return hub.hasPendingDatagrams(); }));
        last = hub.receiveDatagram();
        return last.data();
    }
    // Type and code in hexadecimal digits; the rest repeats the command's id.
    void reply(const char* head, QUdpSocket& from, int idOffset = 0)
    {
        auto bytes = QByteArray::fromHex(head) + last.data().mid(2, 2);
        bytes[3] = char(bytes[3] + idOffset);
        from.writeDatagram(bytes, last.senderAddress(), quint16(last.senderPort()));
    }
    bool answered(const QStringList& expected)
    {
        until([&] { return answers.size() >= expected.size(); });
        EXPECT_EQ(answers, expected);
        return std::exchange(answers, {}) == expected;
    }

    platform::HandClock clock;
    QUdpSocket hub;
    QNetworkDatagram last;
    QStringList answers;
};

}  // namespace

TEST_F(UdpCommand, SucceedsWhenItsHubAcknowledgesIt)
{
    QUdpSocket otherPort;
    ASSERT_TRUE(otherPort.bind(QHostAddress::LocalHost));
    send();
    heard();
    reply("6044", otherPort);
    reply("6044", otherPort);  // a second acknowledgement changes nothing
    EXPECT_TRUE(answered({"ok"}));
    clock.move(5s);
    EXPECT_FALSE(hub.hasPendingDatagrams());
    EXPECT_TRUE(answered({}));
}

TEST_F(UdpCommand, FailsWhenItsHubRefusesIt)
{
    for (const char* refusal : {"6084", "60a0", "7000"}) {
        send();
        heard();
        reply(refusal, hub);
        EXPECT_TRUE(answered({"请求失败"})) << refusal;
    }
}

TEST_F(UdpCommand, MayBeReceivedFirstAndDoneLater)
{
    const std::pair<QByteArray, QString> results[] = {{"4044", "ok"},
                                                      {"5044", "ok"},
                                                      {"4084", "请求失败"},
                                                      {"50a0", "请求失败"},
                                                      {"", "ok"}};  // the last one never comes
    for (const auto& [result, outcome] : results) {
        send();
        heard();
        reply("6000", hub);
        send();
        const auto second = heard();
        reply("6044", hub);
        EXPECT_TRUE(answered({"ok"}));  // of the second command: the receipt before it has been read
        clock.move(999ms);
        EXPECT_FALSE(hub.hasPendingDatagrams());
        if (!result.isEmpty())
            reply(result, hub, 100);  // with an id of its own
        else
            clock.move(1ms);
        EXPECT_TRUE(answered({outcome})) << result.constData();
        if (result.startsWith('4'))  // it would be repeated until it is acknowledged
            EXPECT_EQ(heard(), QByteArray::fromHex("6000") + second[2] + char(second[3] + 100));
    }
}

TEST_F(UdpCommand, IsSentTwiceAndThenGivenUp)
{
    QUdpSocket stranger;
    ASSERT_TRUE(stranger.bind(QHostAddress("127.0.0.2")));
    send();
    const auto first = heard();
    reply("6044", stranger);
    reply("6044", hub, 100);
    reply("5044", hub, 100);  // the result of another command
    hub.writeDatagram("x", last.senderAddress(), quint16(last.senderPort()));
    send();
    heard();
    reply("6044", hub);
    EXPECT_TRUE(answered({"ok"}));  // of the second command: what came before it has been read

    clock.move(499ms);
    EXPECT_FALSE(hub.hasPendingDatagrams());
    clock.move(1ms);
    EXPECT_EQ(heard(), first);
    clock.move(1999ms);
    EXPECT_TRUE(answered({}));
    clock.move(1ms);
    EXPECT_TRUE(answered({"设备端没有收到消息"}));
    reply("6044", hub);
    clock.move(5s);
    EXPECT_FALSE(hub.hasPendingDatagrams());
    EXPECT_TRUE(answered({}));
}

TEST_F(UdpCommand, SucceedsAfterTheSecondTime)
{
    send();
    send();
    const auto first = heard();
    const auto second = heard();
    reply("6044", hub);
    EXPECT_TRUE(answered({"ok"}));
    clock.move(500ms);
    EXPECT_EQ(heard(), first);
    reply("6044", hub);
    EXPECT_TRUE(answered({"ok"}));
    EXPECT_NE(first, second);
}

// As the system does it while the application sleeps.
TEST_F(UdpCommand, IsSentAlsoAfterTheSocketWasTaken)
{
    send();
    heard();
    reply("6044", hub);
    EXPECT_TRUE(answered({"ok"}));
    const int port = last.senderPort();
    for (int file = 0; file < 1024; ++file) {
        sockaddr_in address{};
        socklen_t size = sizeof address;
        if (::getsockname(file, reinterpret_cast<sockaddr*>(&address), &size) == 0 &&
            address.sin_family == AF_INET && ntohs(address.sin_port) == port)
            ::shutdown(file, SHUT_RDWR);
    }
    send();
    heard();
    EXPECT_EQ(last.senderPort(), port) << "a repeated command would be carried out again";
    reply("6044", hub);
    EXPECT_TRUE(answered({"ok"}));
}

TEST_F(UdpCommand, FailsAtOnceWithoutItsHubsAddress)
{
    send({}, 5683);
    send("hub", 5683);
    send("127.0.0.1", 0);
    send("127.0.0.1", 65536);
    send("127.0.0.1", hub.localPort(), true, {});
    EXPECT_TRUE(answers.isEmpty());
    EXPECT_TRUE(answered({"发送失败", "发送失败", "发送失败", "发送失败", "无效的参数"}));
    EXPECT_FALSE(hub.hasPendingDatagrams());
    send("127.0.0.1", hub.localPort(), false);
    EXPECT_TRUE(answered({"ok"}));
}

// An independent server takes the command for what it is.
TEST_F(UdpCommand, IsUnderstoodByAnotherServer)
{
    const int port = hub.localPort();
    hub.close();
    coap_startup();
    coap_address_t address;
    coap_address_init(&address);
    address.size = sizeof address.addr.sin;
    address.addr.sin = {.sin_family = AF_INET,
                        .sin_port = htons(quint16(port)),
                        .sin_addr = {htonl(INADDR_LOOPBACK)},
                        .sin_zero = {}};
    auto* server = coap_new_context(&address);
    ASSERT_TRUE(server);
    static QByteArray received;
    const auto post = [](coap_resource_t*, coap_session_t*, const coap_pdu_t* request,
                         const coap_string_t* query, coap_pdu_t* response) {
        std::size_t size = 0;
        const std::uint8_t* data = nullptr;
        coap_get_data(request, &size, &data);
        received = QByteArray(reinterpret_cast<const char*>(query->s), qsizetype(query->length)) + ' ' +
                   QByteArray(reinterpret_cast<const char*>(data), qsizetype(size));
        coap_pdu_set_code(response, COAP_RESPONSE_CODE_CHANGED);
    };
    auto* any = coap_resource_unknown_init(post);
    coap_register_request_handler(any, COAP_REQUEST_POST, post);
    coap_add_resource(server, any);

    send("127.0.0.1", port);
    EXPECT_TRUE(until([&] {
        coap_io_process(server, COAP_IO_NO_WAIT);
        return !answers.isEmpty();
    }));
    EXPECT_TRUE(answered({"ok"}));
    EXPECT_EQ(received, R"(?app_token=T&access_id=A&ep_id=E&dp_id=1 {"sw":true})");
    coap_free_context(server);
}
