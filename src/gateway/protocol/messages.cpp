#include "gateway/protocol/messages.h"

#include "gateway/protocol/constructors.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <random>

namespace {

constexpr std::uint32_t packet_magic = 0xDCC4C76D;
constexpr std::size_t longest_body = 0x7fff;
constexpr std::size_t most_entries = 32;  // versions or upgrades of one message

enum tag { tag_type = 129, tag_seq = 130, tag_version = 131, tag_endpoint = 144 };

enum class form : std::uint8_t {
    none,
    text,
    text_with_zero,
    u32,
    u16,
    byte,
    ipv4,
    auth,  // u32 from 0 to 6
    endpoint_count,
    endpoint_list,
    versions,
    upgrades,
};

// When an item is written. Without any of these: always.
enum when : std::uint8_t {
    always = 0,
    required = 1,    // an empty one makes the message unfit to send
    when_set = 2,    // not empty, above 0
    on_success = 4,  // the message's status is 0
};

constexpr std::size_t usual_capacity = 63;  // bytes of a text

template <class Record>
struct item {
    int tag = 0;
    form kind = form::none;
    int when = always;
    std::size_t capacity = 0;
    std::string Record::* text = nullptr;
    std::int32_t Record::* number = nullptr;

    constexpr item() = default;
    constexpr item(int tag, std::string Record::* text, int when = always,
                   std::size_t capacity = usual_capacity, form kind = form::text)
        : tag(tag), kind(kind), when(when), capacity(capacity), text(text)
    {
    }
    constexpr item(int tag, std::int32_t Record::* number, int when = always, form kind = form::u32)
        : tag(tag), kind(kind), when(when), number(number)
    {
    }
    constexpr item(int tag, form kind, int when = always) : tag(tag), kind(kind), when(when) {}
};

template <class Record>
using items = std::array<item<Record>, 10>;

// The kinds of messages, items in wire order.
struct layout {
    message_constructor make;
    items<message> own;
};

using m = message;
constexpr layout layouts[] = {
    {IHeartbeatRequest_New, {{{133, &m::mark, required}}}},
    {IHeartbeatResponse_New, {{{133, &m::mark, required}}}},
    {IGatewayBroadcast_New,
     {{{134, &m::gateway_id, required},
       {153, &m::gateway_sn},
       {135, &m::alias, required},
       {137, &m::ip, required, 63, form::ipv4},
       {138, &m::config_port, always, form::u16},
       {156, &m::control_port, always, form::u16},
       {157, &m::version_flag, always, form::u16},
       {161, &m::ability, always, form::u16}}}},
    {IGatewayQuery_New, {{{134, &m::gateway_id}, {139, &m::key, always, 127}}}},
    {IGatewayQueryResponse_New,
     {{{134, &m::gateway_id},
       {135, &m::alias},
       {132, &m::status},
       {152, &m::session_key, on_success},
       {151, &m::app_id, on_success},
       {136, &m::gateway_version, on_success},
       {140, &m::vendor, on_success},
       {141, &m::model, on_success},
       {161, &m::ability, on_success}}}},
    {IGatewayModifyRequest_New,
     {{{134, &m::gateway_id, required},
       {152, &m::session_key},
       {135, &m::alias, when_set},
       {139, &m::key, when_set}}}},
    {IGatewayModifyResponse_New,
     {{{132, &m::status}, {134, &m::gateway_id}, {151, &m::app_id, on_success | when_set}}}},
    {IEndPointListRequest_New, {{{134, &m::gateway_id}, {152, &m::session_key}}}},
    {IEndPointListResponse_New,
     {{{134, &m::gateway_id},
       {132, &m::status},
       {142, form::endpoint_count, on_success},
       {143, form::endpoint_list, on_success}}}},
    {IEndPointAddRequest_New,
     {{{134, &m::gateway_id}, {152, &m::session_key}, {145, &m::eui}, {146, &m::name}}}},
    {IEndPointAddResponse_New,
     {{{134, &m::gateway_id},
       {145, &m::eui, required},
       {132, &m::status},
       {146, &m::name},
       {149, &m::endpoint_version},
       {140, &m::vendor},
       {141, &m::model},
       {147, &m::signal},
       {148, &m::battery}}}},
    {IEndPointRemoveRequest_New, {{{134, &m::gateway_id}, {152, &m::session_key}, {145, &m::eui, required}}}},
    {IEndPointRemoveResponse_New, {{{134, &m::gateway_id}, {145, &m::eui}, {132, &m::status}}}},
    {IEndPointModifyRequest_New,
     {{{134, &m::gateway_id}, {152, &m::session_key}, {145, &m::eui, required}, {146, &m::name, required}}}},
    {IEndPointModifyResponse_New, {{{134, &m::gateway_id}, {145, &m::eui, required}, {132, &m::status}}}},
    {IGatewayConfigLeave_New, {{{134, &m::gateway_id}, {152, &m::session_key}}}},
    {IGatewayConfigLeaveAck_New, {{{134, &m::gateway_id}, {132, &m::status}}}},
    {IEndPointAddAllStartRequest_New, {{{134, &m::gateway_id}, {152, &m::session_key}}}},
    {IEndPointAddAllStartResponse_New, {{{134, &m::gateway_id}, {132, &m::status}}}},
    {IEndPointListChangeNotify_New, {{{134, &m::gateway_id}}}},
    {IGatewayVersionRequest_New, {{{134, &m::gateway_id, required}, {152, &m::session_key}}}},
    {IGatewayVersionResponse_New, {{{134, &m::gateway_id}, {166, form::versions}}}},
    {IGatewayUpgradeRequest_New,
     {{{134, &m::gateway_id, required}, {152, &m::session_key}, {167, form::upgrades}}}},
    {IGatewayUpgradeResponse_New, {{{134, &m::gateway_id}, {132, &m::status}}}},
    {IGatewayWifiSetRequest_New,
     {{{134, &m::gateway_id, required},
       {152, &m::session_key},
       {162, &m::wifi_name, always, 127},
       {163, &m::wifi_password, always, 127},
       {164, &m::wifi_auth}}}},
    {IGatewayWifiSetResponse_New, {{{134, &m::gateway_id}, {132, &m::status}}}},
    {IEndPointNewNotify_New,
     {{{134, &m::gateway_id}, {145, &m::eui}, {147, &m::signal}, {148, &m::battery}, {170, &m::energy}}}},
    {IEndPointQueryRequest_New, {{{134, &m::gateway_id}, {152, &m::session_key}, {145, &m::eui}}}},
    {IEndPointQueryResponse_New,
     {{{134, &m::gateway_id},
       {145, &m::eui},
       {146, &m::name, always, 127},
       {147, &m::signal},
       {148, &m::battery},
       {154, &m::endpoint_status},
       {155, &m::endpoint_type}}}},
    {IEndPointAddAllStopRequest_New, {{{134, &m::gateway_id}, {152, &m::session_key}}}},
    {IEndPointAddAllStopResponse_New, {{{134, &m::gateway_id}, {132, &m::status}}}},
    {IEndPointAddAllStopNotify_New, {{{134, &m::gateway_id}}}},
    {IGatewayConfigTimeZoneRequest_New,
     {{{134, &m::gateway_id, required}, {152, &m::session_key}, {172, &m::time_zone, when_set, form::byte}}}},
    {IGatewayConfigTimeZoneResponse_New, {{{132, &m::status}, {134, &m::gateway_id}}}},
    {IWifiConfigSetRequest_New,
     {{{133, &m::wifi_name, always, 127},
       {134, &m::wifi_password, always, 127},
       {135, &m::wifi_auth, always, form::auth}}}},
    {IWifiConfigSetResponse_New, {{{132, &m::status}}}},
};

constexpr items<endpointitem> endpoint_items = {{{145, &endpointitem::eui, required},
                                                 {146, &endpointitem::name, required},
                                                 {149, &endpointitem::version, when_set},
                                                 {140, &endpointitem::vendor, when_set},
                                                 {141, &endpointitem::model, when_set},
                                                 {147, &endpointitem::signal},
                                                 {148, &endpointitem::battery},
                                                 {154, &endpointitem::status},
                                                 {155, &endpointitem::type},
                                                 {170, &endpointitem::energy}}};

constexpr items<version_entry> version_items = {
    {{165, &version_entry::verType},
     {169, &version_entry::verCurrent, always, longest_body, form::text_with_zero},
     {168, &version_entry::verCode, when_set},
     {170, &version_entry::energy, when_set},
     {171, &version_entry::upgradeStatus, when_set},
     {160, &version_entry::verDesc, when_set, longest_body, form::text_with_zero},
     {159, &version_entry::verString, when_set, longest_body, form::text_with_zero},
     {145, &version_entry::verEpId, when_set, longest_body, form::text_with_zero}}};

constexpr items<upgrade_entry> upgrade_items = {
    {{165, &upgrade_entry::verType},
     {168, &upgrade_entry::verCode},
     {145, &upgrade_entry::eui, when_set, 31, form::text_with_zero}}};

const layout* layout_of(int type)
{
    static const auto by_type = [] {
        std::array<const layout*, 256> all{};
        for (const layout& each : layouts)
            all[std::size_t(each.make().type)] = &each;
        return all;
    }();
    return type >= 0 && type < int(by_type.size()) ? by_type[std::size_t(type)] : nullptr;
}

// What fits into a field, never ending within a character.
std::string_view fitting(std::string_view text, std::size_t capacity)
{
    text = text.substr(0, text.find('\0'));
    if (text.size() <= capacity)
        return text;
    std::size_t end = capacity;
    while (end > 0 && (text[end] & 0xC0) == 0x80)
        --end;
    return text.substr(0, end > 0 ? end : capacity);
}

std::optional<std::uint32_t> address_of(std::string_view text)
{
    std::uint32_t address = 0;
    const char* at = text.data();
    const char* end = at + text.size();
    for (int part = 0; part < 4; ++part) {
        std::uint8_t value = 0;
        const auto read = std::from_chars(at, end, value);
        if (read.ec != std::errc())
            return {};
        address = address << 8 | value;
        at = read.ptr;
        if (part < 3 && (at == end || *at++ != '.'))
            return {};
    }
    return at == end ? std::optional(address) : std::nullopt;
}

std::string dotted(byte_view address)
{
    std::string text;
    for (std::size_t i = 0; i < 4; ++i)
        text += (i ? "." : "") + std::to_string(address[i]);
    return text;
}

template <class Record>
int encode(const Record& record, const items<Record>& all, bytes& out, bool success = true);

template <class Record>
int encode_entry(const Record& entry, const items<Record>& all, int tag, bytes& out)
{
    const std::size_t at = out.size();
    tlvparser_add(out, tag, std::string_view());
    if (encode(entry, all, out) != 0)
        return 1;
    const std::size_t length = out.size() - at - 4;
    put_u16(out.data() + at + 2, unsigned(length));
    return length > longest_body ? 1 : 0;
}

int encode_list(const message& message, form kind, int tag, bytes& out)
{
    int result = 0;
    if (kind == form::endpoint_count) {
        tlvparser_add(out, tag, std::uint32_t(message.endpoints.size()), 4);
    } else if (kind == form::versions) {
        for (std::size_t i = 0; i < message.versions.size() && i < most_entries && result == 0; ++i)
            result = encode_entry(message.versions[i], version_items, tag, out);
    } else if (kind == form::upgrades) {
        for (std::size_t i = 0; i < message.upgrades.size() && i < most_entries && result == 0; ++i)
            result = encode_entry(message.upgrades[i], upgrade_items, tag, out);
    } else if (!message.endpoints.empty()) {
        const std::size_t at = out.size();
        tlvparser_add(out, tag, std::string_view());
        for (const endpointitem& each : message.endpoints)
            if (encode_entry(each, endpoint_items, tag_endpoint, out) != 0)
                return 1;
        const std::size_t length = out.size() - at - 4;
        put_u16(out.data() + at + 2, unsigned(length));
        result = length > longest_body ? 1 : 0;
    }
    return result;
}

template <class Record>
void encode_text(std::string_view text, const item<Record>& item, bytes& out)
{
    if (item.kind == form::ipv4) {
        if (const auto address = address_of(text))
            tlvparser_add(out, item.tag, *address, 4);
        return;
    }
    tlvparser_add(out, item.tag, text);
    if (item.kind == form::text_with_zero) {
        put_u16(out.data() + out.size() - text.size() - 2, unsigned(text.size() + 1));
        out.push_back(0);
    }
}

template <class Record>
void encode_number(std::int32_t number, const item<Record>& item, bytes& out)
{
    if (item.kind == form::auth && (number < 0 || number > 6))
        number = 6;
    const int width = item.kind == form::byte ? 1 : item.kind == form::u16 ? 2 : 4;
    const bool set = item.kind == form::byte ? (number & 0xff) != 0 : number > 0;
    if (set || !(item.when & when_set))
        tlvparser_add(out, item.tag, std::uint32_t(number), width);
}

template <class Record>
int encode(const Record& record, const items<Record>& all, bytes& out, bool success)
{
    for (const item<Record>& item : all) {
        if (item.kind == form::none)
            break;
        if ((item.when & on_success) && !success)
            continue;
        if (item.text) {
            const std::string_view text = fitting(record.*item.text, item.capacity);
            if (text.empty() && (item.when & required))
                return 5;
            if (!text.empty() || !(item.when & when_set))
                encode_text(text, item, out);
        } else if (item.number) {
            encode_number(record.*item.number, item, out);
        } else if constexpr (std::is_same_v<Record, message>) {
            if (const int result = encode_list(record, item.kind, item.tag, out))
                return result;
        }
    }
    return 0;
}

template <class Record>
void decode(byte_view run, Record& record, const items<Record>& all);

void decode_list(const tlv_item& from, form kind, message& message)
{
    if (kind == form::endpoint_count) {
        message.endpoint_count = std::int32_t(from.number());
    } else if (kind == form::versions) {
        if (message.versions.size() < most_entries)
            decode(from.value, message.versions.emplace_back(), version_items);
    } else if (kind == form::upgrades) {
        if (message.upgrades.size() < most_entries)
            decode(from.value, message.upgrades.emplace_back(), upgrade_items);
    } else {
        message.endpoints.clear();
        tlv_reader reader(from.value);
        for (tlv_item entry; reader.next(entry);)
            if (entry.tag == tag_endpoint)
                decode(entry.value, message.endpoints.emplace_back(), endpoint_items);
    }
}

template <class Record>
void decode_item(const tlv_item& from, Record& record, const item<Record>& item)
{
    if (item.kind == form::ipv4) {
        if (from.value.size() >= 4)
            record.*item.text = dotted(from.value);
    } else if (item.text) {
        (record.*item.text).assign(fitting(from.text(), item.capacity));
    } else if (item.kind == form::byte) {
        record.*item.number = from.value[0];
    } else if (item.number) {
        const std::int32_t number = std::int32_t(from.number());
        if (item.kind != form::auth || (number >= 0 && number <= 6))
            record.*item.number = number;
    } else if constexpr (std::is_same_v<Record, message>) {
        decode_list(from, item.kind, record);
    }
}

// Items mostly come in the order of the table, so the search for each begins behind the last one found.
template <class Record>
void decode_next(const tlv_item& from, Record& record, const items<Record>& all, std::size_t& at)
{
    for (std::size_t tried = 0; tried < all.size(); ++tried) {
        const item<Record>& item = all[at];
        at = at + 1 < all.size() ? at + 1 : 0;
        if (item.tag == from.tag) {
            decode_item(from, record, item);
            return;
        }
    }
}

template <class Record>
void decode(byte_view run, Record& record, const items<Record>& all)
{
    tlv_reader reader(run);
    std::size_t at = 0;
    for (tlv_item each; reader.next(each);)
        decode_next(each, record, all, at);
}

std::uint32_t random_number()
{
    static thread_local std::mt19937 numbers{std::random_device{}()};
    return numbers();
}

// Reads the two items that follow the type. False, and nothing changed, when the body ends before them.
bool baseprotocol_decode(baseprotocol& base, tlv_reader& reader)
{
    tlv_item seq, version;
    if (!reader.next(seq) || !reader.next(version))
        return false;
    base.seq = seq.number();
    base.message_version = version.number();
    return true;
}

}  // namespace

message IWifiConfigSetRequest_New()
{
    message request(wificonfigsetrequest);
    request.seq = random_number();
    request.wifi_auth = 6;
    return request;
}

int baseprotocol_encode(const message& message, bytes& body)
{
    const layout* layout = layout_of(message.type);
    if (!layout)
        return 4;
    const std::size_t at = body.size();
    tlvparser_add(body, tag_type, std::uint16_t(message.type), 2);
    tlvparser_add(body, tag_seq, message.seq, 4);
    tlvparser_add(body, tag_version, message.message_version, 4);
    if (const int result = encode(message, layout->own, body, message.status == 0)) {
        parser_log("+++PARSER ERROR ---%s, %d, the error is %d\n", __FILE_NAME__, __LINE__, result);
        return result;
    }
    return body.size() - at > longest_body ? 1 : 0;
}

std::optional<bytes> ParserPacketBody(const message& message)
{
    bytes body;
    return baseprotocol_encode(message, body) == 0 ? std::optional(std::move(body)) : std::nullopt;
}

int ParserPacketVersion(const message& message, bytes& frame, std::uint8_t version)
{
    frame.clear();
    frame.reserve(256);
    frame.resize(packet_header_size);
    put_u32(frame.data(), packet_magic);
    put_u8(frame.data() + 4, version);
    if (baseprotocol_encode(message, frame) != 0) {
        frame.clear();
        return 1;
    }
    put_u16(frame.data() + 6, unsigned(frame.size() - packet_header_size));
    return 0;
}

std::string name_as_kept(std::string_view name)
{
    return std::string(fitting(name, usual_capacity));
}

int ParserPacketHeader(byte_view data, packet_header& header)
{
    header = {};
    if (data.size() < packet_header_size)
        return 4;
    header.magic = get_u32(data.data());
    header.version = data[4];
    header.reserved_byte = data[5];
    header.length = std::int16_t(get_u16(data.data() + 6));
    header.reserved_word = get_u32(data.data() + 8);
    const bool known = header.version == 10 || header.version == 20 || header.version == 30;
    return header.magic == packet_magic && known && header.length >= 0 ? 0 : 5;
}

std::optional<message> ParserMessage(byte_view body)
{
    std::optional<message> result;
    tlv_reader reader(body);
    tlv_item type;
    if (!reader.next(type))
        return result;
    const int number = unpack_u16(type.value.data(), int(type.value.size()), 0);
    const layout* layout = layout_of(number);
    if (!layout)
        return result;
    message& read = result.emplace(layout->make());
    if (!baseprotocol_decode(read, reader))
        return result;
    std::size_t at = 0;
    for (tlv_item each; reader.next(each);) {
        if (each.tag >= 132 && each.tag < 196)
            read._carried |= std::uint64_t(1) << (each.tag - 132);
        decode_next(each, read, layout->own, at);
    }
    // An announced number is believed only as far as that many could have come.
    if (read.carries(142) || !read.endpoints.empty())
        read.endpoints.resize(std::size_t(std::clamp<std::int64_t>(
            read.endpoint_count, 0, read.endpoints.empty() ? 0 : std::int64_t(body.size() / 4))));
    return result;
}

std::optional<message> ParserDatagram(byte_view datagram, packet_header& header)
{
    if (ParserPacketHeader(datagram, header) != 0 ||
        std::size_t(header.length) > datagram.size() - packet_header_size)
        return std::nullopt;
    return ParserMessage(datagram.subspan(packet_header_size, std::size_t(header.length)));
}
