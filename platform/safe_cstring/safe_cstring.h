#pragma once

#include "zarvo_sdk/export.h"

#include <cstdarg>
#include <cstddef>

// Bounds-checked C functions, for code in which the limit is visible. `size` is the size of the target. The functions
// for memory, snprintf_s and strncat_s are only used by outside callers.

// Writes at most `count` characters and a zero byte. A longer text is truncated and -1 is returned; otherwise its
// length.
ZARVO_API int vsnprintf_s(char* to, std::size_t size, std::size_t count, const char* format, std::va_list)
    __attribute__((format(printf, 4, 0)));
ZARVO_API int snprintf_s(char* to, std::size_t size, std::size_t count, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

// These return 0, EINVAL for null pointers, or ERANGE if the data doesn't fit: text is truncated, memory is not
// changed.
ZARVO_API int strncpy_s(char* to, std::size_t size, const char* from, std::size_t count);
ZARVO_API int strncat_s(char* to, std::size_t size, const char* from, std::size_t count);
ZARVO_API int memcpy_s(void* to, std::size_t size, const void* from, std::size_t count);
ZARVO_API int memset_s(void* to, std::size_t size, int value, std::size_t count); // never removed by the optimiser
