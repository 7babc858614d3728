#include "camera/p2p/wire.h"
#include "camera/p2p/masks.h"
#include "platform/settings.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using namespace p2p;

const st_P2P_DeviceId id{"ABCD", 123, "EFGH"};
const QByteArray idBytes = "4142434400000000 0000007b 4546474800000000";
constexpr Address address{0xC0A80114, 32100};
const QByteArray addressBytes = "0000 647d 1401a8c0 0000000000000000";

std::optional<Message> readHex(const QByteArray& hex)
{
    return readMessage(QByteArray::fromHex(hex));
}

// Worked out by hand: the simulated cameras use the same code as the application.
const std::pair<Message, QByteArray> datagrams[] = {
    {{MSG_HELLO}, "f100 0000"},
    {{.type = MSG_HELLO_ACK, .address = address}, "f101 0010" + addressBytes},
    {{.type = MSG_DEV_LGN_ACK, .result = -1}, "f111 0001 ff"},
    {{.type = MSG_DEV_LGN_ACK_CRC, .rest = "abcde"}, "f113 0005 6162636465"},
    {{.type = MSG_P2P_REQ, .id = id, .address = address}, "f120 0024" + idBytes + addressBytes},
    {{.type = MSG_P2P_REQ_ACK, .result = -3}, "f121 0001 fd"},
    {{MSG_LAN_BROADCAST}, "f130 0000"},
    {{.type = MSG_PUNCH_TO, .address = address}, "f140 0010" + addressBytes},
    {{.type = MSG_PUNCH_PKT, .id = id}, "f141 0014" + idBytes},
    {{.type = MSG_P2P_RDY, .id = id}, "f142 0014" + idBytes},
    {{.type = MSG_LIST_REQ1, .id = id}, "f167 0014" + idBytes},
    {{.type = MSG_LIST_REQ_ACK, .relays = {address, address}},
     "f169 0024 02000000" + addressBytes.repeated(2)},
    {{MSG_RLY_HELLO}, "f170 0000"},
    {{MSG_RLY_HELLO_ACK}, "f171 0000"},
    {{MSG_RLY_PORT}, "f172 0000"},
    {{.type = MSG_RLY_PORT_ACK, .magicWord = 0x01020304, .relayPort = 32100}, "f173 0008 01020304 7d64 0000"},
    {{.type = MSG_RLY_REQ, .id = id, .address = address, .magicWord = 0x01020304},
     "f180 0028" + idBytes + addressBytes + "01020304"},
    {{.type = MSG_RLY_REQ_ACK, .result = 0}, "f181 0001 00"},
    {{.type = MSG_RLY_TO, .address = address, .magicWord = 0x01020304},
     "f182 0014" + addressBytes + "01020304"},
    {{.type = MSG_RLY_PKT, .id = id, .magicWord = 0x01020304, .role = 1},
     "f183 001c 01020304" + idBytes + "01000000"},
    {{.type = MSG_RLY_RDY, .id = id}, "f184 0014" + idBytes},
    {{MSG_ALIVE}, "f1e0 0000"},
    {{MSG_ALIVE_ACK}, "f1e1 0000"},
    {{MSG_CLOSE}, "f1f0 0000"},
};

TEST(CameraWire, WritesAndReadsEveryDatagram)
{
    for (const auto& [message, hex] : datagrams) {
        const auto bytes = QByteArray::fromHex(hex);
        EXPECT_EQ(writeMessage(message).toHex().toStdString(), bytes.toHex().toStdString());
        const auto read = readMessage(bytes);
        ASSERT_TRUE(read) << hex.data();
        EXPECT_EQ(writeMessage(*read), bytes) << hex.data();
    }
    EXPECT_EQ(address.hostText(), "192.168.1.20");
}

TEST(CameraWire, DropsWhatIsBroken)
{
    for (const auto* hex : {"", "f1", "f1e0 00", "f2e0 0000", "f1e0 0001", "f1e0 0000 00", "f155 0000",
                            "f121 0000", "f142 0004 41424344", "f169 0002 0100"})
        EXPECT_FALSE(readHex(hex)) << hex;
    const auto long_ = writeMessage({.type = MSG_SDEV_RUN, .rest = QByteArray(1281, 'x')});
    EXPECT_TRUE(readMessage(long_));
    EXPECT_FALSE(readMessage(long_, largestSetUpBody));

    // Only the relays that are really there.
    EXPECT_EQ(readHex("f169 0016 7f000000" + addressBytes + "0000")->relays, std::vector{address});
    EXPECT_TRUE(readHex("f169 0014 ff000000" + addressBytes)->relays.empty());
    // Texts end at their first zero, or with their field.
    EXPECT_EQ(readHex("f142 0014 4142434400ffffff 0000007b 4546474800010203")->id, id);
    EXPECT_EQ(readHex("f142 0014" + QByteArray("41").repeated(20))->id.Prefix, "AAAAAAAA");
}

TEST(CameraWire, NeverReadsMoreThanHasCome)
{
    std::mt19937 random;
    for (int round = 0; round < 50000; ++round) {
        std::vector<char> bytes(4 + random() % 60);  // no byte to spare, for the address sanitizer
        std::ranges::generate(bytes, std::ref(random));
        const char header[] = {char(0xF1), char(datagrams[round % std::size(datagrams)].first.type), 0,
                               char(bytes.size() - 4)};
        std::ranges::copy(header, bytes.begin());
        if (const auto message = readMessage({bytes.data(), qsizetype(bytes.size())})) {
            ASSERT_EQ(writeMessage(*message).size(), qsizetype(bytes.size()));
        }
    }
}

TEST(CameraWire, OrdersIndexesInACircle)
{
    const int cases[][3] = {{5, 5, 0},         {0, 65535, 1},      {65535, 0, -1},    {32767, 0, 32767},
                            {32768, 0, 32768}, {0, 32768, -32768}, {32769, 0, -32767}};
    for (const auto [x, y, distance] : cases)
        EXPECT_EQ(indexDistance(x, y), distance) << x << ' ' << y;
}

TEST(CameraWire, ReadsIdsAsPeopleWriteThem)
{
    const std::pair<std::string, const char*> cases[] = {
        {"abcd123456efgh", "ABCD-123456-EFGH"},
        {"-AB-CD--1-23EFGH", "ABCD-000123-EFGH"},
        {"ABCD-123456-EFGH/7", "ABCD-123456-EFGH"},
        {std::string(61, '-') + "A1B2", "A-000001-B"},
        {"ABCD-123456-EFGH-7", ""},
        {"ABCD-123456", ""},
        {"123456-EFGH", ""},
        {"ABCD 123456 EFGH", ""},
        {"ABCD-4294967419-EFGH", ""},  // 123, were it cut to 32 bits
        {"", ""},
    };
    for (const auto& [text, wanted] : cases) {
        const auto read = st_P2P_DeviceId::fromText(text);
        EXPECT_EQ(read ? read->text() : "", wanted) << text;
    }
}

TEST(CameraWire, DecodesServerStrings)
{
    using Names = std::vector<std::string>;
    EXPECT_EQ(serverNames(platform::settingText("camera.servers").toStdString()),
              Names({"10.77.0.3", "10.77.0.4", "10.77.0.5"}));
    EXPECT_EQ(serverNames("JPFLLOEABOCHMIEC"), Names({"a", "b", "c"}));                  // a,b,c,d,
    EXPECT_EQ(serverNames("JBBHPFAJFBDMNGBNBNAPFFILPBGBEKGL"), Names({"one.example"}));  // one.example,rest
    EXPECT_EQ(serverNames("J"), Names());
}

TEST(CameraWire, ScramblesLoginResults)
{
    const auto plain = QByteArray::fromHex("fe000000");
    auto scrambled = QByteArray::fromHex("e6c7ad5d7304c13f");
    EXPECT_EQ(Scrambler().scramble(plain), scrambled);
    EXPECT_EQ(Scrambler("key").scramble(QByteArray(1, '\0')).toHex(), "b0cb9dc1f2");
    EXPECT_EQ(Scrambler().unscramble(scrambled), plain);
    EXPECT_FALSE(Scrambler().unscramble(scrambled.left(3)));
    scrambled[1] = 0;
    EXPECT_FALSE(Scrambler().unscramble(scrambled));
}

}  // namespace
