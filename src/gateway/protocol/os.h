#pragma once

#include <cstdlib>
#include <cstring>

// The library's way to memory, texts and the log.

// Creates the pool for byte buffers, once. Without it they come from the system, as they always do when a
// sanitizer watches the memory.
void os_pool_init();
void* os_malloc(int size);
void* os_realloc(void* pointer, int size);
// Once there is a pool, what doesn't come from it is left alone.
void os_free(void* pointer);
char* os_strdup(const char* text);

inline void os_memset(void* to, int value, size_t size)
{
    std::memset(to, value, size);
}
inline void os_memcpy(void* to, const void* from, size_t size)
{
    std::memcpy(to, from, size);
}
inline void os_memmove(void* to, const void* from, size_t size)
{
    std::memmove(to, from, size);
}
inline int os_strlen(const char* text)
{
    return text ? int(std::strlen(text)) : 0;
}
inline int os_strcmp(const char* one, const char* other)
{
    return std::strcmp(one, other);
}
inline int os_strncmp(const char* one, const char* other, size_t size)
{
    return std::strncmp(one, other, size);
}
inline const char* os_strstr(const char* text, const char* part)
{
    return std::strstr(text, part);
}
inline const char* os_strchr(const char* text, int character)
{
    return std::strchr(text, character);
}
inline char* os_strcpy(char* to, const char* from)
{
    return std::strcpy(to, from);
}
inline int os_atoi(const char* text)
{
    return std::atoi(text);
}

#define GATEWAY_FORMAT(text, first) __attribute__((__format__(__printf__, text, first)))

// A line or a part of one, as it is given; cut at 255 bytes.
void parser_log(const char* format, ...) GATEWAY_FORMAT(1, 2);

// Begins a log line: the time in brackets, then the text, which is "[E] " or "[I] ".
void log_head_error(const char* text, ...) GATEWAY_FORMAT(1, 2);
void log_head_info(const char* text, ...) GATEWAY_FORMAT(1, 2);
// Goes on with it; cut at 1023 bytes.
void log_text_error(const char* format, ...) GATEWAY_FORMAT(1, 2);
void log_text_info(const char* format, ...) GATEWAY_FORMAT(1, 2);

// Whole lines. Never pass a secret: see log_masked().
void log_error(const char* format, ...) GATEWAY_FORMAT(1, 2);
void log_info(const char* format, ...) GATEWAY_FORMAT(1, 2);

inline const char* log_identity(const char* text)
{
    return text;
}

// Stands for a secret in a log line: stars for any text, nothing for none.
inline const char* log_masked(const char* secret)
{
    return secret && *secret ? "***" : "";
}
