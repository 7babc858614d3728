#include "cloud/data/coap.h"
#include "benches/report.h"

#include <coap3/coap.h>

// A command for a data point written as a CoAP message and read again, beside libcoap's own codec.
int main()
{
    constexpr int messages = 100000;
    const std::string path = "/v1/datapoint/publish";
    const std::string format = std::string("\0\x32", 2);
    const std::string query = "?app_token=" + std::string(32, 't') + "&access_id=" + std::string(32, 'a') +
                              "&ep_id=00124B0000000001&dp_id=1";
    const std::string payload = R"({"sw":true})";
    std::array<char, 2048> buffer;
    std::size_t length = 0;
    std::size_t check = 0;

    const auto ours = bench::medianTime(21, [&] {
        for (int i = 0; i < messages; ++i) {
            cloud::coap_packet packet;
            packet.header.code = 2;
            packet.header.message_id = std::uint16_t(i);
            packet.option_count = 3;
            packet.options[0] = {11, path};
            packet.options[1] = {12, format};
            packet.options[2] = {15, query};
            packet.payload = payload;
            length = buffer.size();
            cloud::coap_serialize(buffer.data(), length, packet);
            cloud::coap_packet read;
            cloud::coap_parse(read, {buffer.data(), length});
            check += read.payload.size();
        }
    });

    const auto bytes = [](const std::string& text) {
        return reinterpret_cast<const std::uint8_t*>(text.data());
    };
    const auto theirs = bench::medianTime(21, [&] {
        for (int i = 0; i < messages; ++i) {
            auto* pdu = coap_pdu_init(COAP_MESSAGE_CON, COAP_REQUEST_CODE_POST, i & 0xffff, buffer.size());
            coap_add_option(pdu, 11, path.size(), bytes(path));
            coap_add_option(pdu, 12, format.size(), bytes(format));
            coap_add_option(pdu, 15, query.size(), bytes(query));
            coap_add_data(pdu, payload.size(), bytes(payload));
            coap_delete_pdu(pdu);
            auto* read = coap_pdu_init(COAP_MESSAGE_CON, COAP_EMPTY_CODE, 0, buffer.size());
            coap_pdu_parse(COAP_PROTO_UDP, reinterpret_cast<const std::uint8_t*>(buffer.data()), length,
                           read);
            std::size_t size = 0;
            const std::uint8_t* data = nullptr;
            coap_get_data(read, &size, &data);
            check -= size;
            coap_delete_pdu(read);
        }
    });
    if (check != 0)
        return 1;
    bench::report("100,000 CoAP publishes written and read", ours, "libcoap", theirs);
}
