#include "gateway/protocol/os.h"

#include "gateway/protocol/mempool.h"

#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <mutex>

#if defined(__has_feature)
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
#define WATCHED_MEMORY
#endif
#endif
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define WATCHED_MEMORY
#endif

namespace {

std::mutex pool_mutex;
mempool* pool = nullptr;  // lives as long as the process

// Prints a format with its arguments, cut at the size of a buffer.
template <size_t size>
void print(const char* format, va_list arguments)
{
    char text[size];
    std::vsnprintf(text, size, format, arguments);
    std::fputs(text, stdout);
}

void log_time_text(char (&text)[10])
{
    const std::time_t now = std::time(nullptr);
    std::tm parts{};
    localtime_r(&now, &parts);
    std::strftime(text, sizeof text, "%H:%M:%S", &parts);
}

void print_head(const char* format, va_list arguments)
{
    char time[10], text[1024];
    log_time_text(time);
    std::vsnprintf(text, sizeof text, format, arguments);
    std::printf("[%s]%s", time, text);
}

}  // namespace

void os_pool_init()
{
#ifndef WATCHED_MEMORY
    const std::lock_guard guard(pool_mutex);
    if (!pool)
        pool = mempool_new(0x100000).release();
#endif
}

void* os_malloc(int size)
{
    const std::lock_guard guard(pool_mutex);
    if (pool)
        return mempool_alloc(pool, size);
    return size < 0 ? nullptr : std::malloc(size_t(size));
}

void* os_realloc(void* pointer, int size)
{
    const std::lock_guard guard(pool_mutex);
    if (pool)
        return mempool_realloc(pool, pointer, size);
    if (size > 0)
        return std::realloc(pointer, size_t(size));
    std::free(pointer);
    return nullptr;
}

void os_free(void* pointer)
{
    const std::lock_guard guard(pool_mutex);
    if (pool)
        mempool_free(pool, pointer);
    else
        std::free(pointer);
}

char* os_strdup(const char* text)
{
    if (!text)
        return nullptr;
    const int size = os_strlen(text) + 1;
    auto* copy = static_cast<char*>(os_malloc(size));
    if (copy)
        std::memcpy(copy, text, size_t(size));
    return copy;
}

#define PRINT(call)              \
    va_list arguments;           \
    va_start(arguments, format); \
    call(format, arguments);     \
    va_end(arguments)

void parser_log(const char* format, ...)
{
    PRINT(print<256>);
}

void log_head_error(const char* format, ...)
{
    PRINT(print_head);
}

void log_head_info(const char* format, ...)
{
    PRINT(print_head);
}

void log_text_error(const char* format, ...)
{
    PRINT(print<1024>);
}

void log_text_info(const char* format, ...)
{
    PRINT(print<1024>);
}

void log_error(const char* format, ...)
{
    flockfile(stdout);  // the lines of two threads don't mix
    log_head_error("[E] ");
    PRINT(print<1024>);
    log_text_error("\n");
    std::fflush(stdout);  // which may be a file that somebody reads
    funlockfile(stdout);
}

void log_info(const char* format, ...)
{
    flockfile(stdout);
    log_head_info("[I] ");
    PRINT(print<1024>);
    log_text_info("\n");
    std::fflush(stdout);
    funlockfile(stdout);
}
