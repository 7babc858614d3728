#include "gateway/protocol/messages.h"

#include "gateway/protocol/constructors.h"

#include <functional>
#include <random>

#include <gtest/gtest.h>

namespace {

// Bytes as people write them down: hexadecimal digits, and texts in quotes.
bytes written(std::string_view text)
{
    bytes result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\'') {
            while (text[++i] != '\'')
                result.push_back(std::uint8_t(text[i]));
        } else if (text[i] != ' ') {
            result.push_back(std::uint8_t(std::stoi(std::string(text.substr(i++, 2)), nullptr, 16)));
        }
    }
    return result;
}

endpointitem item(const std::string& eui, const std::string& name)
{
    endpointitem result;
    result.eui = eui;
    result.name = name;
    return result;
}

message made(std::int16_t type, const std::function<void(message&)>& fill)
{
    message result = type == wificonfigsetrequest ? IWifiConfigSetRequest_New() : message(type);
    result.seq = 7;
    result.gateway_id = "GW01";
    fill(result);
    return result;
}

bytes body_of(std::string_view type, std::string_view own)
{
    return written("0081 0002" + std::string(type) + "0082 0004 00000007  0083 0004 00010000" +
                   std::string(own));
}

message parsed(std::string_view type, std::string_view own)
{
    return ParserMessage(body_of(type, own)).value_or(message());
}

}  // namespace

// Frames put together by hand. Building a message gives these bytes, and so does building what was read from
// them.
TEST(Messages, FramesOnRecord)
{
    struct {
        message sent;
        const char* frame;  // from the length on, without the three items of every message
        const char* own;
        std::uint8_t version = 10;
    } const cases[] = {
        {made(heartbeatrequest, [](message& m) { m.mark = "L"; }), "001B 00000000", "0085 0001 'L'"},
        {made(gatewaybroadcast,
              [](message& m) {
                  m.gateway_sn = "SN";
                  m.alias = "Home";
                  m.ip = "10.77.0.10";
                  m.config_port = 12714;
                  m.control_port = 5683;
                  m.version_flag = 1;
                  m.ability = 5;
              }),
         "004C 00000000",
         "0086 0004 'GW01'  0099 0002 'SN'  0087 0004 'Home'  0089 0004 0A4D000A"
         "008A 0002 31AA  009C 0002 1633  009D 0002 0001  00A1 0002 0005"},
        {made(gatewayquery, [](message& m) { m.key = "firstkey"; }), "002A 00000000",
         "0086 0004 'GW01'  008B 0008 'firstkey'"},
        {made(gatewayqueryresponse,
              [](message& m) {
                  m.alias = "Home";
                  m.session_key = "S1";
                  m.app_id = "app";
                  m.gateway_version = "1.2";
                  m.vendor = "V";
                  m.model = "M";
                  m.ability = 5;
              }),
         "0054 00000000",
         "0086 0004 'GW01'  0087 0004 'Home'  0084 0004 00000000  0098 0002 'S1'  0097 0003 'app'"
         "0088 0003 '1.2'  008C 0001 'V'  008D 0001 'M'  00A1 0004 00000005"},
        {made(gatewayqueryresponse,
              [](message& m) {
                  m.alias = "Home";
                  m.vendor = "V";
                  m.status = 3;
              }),
         "002E 00000000", "0086 0004 'GW01'  0087 0004 'Home'  0084 0004 00000003"},
        {made(gatewaymodifyrequest,
              [](message& m) {
                  m.session_key = "S1";
                  m.key = "new";
              }),
         "002B 00000000", "0086 0004 'GW01'  0098 0002 'S1'  008B 0003 'new'"},
        {made(gatewaymodifyresponse, [](message& m) { m.app_id = "app"; }), "002D 00000000",
         "0084 0004 00000000  0086 0004 'GW01'  0097 0003 'app'"},
        {made(endpointlistresponse,
              [](message& m) { m.endpoints = {{"E1", "Lamp", "", "", "2", 9, 60, 80, 1, -1}}; }),
         "0071 00000000",
         "0086 0004 'GW01'  0084 0004 00000000  008E 0004 00000001  008F 003F 0090 003B"
         "0091 0002 'E1'  0092 0004 'Lamp'  0095 0001 '2'  0093 0004 0000003C  0094 0004 00000050"
         "009A 0004 00000001  009B 0004 00000009  00AA 0004 FFFFFFFF"},
        {made(endpointlistresponse,
              [](message& m) {
                  m.status = 2;
                  m.endpoints.resize(1);
              }),
         "0026 00000000", "0086 0004 'GW01'  0084 0004 00000002"},
        {made(endpointaddresponse,
              [](message& m) {
                  m.eui = "E1";
                  m.name = "Lamp";
                  m.endpoint_version = "2";
                  m.vendor = "V";
                  m.model = "M";
                  m.signal = 60;
                  m.battery = 80;
              }),
         "0053 00000000",
         "0086 0004 'GW01'  0091 0002 'E1'  0084 0004 00000000  0092 0004 'Lamp'  0095 0001 '2'"
         "008C 0001 'V'  008D 0001 'M'  0093 0004 0000003C  0094 0004 00000050"},
        {made(endpointqueryresponse,
              [](message& m) {
                  m.eui = "E1";
                  m.name = "Lamp";
                  m.signal = 60;
                  m.battery = 80;
                  m.endpoint_status = 1;
                  m.endpoint_type = 9;
              }),
         "004C 00000000",
         "0086 0004 'GW01'  0091 0002 'E1'  0092 0004 'Lamp'  0093 0004 0000003C  0094 0004 00000050"
         "009A 0004 00000001  009B 0004 00000009"},
        {made(gatewayversionresponse,
              [](message& m) {
                  m.versions = {{2, 11, 0, 0, "1.1", "", "", "1.0"}, {3, 0, 0, 0, "", "", "", ""}};
              }),
         "0053 00000000",
         "0086 0004 'GW01'  00A6 0020 00A5 0004 00000002  00A9 0004 '1.0' 00  00A8 0004 0000000B"
         "009F 0004 '1.1' 00  00A6 000D 00A5 0004 00000003  00A9 0001 00"},
        {made(gatewayupgraderequest,
              [](message& m) {
                  m.session_key = "S1";
                  m.upgrades = {{11, 2, "E1"}};
              }),
         "003F 00000000",
         "0086 0004 'GW01'  0098 0002 'S1'  00A7 0017 00A5 0004 00000002  00A8 0004 0000000B  0091 0003 'E1' "
         "00"},
        {made(gatewayconfigtimezonerequest,
              [](message& m) {
                  m.session_key = "S1";
                  m.time_zone = 20;
              }),
         "0029 00000000", "0086 0004 'GW01'  0098 0002 'S1'  00AC 0001 14"},
        {made(wificonfigsetrequest, [](message& m) { m.wifi_name = "Net"; }), "0029 00000000",
         "0085 0003 'Net'  0086 0000  0087 0004 00000006", 30},
    };
    for (const auto& each : cases) {
        bytes expected = written("DCC4C76D" + std::string(each.version == 30 ? "1E00" : "0A00") + each.frame);
        const char type[] = {"0123456789ABCDEF"[each.sent.type >> 4], "0123456789ABCDEF"[each.sent.type & 15],
                             0};
        const bytes body = body_of("00" + std::string(type), each.own);
        expected.insert(expected.end(), body.begin(), body.end());

        bytes frame;
        ASSERT_EQ(ParserPacketVersion(each.sent, frame, each.version), 0);
        EXPECT_EQ(frame, expected) << "type " << each.sent.type;
        EXPECT_EQ(ParserPacketBody(each.sent), body);
        packet_header header;
        ASSERT_EQ(ParserPacketHeader(frame, header), 0);
        ASSERT_EQ(std::size_t(header.length), body.size());
        const auto received = ParserMessage(byte_view(frame).subspan(packet_header_size));
        ASSERT_TRUE(received);
        ASSERT_EQ(ParserPacketVersion(*received, frame, each.version), 0);
        EXPECT_EQ(frame, expected) << "read and built again, type " << each.sent.type;
    }
}

TEST(Messages, UnfitMessagesAreNotSent)
{
    const auto none = [](message&) {};
    const message cases[] = {
        made(heartbeatrequest, none),
        made(gatewaymodifyrequest, [](message& m) { m.gateway_id.clear(); }),
        made(endpointmodifyrequest, [](message& m) { m.eui = "E1"; }),
        made(endpointremoverequest, none),
        made(endpointlistresponse, [](message& m) { m.endpoints = {item("E1", "")}; }),
        made(endpointlistresponse,
             [](message& m) { m.endpoints.assign(400, item("E1", std::string(63, 'n'))); }),
        made(gatewayversionresponse,
             [](message& m) {
                 m.versions.resize(1);
                 m.versions[0].verDesc.assign(40000, 'd');
             }),
        made(99, none),
    };
    for (const message& each : cases) {
        bytes frame;
        EXPECT_EQ(ParserPacket(each, frame), 1) << "type " << each.type;
        EXPECT_TRUE(frame.empty());
        EXPECT_FALSE(ParserPacketBody(each));
    }
}

TEST(Messages, Headers)
{
    const std::pair<const char*, int> cases[] = {
        {"DCC4C76D 0A 00 0016 00000000", 0}, {"DCC4C76D 14 07 0016 00000009", 0},
        {"DCC4C76D 1E 00 7FFF 00000000", 0}, {"DCC4C76D 0B 00 0016 00000000", 5},
        {"DCC4C76E 0A 00 0016 00000000", 5}, {"DCC4C76D 0A 00 8000 00000000", 5},
        {"DCC4C76D 0A 00 0016 000000", 4},
    };
    for (const auto& [text, result] : cases) {
        packet_header header;
        EXPECT_EQ(ParserPacketHeader(written(text), header), result) << text;
    }
}

TEST(Messages, ReadsWhatOthersWriteDifferently)
{
    // Numbers of any width, unknown and empty items, the last of two.
    message read = parsed("0003",
                          "0096 0001 00  008A 0002 0102  009C 0004 00001633  0086 0000  009D 0001 07"
                          "0087 0001 'A'  0087 0001 'B'  0086 0005 'G' 00 'xyz'");
    EXPECT_EQ(read.config_port, 258);
    EXPECT_EQ(read.control_port, 5683);
    EXPECT_EQ(read.version_flag, 7);
    EXPECT_EQ(read.alias, "B");
    EXPECT_EQ(read.gateway_id, "G");
    EXPECT_EQ(read.ip, "");
    EXPECT_TRUE(read.carries(135));
    EXPECT_FALSE(read.carries(153));

    // An item that is cut off, or has a negative length, ends the message; what came before it counts.
    EXPECT_EQ(parsed("0003", "0087 0001 'A'  0086 0005 'GW'").alias, "A");
    EXPECT_EQ(parsed("0003", "0087 0001 'A'  0086 FFFF  0087 0001 'B'").alias, "A");
    EXPECT_EQ(parsed("0003", "0087 0001 'A'  0087 00").alias, "A");

    EXPECT_EQ(parsed("00A0", "0087 0004 00000009").wifi_auth, 6);
    EXPECT_EQ(parsed("0021", "").time_zone, 0);
    EXPECT_EQ(parsed("0014", "0086 0001 'G'").type, endpointlistchangenofity);
    EXPECT_FALSE(ParserMessage(body_of("0063", "")));
    EXPECT_FALSE(ParserMessage({}));
}

TEST(Messages, ListsAreAsLongAsTheyCanBe)
{
    const std::string item = "0090 000B 0091 0002 'E1'  0092 0001 'n'";
    message read = parsed("0009", "008E 0004 00000003  008F 001E" + item + item);
    ASSERT_EQ(read.endpoints.size(), 3u);
    EXPECT_EQ(read.endpoints[1].eui, "E1");
    EXPECT_EQ(read.endpoints[2].eui, "");
    EXPECT_EQ(parsed("0009", "008E 0004 00000001  008F 001E" + item + item).endpoints.size(), 1u);
    EXPECT_LT(parsed("0009", "008E 0004 7FFFFFFF  008F 001E" + item + item).endpoints.size(), 100u);
    EXPECT_EQ(parsed("0009", "008E 0004 80000000  008F 001E" + item + item).endpoints.size(), 0u);

    std::string versions;
    for (int i = 0; i < 40; ++i)
        versions += "00A6 0008 00A5 0004 00000001";
    EXPECT_EQ(parsed("0016", versions).versions.size(), 32u);
}

// A field takes 63 bytes; no character is cut in two.
TEST(Messages, LongTextsAreCutToTheirField)
{
    std::string name;
    while (name.size() < 90)
        name += "灯";
    const message sent = made(endpointaddrequest, [&](message& m) { m.name = 'a' + name; });
    bytes frame;
    ASSERT_EQ(ParserPacket(sent, frame), 0);
    const auto received = ParserMessage(byte_view(frame).subspan(packet_header_size));
    EXPECT_EQ(received->name, 'a' + name.substr(0, 60));
}

// Bodies with bytes changed, cut off or made up. Whatever is read stays within its bounds.
TEST(Messages, HostileBodies)
{
    std::mt19937 random(2014);
    std::vector<bytes> seeds;
    for (int type = 1; type <= 161; type = type == 34 ? 160 : type + 1) {
        message full = made(std::int16_t(type), [](message& m) {
            m.mark = m.session_key = m.key = m.alias = m.eui = m.name = m.wifi_name = "text";
            m.ip = "10.0.0.1";
            m.endpoints.assign(3, item("E1", "Lamp"));
            m.versions.assign(3, version_entry{1, 2, 3, 4, "", "better", "", "1"});
            m.upgrades.assign(3, upgrade_entry{1, 2, "E1"});
        });
        ASSERT_EQ(baseprotocol_encode(full, seeds.emplace_back()), 0) << type;
    }
    testing::internal::CaptureStdout();  // the log of cut items
    for (int round = 0; round < 100000; ++round) {
        bytes body = seeds[random() % seeds.size()];
        for (auto changes = random() % 6; changes > 0; --changes)
            body[random() % body.size()] = std::uint8_t(random() % 3 ? random() % 8 : random());
        if (random() % 4 == 0)
            body.resize(random() % body.size());
        // A copy of its own size, so that a byte too far is noticed.
        const auto read = ParserMessage(bytes(body));
        if (!read)
            continue;
        ASSERT_LE(read->endpoints.size(), body.size() / 4);
        ASSERT_LE(read->name.size(), 127u);
        for (const endpointitem& each : read->endpoints)
            ASSERT_LE(each.name.size(), 63u);
        bytes again;
        baseprotocol_encode(*read, again);
    }
    testing::internal::GetCapturedStdout();
}
