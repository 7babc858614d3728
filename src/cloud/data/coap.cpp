#include "cloud/data/coap.h"

#include <cstring>

namespace cloud {
namespace {

constexpr char payload_marker = char(0xff);

// Options give their delta and their length as four bits, or as what goes beyond 13 or 269 in further bytes.
constexpr std::size_t one_more = 13;
constexpr std::size_t two_more = 269;

std::size_t nibble_of(std::size_t value)
{
    return value < one_more ? value : value < two_more ? 13 : 14;
}

std::size_t extension_size(std::size_t nibble)
{
    return nibble < 13 ? 0 : nibble - 12;
}

char* write_extension(char* to, std::size_t value)
{
    if (value >= two_more) {
        *to++ = char((value - two_more) >> 8);
        *to++ = char(value - two_more);
    } else if (value >= one_more) {
        *to++ = char(value - one_more);
    }
    return to;
}

std::size_t read_extension(const char* from, std::size_t nibble)
{
    const auto byte = [from](int i) { return std::size_t(std::uint8_t(from[i])); };
    return nibble < 13 ? nibble : nibble == 13 ? byte(0) + one_more : (byte(0) << 8 | byte(1)) + two_more;
}

// Takes one option off the bytes.
coap_error parse_option(coap_buffer& bytes, std::uint16_t& number, coap_option& option)
{
    const std::size_t first = std::uint8_t(bytes.front());
    const std::size_t delta = first >> 4;
    const std::size_t length = first & 15;
    if (delta == 15)
        return coap_bad_delta;
    if (bytes.size() < 1 + extension_size(delta))
        return coap_option_cut;
    if (length == 15)
        return coap_bad_length;
    const std::size_t head = 1 + extension_size(delta) + extension_size(length);
    if (bytes.size() < head)
        return coap_option_cut;
    number = std::uint16_t(number + read_extension(bytes.data() + 1, delta));
    const std::size_t size = read_extension(bytes.data() + 1 + extension_size(delta), length);
    if (size > bytes.size() - head)
        return coap_value_cut;
    option = {std::uint8_t(number), bytes.substr(head, size)};
    bytes.remove_prefix(head + size);
    return coap_ok;
}

}  // namespace

coap_error coap_parse(coap_packet& packet, coap_buffer bytes)
{
    if (bytes.size() < 4)
        return coap_no_header;
    const auto byte = [bytes](std::size_t i) { return std::uint8_t(bytes[i]); };
    auto& header = packet.header;
    header = {std::uint8_t(byte(0) >> 6), std::uint8_t(byte(0) >> 4 & 3), std::uint8_t(byte(0) & 15), byte(1),
              std::uint16_t(byte(2) << 8 | byte(3))};
    if (header.version != 1)
        return coap_bad_version;
    bytes.remove_prefix(4);
    if (header.token_length > 8 || header.token_length > bytes.size())
        return coap_bad_token;
    packet.token = header.token_length > 0 ? bytes.substr(0, header.token_length) : coap_buffer();
    bytes.remove_prefix(header.token_length);

    packet.option_count = 0;
    packet.payload = {};
    std::uint16_t number = 0;
    while (packet.option_count < packet.options.size() && !bytes.empty() && bytes.front() != payload_marker) {
        if (const auto error = parse_option(bytes, number, packet.options[packet.option_count]))
            return error;
        ++packet.option_count;
    }
    if (bytes.size() > 1 && bytes.front() == payload_marker)
        packet.payload = bytes.substr(1);
    return coap_ok;
}

coap_error coap_serialize(char* buffer, std::size_t& length, const coap_packet& packet)
{
    const auto& header = packet.header;
    if (length < std::size_t(4) + header.token_length)
        return coap_no_room;
    if (header.token_length != 0 && header.token_length != packet.token.size())
        return coap_token_differs;
    char* to = buffer;
    const char* const end = buffer + length;
    const auto room = [&] { return std::size_t(end - to); };
    const auto write = [&to](coap_buffer bytes) {
        if (!bytes.empty())
            std::memcpy(to, bytes.data(), bytes.size());
        to += bytes.size();
    };
    *to++ = char((header.version & 3) << 6 | (header.type & 3) << 4 | (header.token_length & 15));
    *to++ = char(header.code);
    *to++ = char(header.message_id >> 8);
    *to++ = char(header.message_id);
    write(packet.token.substr(0, header.token_length));

    std::size_t previous = 0;
    for (std::size_t i = 0; i < packet.option_count; ++i) {
        const auto& [number, value] = packet.options[i];
        const std::size_t delta = number - previous;
        const std::size_t delta_nibble = nibble_of(delta), length_nibble = nibble_of(value.size());
        const std::size_t head = 1 + extension_size(delta_nibble) + extension_size(length_nibble);
        if (room() < head || room() - head < value.size())
            return coap_no_room;
        *to++ = char(delta_nibble << 4 | length_nibble);
        to = write_extension(to, delta);
        to = write_extension(to, value.size());
        write(value);
        previous = number;
    }
    if (!packet.payload.empty()) {
        if (room() <= packet.payload.size())
            return coap_no_room;
        *to++ = payload_marker;
        write(packet.payload);
    }
    length = std::size_t(to - buffer);
    return coap_ok;
}

}  // namespace cloud
