#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

// Reads and writes CoAP messages (RFC 7252, section 3) without copying or allocating: a message that was read
// points into the received bytes.
namespace cloud {

using coap_buffer = std::string_view;  // without data: absent

struct coap_header {
    std::uint8_t version = 1;
    std::uint8_t type = 0;  // confirmable, non-confirmable, acknowledgement, reset
    std::uint8_t token_length = 0;
    std::uint8_t code = 0;  // the class in the high three bits
    std::uint16_t message_id = 0;
};

struct coap_option {
    std::uint8_t number = 0;  // of a received one, the low 8 bits
    coap_buffer value{};
};

struct coap_packet {
    coap_header header{};
    coap_buffer token{};
    std::uint8_t option_count = 0;
    std::array<coap_option, 16> options{};  // ascending by number; further received ones are not read
    coap_buffer payload{};
};

enum coap_error {
    coap_ok = 0,
    coap_no_header = 1,
    coap_bad_version = 2,
    coap_bad_token = 3,
    coap_option_cut = 4,
    coap_value_cut = 7,
    coap_bad_length = 8,
    coap_no_room = 9,
    coap_token_differs = 10,
    coap_bad_delta = 11,
};

coap_error coap_parse(coap_packet& packet, coap_buffer bytes);
// The length is the buffer's room, and becomes the number of bytes written.
coap_error coap_serialize(char* buffer, std::size_t& length, const coap_packet& packet);

}  // namespace cloud
