#pragma once

#include <algorithm>

// Big-endian numbers in byte buffers. Buffers that are answered come from os_malloc(); nothing when memory
// runs out.

// Write a number at the buffer's start and answer its width; 0 without a buffer.
inline int put_u8(unsigned char* buffer, unsigned value)
{
    if (!buffer)
        return 0;
    buffer[0] = static_cast<unsigned char>(value);
    return 1;
}
inline int put_u16(unsigned char* buffer, unsigned value)
{
    return buffer ? put_u8(buffer, value >> 8) + put_u8(buffer + 1, value) : 0;
}
inline int put_u32(unsigned char* buffer, unsigned value)
{
    return buffer ? put_u16(buffer, value >> 16) + put_u16(buffer + 2, value) : 0;
}

// The number formed by the bytes from the position on, at most 4 or 2; the 16-bit number is signed.
inline unsigned unpack_u32(const unsigned char* data, int size, int position)
{
    unsigned value = 0;
    for (int i = position; data && i >= 0 && i < size && i < position + 4; ++i)
        value = value << 8 | data[i];
    return value;
}
inline int unpack_u16(const unsigned char* data, int size, int position)
{
    return static_cast<short>(unpack_u32(data, std::min(size, position + 2), position));
}

// The 16-bit and 8-bit numbers are signed; 0 without a buffer.
inline unsigned get_u32(const unsigned char* buffer)
{
    return unpack_u32(buffer, 4, 0);
}
inline int get_u16(const unsigned char* buffer)
{
    return unpack_u16(buffer, 2, 0);
}
inline int get_u8(const unsigned char* buffer)
{
    return buffer ? static_cast<signed char>(buffer[0]) : 0;
}

// The application itself uses nothing of what follows: see tlv.h for what messages are built with.

// Write at a position if there is room, and answer the position behind.
int pack_u32_at(unsigned value, unsigned char* buffer, int size, int position);
int pack_u16_at(unsigned value, unsigned char* buffer, int size, int position);

unsigned char* pack_u32_new(unsigned value);
unsigned char* pack_u16_new(unsigned value);
unsigned char* pack_u8_new(unsigned value);

// "10.0.0.1" and its four bytes.
unsigned char* ipv4_text_to_bytes(const char* text);
char* ipv4_bytes_to_text(const unsigned char* data, int size, int position);

unsigned char* bytes_dup(const unsigned char* data, int length);
