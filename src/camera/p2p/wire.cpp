#include "camera/p2p/wire.h"

#include <QtEndian>

#include <charconv>

namespace p2p {

Q_LOGGING_CATEGORY(diagnostics, "camera.p2p", QtWarningMsg)

namespace {

constexpr char magic = char(0xF1);
constexpr int addressSize = 16;

enum class Field { None, Id, Address, Result, MagicWord, RelayPort, Role, Relays };

struct Layout {
    MessageType type;
    std::array<Field, 3> fields{};
    bool fromServer = false;
};

const Layout* layoutOf(int type)
{
    using enum Field;
    static constexpr Layout layouts[] = {
        {MSG_DRW},
        {MSG_DRW_ACK},
        {MSG_ALIVE},
        {MSG_ALIVE_ACK},
        {MSG_CLOSE},
        {MSG_HELLO},
        {MSG_HELLO_ACK, {Address}, true},
        {MSG_DEV_LGN_ACK, {Result}, true},
        {MSG_DEV_LGN_ACK_CRC, {}, true},
        {MSG_P2P_REQ, {Id, Address}},
        {MSG_P2P_REQ_ACK, {Result}, true},
        {MSG_LAN_BROADCAST},
        {MSG_PUNCH_TO, {Address}, true},
        {MSG_PUNCH_PKT, {Id}},
        {MSG_P2P_RDY, {Id}},
        {MSG_LIST_REQ1, {Id}},
        {MSG_LIST_REQ_ACK, {Relays}, true},
        {MSG_RLY_HELLO},
        {MSG_RLY_HELLO_ACK},
        {MSG_RLY_PORT},
        {MSG_RLY_PORT_ACK, {MagicWord, RelayPort}},
        {MSG_RLY_REQ, {Id, Address, MagicWord}},
        {MSG_RLY_REQ_ACK, {Result}, true},
        {MSG_RLY_TO, {Address, MagicWord}},
        {MSG_RLY_PKT, {MagicWord, Id, Role}},
        {MSG_RLY_RDY, {Id}},
        {MSG_SDEV_RUN, {}, true},
    };
    const auto* found = std::ranges::find(layouts, type, &Layout::type);
    return found == std::end(layouts) ? nullptr : found;
}

// Writer and Reader have the same operations, so that one description of the fields serves both.
struct Writer {
    QByteArray bytes;

    template <class Number>
    void number(Number value, bool bigEndian = true)
    {
        value = bigEndian ? qToBigEndian(value) : qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    void reserved(int count) { bytes.append(count, '\0'); }
    void text(const std::string& text)
    {
        bytes += QByteArray::fromStdString(text).leftJustified(8, '\0', true);
    }
    void count(const std::vector<Address>& list)
    {
        number(std::int8_t(list.size()));
        reserved(3);
    }
};

struct Reader {
    QByteArrayView left;
    bool cut = false;

    QByteArrayView take(qsizetype count)
    {
        cut = cut || left.size() < count;
        return cut ? QByteArrayView() : std::exchange(left, left.sliced(count)).first(count);
    }
    template <class Number>
    void number(Number& value, bool bigEndian = true)
    {
        if (const auto bytes = take(sizeof value); !cut)
            value =
                bigEndian ? qFromBigEndian<Number>(bytes.data()) : qFromLittleEndian<Number>(bytes.data());
    }
    void reserved(int count) { take(count); }
    void text(std::string& text)
    {
        const auto bytes = take(8);
        text.assign(bytes.begin(), std::ranges::find(bytes, '\0'));
    }
    void count(std::vector<Address>& list)
    {
        std::int8_t listNumber = 0;
        number(listNumber);
        reserved(3);
        list.resize(std::clamp<qsizetype>(listNumber, 0, left.size() / addressSize));
    }
};

void carryAddress(auto& line, auto& address)
{
    line.reserved(2);
    line.number(address.port, false);
    line.number(address.host, false);
    line.reserved(8);
}

void carry(auto& line, auto& message, Field field)
{
    switch (field) {
        case Field::None:
            return;
        case Field::Id:
            line.text(message.id.Prefix);
            line.number(message.id.SN);
            return line.text(message.id.CheckCode);
        case Field::Address:
            return carryAddress(line, message.address);
        case Field::Result:
            return line.number(message.result);
        case Field::MagicWord:
            return line.number(message.magicWord);
        case Field::RelayPort:
            line.number(message.relayPort);
            return line.reserved(2);
        case Field::Role:
            line.number(message.role);
            return line.reserved(3);
        case Field::Relays:
            line.count(message.relays);
            for (auto& relay : message.relays)
                carryAddress(line, relay);
    }
}

std::nullopt_t dropped(const char* why)
{
    qCDebug(diagnostics, "%s", why);
    return std::nullopt;
}

}  // namespace

std::string Address::hostText() const
{
    return QString::asprintf("%u.%u.%u.%u", host >> 24, host >> 16 & 255, host >> 8 & 255, host & 255)
        .toStdString();
}

std::optional<st_P2P_DeviceId> st_P2P_DeviceId::fromText(std::string_view did)
{
    std::vector<std::string> runs(1);  // of letters and of digits by turns, letters first
    for (const char character : did.substr(0, 64)) {
        if (character == '-')
            continue;
        const char capital = character >= 'a' && character <= 'z' ? char(character - 'a' + 'A') : character;
        const bool isLetter = capital >= 'A' && capital <= 'Z';
        if (!isLetter && (capital < '0' || capital > '9'))
            break;
        if (isLetter != (runs.size() % 2 == 1))
            runs.emplace_back();
        runs.back() += capital;
    }
    std::int32_t serial = 0;
    if (runs.size() != 3 || runs[0].empty() ||
        std::from_chars(runs[1].data(), runs[1].data() + runs[1].size(), serial).ec != std::errc())
        return std::nullopt;
    return st_P2P_DeviceId{runs[0], std::uint32_t(serial), runs[2]};
}

std::string st_P2P_DeviceId::text() const
{
    return QString::asprintf("%s-%06u-%s", Prefix.c_str(), SN, CheckCode.c_str()).toStdString();
}

QByteArray writeMessage(const Message& message)
{
    Writer writer{QByteArray(headerSize, magic)};
    for (const auto field : layoutOf(message.type)->fields)
        carry(writer, message, field);
    auto& datagram = writer.bytes;
    datagram += message.rest;
    datagram[1] = char(message.type);
    qToBigEndian(std::uint16_t(datagram.size() - headerSize), datagram.data() + 2);
    return datagram;
}

std::optional<Message> readMessage(QByteArrayView datagram, int largestBody)
{
    if (datagram.size() < headerSize || datagram[0] != magic)
        return dropped("header Magic or Version error");
    Reader reader{datagram.sliced(headerSize)};
    if (reader.left.size() != qFromBigEndian<std::uint16_t>(datagram.data() + 2))
        return dropped("Size error, byteRecv !=  sizeof(st_P2P_SessionHeader) + DataSize");
    if (reader.left.size() > largestBody)
        return dropped("data buf is too small");
    const auto* layout = layoutOf(std::uint8_t(datagram[1]));
    if (!layout)
        return std::nullopt;
    Message message{layout->type};
    for (const auto field : layout->fields)
        carry(reader, message, field);
    if (reader.cut)
        return dropped("The body is too short for its type");
    message.rest = reader.left.toByteArray();
    return message;
}

bool comesFromServer(MessageType type)
{
    return layoutOf(type)->fromServer;
}

int indexDistance(std::uint16_t x, std::uint16_t y)
{
    const int ahead = std::uint16_t(x - y);
    return ahead < 32768 || (ahead == 32768 && x > y) ? ahead : ahead - 65536;
}

}  // namespace p2p
