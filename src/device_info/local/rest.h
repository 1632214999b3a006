#pragma once

// Every request of the local lookups to a REST service.
inline constexpr int kRestSeconds = 60;
inline constexpr const char* kPageLimit = "1000"; // objects in one answer

// A service that always has another page is given up after this many.
inline constexpr int kMostPages = 10000;
