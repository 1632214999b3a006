#pragma once

#include <cstddef>

// What all requests of the local lookups to REST services have in common.
inline constexpr int kRestSeconds = 60;
inline constexpr std::size_t kRestPack = 50;      // devices or values in one request
inline constexpr const char* kPageLimit = "1000"; // objects in one answer
inline constexpr int kMostPages = 10000;          // a service that has still more is given up
