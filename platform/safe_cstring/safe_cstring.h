#pragma once

#include "zarvo_sdk/export.h"

#include <cstdarg>
#include <cstddef>

// Bounds-checked C functions, for the places where the limit itself shows. `size` is that of the target. Those for
// memory, snprintf_s and strncat_s have outside callers alone.

// Writes at most `count` characters and a zero byte. A longer text is cut, and the result is -1; otherwise its length.
ZARVO_API int vsnprintf_s(char* to, std::size_t size, std::size_t count, const char* format, std::va_list)
    __attribute__((format(printf, 4, 0)));
ZARVO_API int snprintf_s(char* to, std::size_t size, std::size_t count, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

// These give 0, EINVAL for a null pointer, and ERANGE for what does not fit: a text is cut, memory is left as it is.
ZARVO_API int strncpy_s(char* to, std::size_t size, const char* from, std::size_t count);
ZARVO_API int strncat_s(char* to, std::size_t size, const char* from, std::size_t count);
ZARVO_API int memcpy_s(void* to, std::size_t size, const void* from, std::size_t count);
ZARVO_API int memset_s(void* to, std::size_t size, int value, std::size_t count); // never optimised away
