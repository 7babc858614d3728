#include "gateway/protocol/byteorder.h"

#include "gateway/protocol/os.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <string_view>

namespace {

int put(unsigned char* buffer, unsigned value, int width)
{
    if (!buffer)
        return 0;
    for (int i = 0; i < width; ++i)
        buffer[i] = static_cast<unsigned char>(value >> (8 * (width - 1 - i)));
    return width;
}

unsigned get(const unsigned char* data, int size, int position, int width)
{
    unsigned value = 0;
    for (int i = std::max(position, 0); data && i < size && i < position + width; ++i)
        value = value << 8 | data[i];
    return value;
}

int pack_at(unsigned value, unsigned char* buffer, int size, int position, int width)
{
    const bool fits = position >= 0 && size >= width && position <= size - width;
    return fits ? position + put(buffer + position, value, width) : position;
}

unsigned char* pack_new(unsigned value, int width)
{
    auto* buffer = static_cast<unsigned char*>(os_malloc(width));
    put(buffer, value, width);
    return buffer;
}

}  // namespace

int put_u32(unsigned char* buffer, unsigned value)
{
    return put(buffer, value, 4);
}

int put_u16(unsigned char* buffer, unsigned value)
{
    return put(buffer, value, 2);
}

int put_u8(unsigned char* buffer, unsigned value)
{
    return put(buffer, value, 1);
}

unsigned get_u32(const unsigned char* buffer)
{
    return get(buffer, 4, 0, 4);
}

int get_u16(const unsigned char* buffer)
{
    return int16_t(get(buffer, 2, 0, 2));
}

int get_u8(const unsigned char* buffer)
{
    return int8_t(get(buffer, 1, 0, 1));
}

int pack_u32_at(unsigned value, unsigned char* buffer, int size, int position)
{
    return pack_at(value, buffer, size, position, 4);
}

int pack_u16_at(unsigned value, unsigned char* buffer, int size, int position)
{
    return pack_at(value, buffer, size, position, 2);
}

unsigned char* pack_u32_new(unsigned value)
{
    return pack_new(value, 4);
}

unsigned char* pack_u16_new(unsigned value)
{
    return pack_new(value, 2);
}

unsigned char* pack_u8_new(unsigned value)
{
    return pack_new(value, 1);
}

unsigned unpack_u32(const unsigned char* data, int size, int position)
{
    return get(data, size, position, 4);
}

int unpack_u16(const unsigned char* data, int size, int position)
{
    return int16_t(get(data, size, position, 2));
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
