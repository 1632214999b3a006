#pragma once

#include <string>

// Overwrites a secret. Volatile, or the compiler would leave out what nobody reads.
inline void wipeString(std::string& text) {
    for (volatile char& character : text) character = '*';
}
