#pragma once

#include "camera/p2p/p2p.h"

#include <QByteArray>
#include <QLoggingCategory>

#include <optional>
#include <vector>

// The datagrams of the camera link.
namespace p2p {

// Silent, unless QT_LOGGING_RULES says "camera.p2p.debug=true".
Q_DECLARE_LOGGING_CATEGORY(diagnostics)

constexpr std::uint16_t serverPort = 32100;
constexpr std::uint16_t lanSearchPort = 32108;
constexpr int headerSize = 4;
constexpr int largestDatagram = 1440;
constexpr int largestSetUpBody = 1280;

enum MessageType : std::uint8_t {
    MSG_HELLO = 0x00,
    MSG_HELLO_ACK = 0x01,
    MSG_DEV_LGN_ACK = 0x11,
    MSG_DEV_LGN_ACK_CRC = 0x13,
    MSG_P2P_REQ = 0x20,
    MSG_P2P_REQ_ACK = 0x21,
    MSG_LAN_BROADCAST = 0x30,
    MSG_PUNCH_TO = 0x40,
    MSG_PUNCH_PKT = 0x41,
    MSG_P2P_RDY = 0x42,
    MSG_LIST_REQ1 = 0x67,
    MSG_LIST_REQ_ACK = 0x69,
    MSG_RLY_HELLO = 0x70,
    MSG_RLY_HELLO_ACK = 0x71,
    MSG_RLY_PORT = 0x72,
    MSG_RLY_PORT_ACK = 0x73,
    MSG_RLY_REQ = 0x80,
    MSG_RLY_REQ_ACK = 0x81,
    MSG_RLY_TO = 0x82,
    MSG_RLY_PKT = 0x83,
    MSG_RLY_RDY = 0x84,
    MSG_SDEV_RUN = 0x90,
    MSG_DRW = 0xD0,
    MSG_DRW_ACK = 0xD1,
    MSG_ALIVE = 0xE0,
    MSG_ALIVE_ACK = 0xE1,
    MSG_CLOSE = 0xF0,
};

// What a server knows of a wanted camera.
enum RequestResult : std::int8_t { DeviceOnline = 0, UnknownId = -1, DeviceOffline = -2, UnknownPrefix = -3 };

// The three parts of a camera's id.
struct st_P2P_DeviceId {
    std::string Prefix;
    std::uint32_t SN = 0;
    std::string CheckCode;

    // From an id as people write it: "abcd123456efgh" is ABCD-123456-EFGH.
    static std::optional<st_P2P_DeviceId> fromText(std::string_view did);
    std::string text() const;
    bool operator==(const st_P2P_DeviceId&) const = default;
};

using st_P2P_Address = Address;  // 16 bytes in a datagram

// One datagram. Its type says which of the fields travel.
struct Message {
    MessageType type = MSG_HELLO;
    st_P2P_DeviceId id{};
    st_P2P_Address address{};
    std::int8_t result = 0;
    std::uint32_t magicWord = 0;
    std::uint16_t relayPort = 0;
    std::uint8_t role = 0;  // 0 client, 1 device
    std::vector<st_P2P_Address> relays{};
    QByteArray rest{};  // what follows the fields: all of a scrambled result, of data or of acknowledgements
};

QByteArray writeMessage(const Message& message);
// Nothing for a broken datagram, an unknown type, or a body that is too short for its type.
std::optional<Message> readMessage(QByteArrayView datagram, int largestBody = largestDatagram - headerSize);
bool comesFromServer(MessageType type);

// How many packets index x comes after index y, in their circular order; negative when it comes before.
int indexDistance(std::uint16_t x, std::uint16_t y);

}  // namespace p2p
