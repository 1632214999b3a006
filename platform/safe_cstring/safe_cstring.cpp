/*
 * Wraps the C functions for text and memory with checks of pointers and target size. The variadic
 * formatter passes its arguments to the va_list version, and appending is copying into the space
 * that is left.
 */
#include "safe_cstring/safe_cstring.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

int vsnprintf_s(char* to, std::size_t size, std::size_t count, const char* format, std::va_list arguments) {
    if (!to || !format || size == 0) return -1;
    // One byte is reserved for the terminating zero: with size 8 and count 20, 7 characters fit.
    const std::size_t room = std::min(size - 1, count);
    const int length = std::vsnprintf(to, room + 1, format, arguments);
    // vsnprintf returns the length the whole text would have, so a value above room means
    // truncation.
    return length >= 0 && static_cast<std::size_t>(length) <= room ? length : -1;
}

int snprintf_s(char* to, std::size_t size, std::size_t count, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const int length = vsnprintf_s(to, size, count, format, arguments);
    va_end(arguments);
    return length;
}

int strncpy_s(char* to, std::size_t size, const char* from, std::size_t count) {
    if (!to || !from) return EINVAL;
    if (size == 0) return ERANGE;
    // Reads at most count characters, so the source needs no zero byte within them.
    const std::size_t length = strnlen(from, count);
    const std::size_t copied = std::min(length, size - 1);
    std::memcpy(to, from, copied);
    to[copied] = '\0';
    // With size 4 and "abcdef" in full, "abc" is stored and ERANGE returned.
    return copied < length ? ERANGE : 0;
}

int strncat_s(char* to, std::size_t size, const char* from, std::size_t count) {
    if (!to || !from) return EINVAL;
    const std::size_t length = strnlen(to, size);
    // If the target has no zero byte within size, no space is left, and the copy returns ERANGE
    // without writing.
    return strncpy_s(to + length, size - length, from, count);
}

int memcpy_s(void* to, std::size_t size, const void* from, std::size_t count) {
    if (!to || !from) return EINVAL;
    if (count > size) return ERANGE;
    std::memcpy(to, from, count);
    return 0;
}

int memset_s(void* to, std::size_t size, int value, std::size_t count) {
    if (!to) return EINVAL;
    if (count > size) return ERANGE;
    std::memset(to, value, count);
    asm volatile("" : : "r"(to) : "memory"); // the compiler must assume that the memory is read
    return 0;
}
