#pragma once

#include <cstddef>

// Shared by all requests of the local lookups to REST services.
inline constexpr int kRestSeconds = 60;
inline constexpr std::size_t kRestPack = 50;      // devices or values in one request
inline constexpr const char* kPageLimit = "1000"; // objects in an answer
inline constexpr int kMostPages = 10000;          // if a service returns more, the query fails
