// The items that all bodies are made of: tag, length, value, one after another, numbers big-endian.
#pragma once

#include "gateway/protocol/byteorder.h"
#include "gateway/protocol/os.h"

#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

using bytes = std::vector<std::uint8_t>;
using byte_view = std::span<const std::uint8_t>;

struct tlv_item {
    int tag = 0;
    byte_view value;

    // The number formed by the bytes present, of a longer value by the first four.
    std::uint32_t number() const { return unpack_u32(value.data(), int(value.size()), 0); }
    // The bytes before the first zero.
    std::string_view text() const
    {
        std::string_view all(reinterpret_cast<const char*>(value.data()), value.size());
        return all.substr(0, all.find('\0'));
    }
};

// Walks a run of items. An item without a value is passed over; one that is cut off, or whose length is
// negative, ends the walk.
class tlv_reader {
public:
    explicit tlv_reader(byte_view run, int tag_width = 2, int length_width = 2)
        : _left(run), _tag_width(tag_width), _length_width(length_width)
    {
    }

    bool next(tlv_item& item)
    {
        const std::size_t head = std::size_t(_tag_width + _length_width);
        while (_left.size() >= head) {
            item.tag = int(tlv_item{0, _left.first(std::size_t(_tag_width))}.number());
            const std::size_t length =
                tlv_item{0, _left.subspan(std::size_t(_tag_width), std::size_t(_length_width))}.number();
            _left = _left.subspan(head);
            if (length > _left.size() || length > 0x7fff) {
                parser_log("Bad tlv buffer, tag=%d,len=%d,left=%d\n", item.tag, int(length),
                           int(_left.size()));
                _left = {};
                return false;
            }
            item.value = _left.first(length);
            _left = _left.subspan(length);
            if (length > 0)
                return true;
        }
        return false;
    }

private:
    byte_view _left;
    int _tag_width;
    int _length_width;
};

inline void tlvparser_add(bytes& out, int tag, std::string_view value)
{
    const std::size_t at = out.size();
    out.resize(at + 4 + value.size());
    std::uint8_t* to = out.data() + at;
    put_u16(to, unsigned(tag));
    put_u16(to + 2, unsigned(value.size()));
    if (!value.empty())
        std::memcpy(to + 4, value.data(), value.size());
}

inline void tlvparser_add(bytes& out, int tag, std::uint32_t value, int width)
{
    std::uint8_t all[4];
    put_u32(all, value);
    tlvparser_add(out, tag,
                  std::string_view(reinterpret_cast<const char*>(all) + 4 - width, std::size_t(width)));
}
