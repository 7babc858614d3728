#pragma once

// Big-endian numbers in byte buffers. Buffers that are answered come from os_malloc(); nothing when memory
// runs out.

// Write a number at the buffer's start and answer its width; 0 without a buffer.
int put_u32(unsigned char* buffer, unsigned value);
int put_u16(unsigned char* buffer, unsigned value);
int put_u8(unsigned char* buffer, unsigned value);

// The 16-bit and 8-bit numbers are signed; 0 without a buffer.
unsigned get_u32(const unsigned char* buffer);
int get_u16(const unsigned char* buffer);
int get_u8(const unsigned char* buffer);

// Write at a position if there is room, and answer the position behind.
int pack_u32_at(unsigned value, unsigned char* buffer, int size, int position);
int pack_u16_at(unsigned value, unsigned char* buffer, int size, int position);

unsigned char* pack_u32_new(unsigned value);
unsigned char* pack_u16_new(unsigned value);
unsigned char* pack_u8_new(unsigned value);

// The number formed by the bytes from the position on, at most 4 or 2; the 16-bit number is signed.
unsigned unpack_u32(const unsigned char* data, int size, int position);
int unpack_u16(const unsigned char* data, int size, int position);

// "10.0.0.1" and its four bytes.
unsigned char* ipv4_text_to_bytes(const char* text);
char* ipv4_bytes_to_text(const unsigned char* data, int size, int position);

unsigned char* bytes_dup(const unsigned char* data, int length);
