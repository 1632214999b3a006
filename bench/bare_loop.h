#pragma once

#include <cstdint>

// What a device's answers are measured against: GETs of `objects` interface counters, made and read by the message
// library alone, on one socket and in one thread, `inFlight` of them on their way.
void bareLoop(std::uint16_t port, int requests, int objects, int inFlight);
