// The messages between phone and hub. All kinds share one structure; a table in messages.cpp says which
// fields each kind carries, and serves the phone's side and the hub's.
#pragma once

#include "gateway/protocol/tlv.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

enum message_type : std::int16_t {
    heartbeatrequest = 1,
    heartbeatresponse = 2,
    gatewaybroadcast = 3,
    gatewayquery = 4,
    gatewayqueryresponse = 5,
    gatewaymodifyrequest = 6,
    gatewaymodifyresponse = 7,
    endpointlistrequest = 8,
    endpointlistresponse = 9,
    endpointaddrequest = 10,
    endpointaddresponse = 11,
    endpointremoverequest = 12,
    endpointremoveresponse = 13,
    endpointmodifyrequest = 14,
    endpointmodifyresponse = 15,
    gatewayconfigleave = 16,
    gatewayconfigleaveack = 17,
    endpointaddallstartrequest = 18,
    endpointaddallstartresponse = 19,
    endpointlistchangenofity = 20,
    gatewayversionrequest = 21,
    gatewayversionresponse = 22,
    gatewayupgraderequest = 23,
    gatewayupgraderesponse = 24,
    gatewaywifisetrequest = 25,
    gatewaywifisetresponse = 26,
    endpointnewnotify = 27,
    endpointqueryrequest = 28,
    endpointqueryresponse = 29,
    endpointaddallstoprequest = 30,
    endpointaddallstopresponse = 31,
    endpointaddallstopnotify = 32,
    gatewayconfigtimezonerequest = 33,
    gatewayconfigtimezoneresponse = 34,
    wificonfigsetrequest = 160,
    wificonfigsetresponse = 161,
};

// One end point of a list.
struct endpointitem {
    std::string eui, name, vendor, model, version;
    std::int32_t type = 0, signal = 0, battery = 0, status = 0, energy = 0;
};

// One firmware of a hub or of one of its end points.
struct version_entry {
    std::int32_t verType = 0, verCode = 0, energy = 0, upgradeStatus = 0;
    std::string verString, verDesc, verEpId, verCurrent;
};

struct upgrade_entry {
    std::int32_t verCode = 0, verType = 0;
    std::string eui;
};

// The three items that every message begins with.
struct baseprotocol {
    std::int16_t type = 0;
    std::uint32_t seq = 0;
    std::uint32_t message_version = 0x10000;
};

struct message : baseprotocol {
    explicit message(std::int16_t kind = 0) : baseprotocol{kind} {}

    std::int32_t status = 0;  // of a response: 0 is success
    std::string gateway_id, session_key, key;

    std::string gateway_sn, alias, ip, gateway_version, app_id;
    std::string vendor, model;  // of the hub or of the end point that the message is about
    std::int32_t config_port = 0, control_port = 0, version_flag = 0, ability = 0;

    std::string eui, name, endpoint_version;
    std::int32_t endpoint_type = 0, signal = 0, battery = 0, endpoint_status = 0, energy = 0;

    std::string mark;  // of a heartbeat
    std::string wifi_name, wifi_password;
    std::int32_t wifi_auth = 0;  // 0 to 6 in a hand-over; 6 unless another one is set
    std::int32_t time_zone = 0;  // hours from UTC plus 12

    // A list that announced more end points than came ends with empty ones.
    std::vector<endpointitem> endpoints;
    std::int32_t endpoint_count = 0;  // as announced; written from the list
    std::vector<version_entry> versions;
    std::vector<upgrade_entry> upgrades;

    // Whether a received message brought this tag (of its own items, 132 and up).
    bool carries(int tag) const { return tag >= 132 && tag < 196 && (_carried >> (tag - 132) & 1); }
    std::uint64_t _carried = 0;
};

// A name cut to the size of a message's field, which is all of it that a hub gets.
std::string name_as_kept(std::string_view name);

struct packet_header {
    std::uint32_t magic = 0;
    std::uint8_t version = 0;
    std::uint8_t reserved_byte = 0;
    std::int16_t length = 0;  // of the body
    std::uint32_t reserved_word = 0;
};

constexpr std::size_t packet_header_size = 12;
constexpr std::uint8_t packet_version_session = 10;
constexpr std::uint8_t packet_version_wifi = 30;

// 0; 4 when the header is cut off; 5 when magic, version or length are none of ours.
int ParserPacketHeader(byte_view data, packet_header& header);

// Writes header and body into `frame`, whose memory may be used again. 0; 1 when the message can't be sent:
// a required field is empty, or the body is longer than a frame can be.
int ParserPacketVersion(const message& message, bytes& frame, std::uint8_t version);
// The same for the connection with a hub.
inline int ParserPacket(const message& message, bytes& frame)
{
    return ParserPacketVersion(message, frame, packet_version_session);
}
// The body alone. Nothing when the message can't be sent.
std::optional<bytes> ParserPacketBody(const message& message);

// Reads the body behind a header. Nothing when it isn't a message of a known type.
std::optional<message> ParserMessage(byte_view body);

// Reads a datagram that holds one frame, and its header. Nothing when either is cut off or not ours.
std::optional<message> ParserDatagram(byte_view datagram, packet_header& header);

// Appends the body alone: the three items of every message, then its own. 0; 5 when a required field is
// empty; 1 when an entry of a list can't be written or the body grows too long.
int baseprotocol_encode(const message& message, bytes& body);
