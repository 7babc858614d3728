#include "gateway/protocol/byteorder.h"

#include "gateway/protocol/os.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <string_view>

int pack_u32_at(unsigned value, unsigned char* buffer, int size, int position)
{
    return position >= 0 && position <= size - 4 ? position + put_u32(buffer + position, value) : position;
}

int pack_u16_at(unsigned value, unsigned char* buffer, int size, int position)
{
    return position >= 0 && position <= size - 2 ? position + put_u16(buffer + position, value) : position;
}

unsigned char* pack_u32_new(unsigned value)
{
    auto* buffer = static_cast<unsigned char*>(os_malloc(4));
    put_u32(buffer, value);
    return buffer;
}

unsigned char* pack_u16_new(unsigned value)
{
    auto* buffer = static_cast<unsigned char*>(os_malloc(2));
    put_u16(buffer, value);
    return buffer;
}

unsigned char* pack_u8_new(unsigned value)
{
    auto* buffer = static_cast<unsigned char*>(os_malloc(1));
    put_u8(buffer, value);
    return buffer;
}

unsigned char* ipv4_text_to_bytes(const char* text)
{
    const std::string_view all = text ? text : "";
    if (all.size() < 8 || all.size() > 15 || std::count(all.begin(), all.end(), '.') != 3)
        return nullptr;
    unsigned char parts[4];
    for (auto& part : parts) {
        const int number = os_atoi(text);
        if (number < 0 || number > 255)
            return nullptr;
        part = static_cast<unsigned char>(number);
        if (const char* dot = os_strchr(text, '.'))
            text = dot + 1;
    }
    return bytes_dup(parts, 4);
}

char* ipv4_bytes_to_text(const unsigned char* data, int size, int position)
{
    auto* text = size > 0 ? static_cast<char*>(os_malloc(16)) : nullptr;
    if (text) {
        const unsigned all = unpack_u32(data, size, position);
        std::snprintf(text, 16, "%u.%u.%u.%u", all >> 24, all >> 16 & 255, all >> 8 & 255, all & 255);
    }
    return text;
}

unsigned char* bytes_dup(const unsigned char* data, int length)
{
    auto* copy = data && length > 0 ? static_cast<unsigned char*>(os_malloc(length)) : nullptr;
    if (copy)
        os_memcpy(copy, data, size_t(length));
    return copy;
}
